/** Kept while it is open: nothing else holds on to it. */
let chooser: HTMLInputElement | null = null;

/** Lets the streamer choose a file of this machine. Null when none is chosen. `accept`: the types that are offered. */
export async function chooseFile(accept: string): Promise<File | null> {
  return (await chooseFiles(accept, false))[0] ?? null;
}

/** The same for as many as wanted. */
export function chooseFiles(accept: string, multiple = true): Promise<readonly File[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple });
  chooser = input;
  return new Promise((resolve) => {
    const answer = () => {
      if (chooser === input) chooser = null;
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', answer);
    input.addEventListener('cancel', answer);
    input.click();
  });
}
