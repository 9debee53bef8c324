import { type ReadonlySignal, signal } from '@preact/signals';

/** A picture on its way to a rule, which keeps the one that it has until the new one is there. */
export interface PictureArrival {
  /** Where it can be seen meanwhile, if anywhere. Null when none is on its way. */
  readonly arriving: ReadonlySignal<{ address: string | null } | null>;
  /** `picture`: null when it can't be had, which the streamer has been told by then. */
  expect(picture: Promise<string | null>, address: string | null): void;
  /** It is wanted no more. */
  forget(): void;
  /** False: what was awaited can't be had. */
  isThere(): Promise<boolean>;
}

export function createPictureArrival(take: (image: string) => unknown): PictureArrival {
  const arriving = signal<{ address: string | null } | null>(null);
  let arrival = Promise.resolve(true);
  async function receive(picture: Promise<string | null>, address: string | null): Promise<boolean> {
    const mine = { address };
    arriving.value = mine;
    const image = await picture;
    // Another one was chosen since, or none.
    if (arriving.value !== mine) return true;
    arriving.value = null;
    if (image) take(image);
    return image !== null;
  }
  return {
    arriving,
    expect(picture, address) {
      arrival = receive(picture, address);
    },
    forget() {
      arriving.value = null;
    },
    isThere: async () => arriving.value === null || arrival,
  };
}
