import type { RandomSource } from '../matching/roulette-spins.ts';

/** The twenty viewers who stand in for real ones in previews and test sends. */
export interface SamplePeople {
  readonly count: number;
  /** Any whole number is an index: after the last one comes the first again. */
  name(index: number): string;
  avatarPath(index: number): string;
  /** `home`: the address in front of the picture's path. */
  person(index: number, home?: string): SamplePerson;
  random(home?: string): SamplePerson;
  /** Which sample has this name, in Japanese or English; -1 for a real viewer's. */
  indexOf(name: unknown): number;
  randomComment(): string;
}

export interface SamplePerson {
  viewerId: string;
  uniqueId: string;
  nickname: string;
  profilePictureUrl: string;
  avatarUrl: string;
}

const LETTERS = 'ABCDEFGHIJKLMNOPQRST';
const COMMENTS = 10;

/** `translate` puts a name into the language of the page; the server's names stay Japanese. */
export function createSamplePeople(random: RandomSource, translate = (text: string) => text): SamplePeople {
  const count = LETTERS.length;
  const within = (index: number) => ((index % count) + count) % count;
  const draw = (choices: number) => Math.floor(random() * choices);

  const people: SamplePeople = {
    count,
    name: (index) => translate(`サンプル${LETTERS[within(index)]}`),
    avatarPath: (index) => `/overlays/art/sample-${within(index) + 1}.svg`,
    person(index, home = '') {
      const number = within(index) + 1;
      const picture = home.replace(/\/+$/, '') + people.avatarPath(index);
      return {
        viewerId: `sample-${number}`,
        uniqueId: `sample${number}`,
        nickname: people.name(index),
        profilePictureUrl: picture,
        avatarUrl: picture,
      };
    },
    random: (home) => people.person(draw(count), home),
    indexOf(name) {
      const letter = typeof name === 'string' ? /^(?:サンプル|Sample )([A-T])$/.exec(name)?.[1] : undefined;
      return letter === undefined ? -1 : LETTERS.indexOf(letter);
    },
    randomComment: () => `サンプルコメント${draw(COMMENTS) + 1}`,
  };
  return people;
}
