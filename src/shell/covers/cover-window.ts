import type { CoverOptions, Covers } from '../desktop/cover.ts';

/** A cover from the moment when it is wanted. One that was told to close counts as gone, and says nothing more. */
export interface CoverWindow {
  close(): void;
}

interface CoverWindowOptions extends Pick<CoverOptions, 'address' | 'takesInput'> {
  /** Begins the line in the log that tells why it isn't there. */
  name: string;
  /** What its page writes to the console when it is done. */
  closeWord: string;
  onEscape?(): void;
  /** Comes once. */
  onGone(): void;
  log(line: string): void;
}

export function openCoverWindow(covers: Covers, options: CoverWindowOptions): CoverWindow {
  const { address, takesInput, name, closeWord, onEscape = () => {}, onGone, log } = options;
  let hasGone = false;

  function gone() {
    if (hasGone) return;
    hasGone = true;
    onGone();
  }

  function close() {
    if (hasGone) return;
    gone();
    opening.then(
      (cover) => cover.close(),
      () => {},
    );
  }

  function fail(reason: string) {
    if (hasGone) return;
    log(`${name}を表示できません（${reason}）`);
    close();
  }

  const opening = covers.open({
    address,
    takesInput,
    onMessage: (text) => text === closeWord && close(),
    onEscape: () => hasGone || onEscape(),
    onFailed: fail,
    onClosed: gone,
  });
  opening.catch((error: Error) => fail(error.message));
  return { close };
}
