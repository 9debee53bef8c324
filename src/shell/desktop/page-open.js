/** Runs among the page's own scripts, before all of them: asks the shell in place of opening a window. */
const openInPage = window.open;
window.open = (address = '', target = '_blank', ...rest) => {
  const isFrame = [...document.querySelectorAll('iframe')].some((frame) => frame.name === target);
  if (isFrame || /^_(self|parent|top)$/i.test(target)) return openInPage.call(window, address, target, ...rest);
  const { href } = new URL(address, document.baseURI);
  dispatchEvent(new CustomEvent('plumivo-open', { detail: href }));
  return null;
};
