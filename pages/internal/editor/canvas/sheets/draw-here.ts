import { type CaptureResult, snapdom } from '@zumer/snapdom';
import { faceFiles } from '#common/fonts/local-fonts.ts';
import { fetchFromService } from '#common/remote.ts';
import { otherWork } from '#common/utils/other-work.ts';
import { type DrawnSheet, possibleScale, type Sheet, type SheetLayout } from '#contract/main/sheets.ts';
import type { EditorController } from '../EditorController.ts';
import { SheetStage } from './SheetStage.ts';

/** A picture that a visitor's browser takes, which has no hidden window for that. */
export const drawPictureHere = (editor: EditorController, sheet: Sheet, scale: number): Promise<DrawnSheet> =>
  showHere(editor, sheet, async (stage, layout) => {
    const picture = await photograph(stage.element);
    const file = await picture.toBlob({ format: 'png', scale: possibleScale(layout, scale), dpr: 1 });
    return new Uint8Array(await file.arrayBuffer());
  });

/** Shows a sheet out of sight in this window, which is busy meanwhile, until `draw` has made a file of it. */
export async function showHere(
  editor: EditorController,
  sheet: Sheet,
  draw: (stage: SheetStage, layout: SheetLayout) => Promise<Uint8Array<ArrayBuffer>>,
): Promise<DrawnSheet> {
  const stage = new SheetStage(editor, sheet);
  const wings = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'sheet-wings', inert: true }));
  try {
    const layout = await stage.show(wings, otherWork);
    await otherWork();
    const bytes = await draw(stage, layout);
    // A page cannot read what frames of other sites show.
    const isReadable = [...stage.element.querySelectorAll('iframe')].every(({ contentDocument }) => contentDocument);
    return { ...layout, isWhole: layout.isWhole && isReadable, bytes };
  } finally {
    stage.remove();
    wings.remove();
  }
}

// The library asks all rules for the properties that matter. The list in a `@position-try` has a length and no entries, at which it gives up,
// and copies 580 properties of each element instead of the 220 that are used.
const placings: { prototype: object } | undefined = Reflect.get(globalThis, 'CSSPositionTryDescriptors');
if (placings) Object.defineProperty(placings.prototype, 'length', { value: 0 });

export async function photograph(element: HTMLElement, signal?: AbortSignal, leftOut?: ReadonlySet<Element>): Promise<CaptureResult> {
  await Promise.all([...element.querySelectorAll('img')].map(inline));
  for (const each of element.querySelectorAll<HTMLElement>('*')) if (each.scrollLeft || each.scrollTop) keepScrolled(each);
  for (const shape of element.querySelectorAll<SVGElement>('svg *')) keepThinLines(shape);
  const nextTurn = takeTurns();
  /** Leaves out what is not copied yet when the signal comes: the library cannot be stopped. */
  const resolveNode = async (node: Element) => {
    await nextTurn();
    return leftOut?.has(node) || (signal?.aborted && node !== element) ? null : undefined;
  };
  const plugins = [{ name: 'turns', resolveNode, afterClone: otherWork, beforeRender: otherWork, afterRender: otherWork }];
  const picture = await snapdom(element, { embedFonts: true, localFonts: addedFonts(), fast: false, plugins });
  signal?.throwIfAborted();
  return picture;
}

/** How many elements are copied before the window has a turn. */
const atOnce = 50;

/** By `fast: false` alone, all siblings that wait for a turn go on in the same one: thousands of things on a board. */
function takeTurns(): () => Promise<void> {
  let turn = Promise.resolve();
  let count = 0;
  return () => {
    if (++count % atOnce === 0) turn = turn.then(otherWork);
    return turn;
  };
}

/** Lays out what shows of a scrolled part as if it were all: of what sticks to an edge there, the picture would have nothing. */
function keepScrolled(part: HTMLElement): void {
  const { scrollLeft: left, scrollTop: top } = part;
  const sticking = [...part.querySelectorAll<HTMLElement>('*')].filter((each) => getComputedStyle(each).position === 'sticky');
  const places = sticking.map((each) => each.getBoundingClientRect());
  part.style.overflow = 'hidden';
  part.scrollTo({ left: 0, top: 0, behavior: 'instant' });
  for (const each of sticking) Object.assign(each.style, { position: 'relative', inset: 'auto' });
  for (const child of part.children)
    if (!sticking.includes(child as HTMLElement)) Object.assign((child as HTMLElement).style, { translate: `${-left}px ${-top}px` });
  for (const [index, each] of sticking.entries()) {
    const [now, before = now] = [each.getBoundingClientRect(), places[index]];
    each.style.translate = `${before.left - now.left}px ${before.top - now.top}px`;
  }
}

/** Of what style sheets say about the shapes of a drawing, the library copies a list that lacks this: a line would be as wide as the drawing. */
function keepThinLines(shape: SVGElement): void {
  const { vectorEffect } = getComputedStyle(shape);
  if (vectorEffect !== 'none') shape.style.vectorEffect = vectorEffect;
}

/** Uploaded fonts and web fonts, which cannot be found in the style sheets. */
function addedFonts() {
  return [...document.fonts].flatMap((face) => {
    const file = face.status === 'loaded' && faceFiles.get(face);
    if (!file) return [];
    const src = typeof file === 'string' ? file : `data:font/woff2;base64,${new Uint8Array(file).toBase64()}`;
    return { family: face.family, weight: face.weight, style: face.style, src };
  });
}

/** The project's pictures are only given to its members, so they are fetched here. One that fails is missing on the page too. */
async function inline(image: HTMLImageElement): Promise<void> {
  if (!image.src.startsWith('http')) return;
  const response = await fetchFromService(image.src).catch(() => null);
  if (!response?.ok) return;
  const reader = new FileReader();
  reader.readAsDataURL(await response.blob());
  await new Promise((resolve) => reader.addEventListener('loadend', resolve));
  image.src = String(reader.result);
}
