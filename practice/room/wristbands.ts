/** Those in range, for the program's browser and for any other. */
export const WRISTBANDS = [
  { address: '0A:11:22:33:44:55', name: 'Pavlok-3-7A1F' },
  { address: '0A:11:22:33:44:66', name: 'Pavlok-2-30C4' },
];

/** What an arm feels of the bytes that are written. */
export function feltOf([kind, first, second]: Iterable<number>): string {
  if (kind === 0x89) return `電気 ${first}`;
  return `${first === 2 ? '振動' : '音'} ${second}`;
}
