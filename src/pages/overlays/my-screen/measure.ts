/*
 * Walks the rendered elements of a frame and reduces what they paint to one box, in shares from 0
 * to 1. The walk gathers rectangles in frame pixels into two lists, keeping canvases that fill
 * nearly the whole frame apart from other content. One list is then clipped to the viewport, and
 * the outermost edges of what remains give the result.
 */
import type { Box } from './arrange.ts';

/** Where something is to be seen in a frame: an overlay often fills only a corner of it. */

/** In pixels of the frame. */
interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const SHRUNK = 200;
/** Out of 255. */
const LEAST_OPAQUE = 8;
/** Such a canvas is a stage for what moves on it, and counts only where there is nothing else. */
const WHOLE = 0.95;

/** As shares of the frame's width and height. Null for an empty one, and for one that this page may not read. */
export function measureContent(frame: HTMLIFrameElement): Box | null {
  try {
    const { contentWindow: view, contentDocument: page } = frame;
    if (!view || !page?.body || !view.innerWidth || !view.innerHeight) return null;
    const { innerWidth: width, innerHeight: height } = view;
    const found: Area[] = [];
    const stages: Area[] = [];
    look(page.body);
    // Clipping keeps overhang out of the shares: in a frame 400 wide, an element from -50 to 100
    // counts as 0 to 100, so w is 0.25.
    const areas = (found.length > 0 ? found : stages).map(({ left, top, right, bottom }) => ({
      left: Math.max(0, left),
      top: Math.max(0, top),
      right: Math.min(width, right),
      bottom: Math.min(height, bottom),
    }));
    // A box wholly outside comes out of the clipping inside out, such as left 450 and right 400,
    // and would stretch the result if it stayed.
    const seen = areas.filter(({ left, top, right, bottom }) => right > left && bottom > top);
    if (seen.length === 0) return null;
    const x = Math.min(...seen.map(({ left }) => left)) / width;
    const y = Math.min(...seen.map(({ top }) => top)) / height;
    const w = Math.max(...seen.map(({ right }) => right)) / width - x;
    const h = Math.max(...seen.map(({ bottom }) => bottom)) / height - y;
    return { x, y, w, h };

    function look(element: Element) {
      const style = (view as Window).getComputedStyle(element);
      // These two hide everything inside as well, so the walk stops. A child can undo an inherited
      // visibility, so that is asked of each element separately.
      if (style.display === 'none' || Number(style.opacity) === 0) return;
      const isSeen = style.visibility === 'visible';
      const box = element.getBoundingClientRect();
      if (element.localName === 'canvas') {
        const area = isSeen && paintedArea(element as HTMLCanvasElement, box);
        const isStage = box.width >= width * WHOLE && box.height >= height * WHOLE;
        if (area) (isStage ? stages : found).push(area);
        return;
      }
      const isPicture = ['img', 'video', 'svg'].includes(element.localName);
      if (isSeen && (isPicture || hasSurface(style))) found.push(box);
      if (isPicture) return;
      for (const node of element.childNodes) {
        if (node.nodeType === Node.ELEMENT_NODE) look(node as Element);
        else if (isSeen && node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim()) found.push(textArea(node));
      }
    }
  } catch {
    // Reading the pixels of a canvas tainted by another origin throws too, and then the whole
    // frame counts as unmeasurable.
    return null;
  }
}

function hasSurface(style: CSSStyleDeclaration): boolean {
  // Matches an alpha of exactly 0 in both computed notations, "rgba(0, 0, 0, 0)" and "color(srgb 1
  // 0 0 / 0)"; an alpha of 0.5 stays coloured.
  const isColoured = (colour: string) => !/^rgba\(.*, 0\)$|\/ 0\)$/.test(colour);
  const hasBorder = (['Top', 'Right', 'Bottom', 'Left'] as const).some(
    (side) => Number.parseFloat(style[`border${side}Width`]) > 0 && isColoured(style[`border${side}Color`]),
  );
  const hasGround = isColoured(style.backgroundColor) || style.backgroundImage !== 'none';
  return hasGround || hasBorder || style.boxShadow !== 'none';
}

function textArea(text: Node): Area {
  const range = (text.ownerDocument as Document).createRange();
  range.selectNodeContents(text);
  return range.getBoundingClientRect();
}

/** Looks at a smaller copy. */
function paintedArea(canvas: HTMLCanvasElement, box: Area & { width: number; height: number }): Area | null {
  const copy = document.createElement('canvas');
  // Never enlarges: 1000 by 500 becomes 200 by 100. Rounding up below keeps a very thin side at
  // one pixel or more.
  const shrink = Math.min(1, SHRUNK / Math.max(canvas.width, canvas.height));
  copy.width = Math.ceil(canvas.width * shrink);
  copy.height = Math.ceil(canvas.height * shrink);
  const context = copy.getContext('2d', { willReadFrequently: true });
  if (!context || !copy.width || !copy.height) return null;
  context.drawImage(canvas, 0, 0, copy.width, copy.height);
  const { data } = context.getImageData(0, 0, copy.width, copy.height);
  // Starts inside out, so that the first counted pixel sets all four edges. It makes right at
  // least 1, hence 0 afterwards means nothing was painted.
  let [left, top, right, bottom] = [copy.width, copy.height, 0, 0];
  for (let pixel = 0; pixel < data.length / 4; pixel++) {
    if ((data[pixel * 4 + 3] ?? 0) < LEAST_OPAQUE) continue;
    const [x, y] = [pixel % copy.width, Math.floor(pixel / copy.width)];
    left = Math.min(left, x);
    right = Math.max(right, x + 1);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y + 1);
  }
  if (right === 0) return null;
  // From pixels of the copy to the frame's: with a copy 200 wide and a box 1000 wide at left 50, x
  // 100 gives 550.
  const across = (x: number) => box.left + (x / copy.width) * box.width;
  const down = (y: number) => box.top + (y / copy.height) * box.height;
  return { left: across(left), top: down(top), right: across(right), bottom: down(bottom) };
}
