const ECHO_MS = 2000;

/**
 * Whether a gift without an id is one that another channel has brought just now. Each answers for one echo alone, so that
 * two equal gifts stay two.
 */
export function createEchoes(): (channel: unknown, text: string) => boolean {
  /** Those whose echo may still come, oldest first. */
  let unpaired: { channel: unknown; text: string; at: number }[] = [];
  return (channel, text) => {
    const at = performance.now();
    unpaired = unpaired.filter((gift) => at - gift.at < ECHO_MS);
    const first = unpaired.findIndex((gift) => gift.text === text && gift.channel !== channel);
    if (first === -1) unpaired.push({ channel, text, at });
    else unpaired.splice(first, 1);
    return first !== -1;
  };
}
