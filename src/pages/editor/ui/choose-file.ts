/** Kept while it is open: nothing else holds on to it. */
let chooser: HTMLInputElement | null = null;

/** Lets the streamer choose a file of this machine. Null when none is chosen. `accept`: the types that are offered. */
export function chooseFile(accept: string): Promise<File | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  chooser = input;
  return new Promise((resolve) => {
    const answer = () => {
      if (chooser === input) chooser = null;
      resolve(input.files?.[0] ?? null);
    };
    input.addEventListener('change', answer);
    input.addEventListener('cancel', answer);
    input.click();
  });
}
