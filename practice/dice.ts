/** The same numbers for the same seed, from 0 to 1, so that what is made up stays as it was. */
export function createDice(seed: string): () => number {
  let state = [...seed].reduce((sum, letter) => (sum * 31 + (letter.codePointAt(0) ?? 0)) % 233_280, 7);
  const next = () => {
    state = (state * 9301 + 49_297) % 233_280;
    return state / 233_280;
  };
  // Seeds that are nearly alike begin nearly alike.
  next();
  next();
  return next;
}
