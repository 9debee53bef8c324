/** A file that is dropped beside its place would open in the window, in place of the editor. */
export function keepOutFiles(): void {
  for (const name of ['dragover', 'drop'] as const) {
    addEventListener(name, (event) => {
      const { dataTransfer, target, defaultPrevented } = event;
      if (defaultPrevented || !dataTransfer?.types.includes('Files') || target instanceof HTMLInputElement) return;
      event.preventDefault();
      dataTransfer.dropEffect = 'none';
    });
  }
}
