interface PhoneReader {
  /** Ends when the settings are stored, or can't be: the phone reads by what is stored. */
  settled(): Promise<unknown>;
  isWanted(): boolean;
  /** `isBack`: it only goes on after a pause, and takes the sound from no other device. */
  start(isBack: boolean): Promise<unknown>;
  stop(): Promise<unknown>;
  /** After the last word. */
  onEnd(end: { isRunning: boolean; hasFailed: boolean }): void;
}

/** An app that is silent doesn't keep the next word from it. */
const LIMIT_MS = 15_000;

/**
 * The phone reads on when the page is closed and the screen dark. So it hears one word at a time, and what the streamer
 * wanted last is what it hears last.
 */
export function createSwitchFollower(phone: PhoneReader): (wish?: { isBack: boolean }) => Promise<void> {
  const wishes: { isBack: boolean }[] = [];
  let isTelling = false;

  return async (wish = { isBack: false }) => {
    wishes.push(wish);
    if (isTelling) return;
    isTelling = true;
    while (wishes.length > 0) {
      // To fall silent the phone needs no stored settings.
      if (phone.isWanted()) await phone.settled().catch(() => {});
      const isBack = wishes.splice(0).at(-1)?.isBack === true;
      const isOn = phone.isWanted();
      const hasFailed = await within(isOn ? phone.start(isBack) : phone.stop()).then(
        () => false,
        () => true,
      );
      if (wishes.length === 0) phone.onEnd({ isRunning: isOn && !hasFailed, hasFailed });
    }
    isTelling = false;
  };
}

function within(word: Promise<unknown>): Promise<unknown> {
  return new Promise((resolve, reject) => {
    setTimeout(reject, LIMIT_MS);
    word.then(resolve, reject);
  });
}
