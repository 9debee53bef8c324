const SHOWN_MS = 1200;

/** The buttons that copy an overlay's address, for the streaming software. */
export function offerAddresses(): void {
  for (const button of document.querySelectorAll('[data-copy]')) {
    const link = button.previousElementSibling as HTMLAnchorElement;
    button.addEventListener('click', async () => {
      const copied = await navigator.clipboard.writeText(link.href).then(
        () => true,
        () => false,
      );
      button.textContent = copied ? 'コピー済' : 'コピーできません';
      setTimeout(() => {
        button.textContent = 'コピー';
      }, SHOWN_MS);
    });
  }
}
