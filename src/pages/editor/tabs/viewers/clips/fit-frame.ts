/**
 * Gives the clip editor's frame its size. The page inside has no scroll bar of its own: it is as high as what it shows,
 * and keeps its video in view by two measures on its root element. `--pvh` is the height of the screen that it may use,
 * `--ptop` how far its beginning has gone past the top of that. Where it is narrow, it scrolls inside the frame instead,
 * with the class `pinv`, or the video would trail behind the finger.
 */

const FIRST_HEIGHT = 600;
const LEAST_HEIGHT = 320;
const NARROW = 720;

/** `tabs`: what stays in sight above the frame. Gives the way to leave it alone. */
export function fitClipFrame(frame: HTMLIFrameElement, tabs: HTMLElement): () => void {
  let observer: ResizeObserver | undefined;
  let isInView = false;
  let height = FIRST_HEIGHT;
  frame.style.height = `${height}px`;

  function setHeight(wanted: number) {
    if (wanted <= 0 || Math.abs(wanted - height) <= 1) return;
    height = wanted;
    frame.style.height = `${height}px`;
  }

  function setMeasures(root: HTMLElement, top: number, visible: number) {
    root.style.setProperty('--ptop', `${Math.round(top)}px`);
    root.style.setProperty('--pvh', `${Math.round(visible)}px`);
  }

  function measure() {
    const { documentElement: root, body } = frame.contentDocument ?? {};
    if (!root || !body) return;
    if (isNarrow()) {
      pin(root);
      return;
    }
    root.classList.remove('pinv');
    setHeight(Math.ceil(Math.max(body.scrollHeight, body.getBoundingClientRect().height)));
    place();
  }

  function isNarrow() {
    return frame.clientWidth > 0 && frame.clientWidth < NARROW;
  }

  function place() {
    const root = frame.contentDocument?.documentElement;
    if (!root || isNarrow()) return;
    const top = screenTop();
    setMeasures(root, Math.max(0, top - frame.getBoundingClientRect().top), Math.max(LEAST_HEIGHT, innerHeight - top));
  }

  /** Where the tabs end as soon as they stick. */
  function screenTop() {
    return Number.parseFloat(getComputedStyle(tabs).top) + tabs.offsetHeight;
  }

  function pin(root: HTMLElement) {
    const container = frame.parentElement;
    if (!container) return;
    const above = screenTop();
    const line = Math.max(0, frame.getBoundingClientRect().top - container.getBoundingClientRect().top);
    const below = Number.parseFloat(getComputedStyle(document.body).paddingBottom);
    const visible = Math.max(LEAST_HEIGHT, Math.round(innerHeight - above - line - below));
    root.classList.add('pinv');
    setMeasures(root, 0, visible);
    setHeight(visible);
    if (isInView) return;
    isInView = true;
    scrollBy(0, container.getBoundingClientRect().top - above);
  }

  function load() {
    observer?.disconnect();
    const body = frame.contentDocument?.body;
    if (!body) return;
    observer = new ResizeObserver(measure);
    observer.observe(body);
    measure();
  }

  frame.addEventListener('load', load);
  addEventListener('resize', measure);
  document.addEventListener('scroll', place, { capture: true, passive: true });
  return () => {
    observer?.disconnect();
    frame.removeEventListener('load', load);
    removeEventListener('resize', measure);
    document.removeEventListener('scroll', place, { capture: true });
  };
}
