import { noChange } from 'lit';
import { Directive, type DirectiveParameters, directive, type ElementPart } from 'lit/directive.js';
import { giveWay } from '#common/utils/next-frame.ts';

/** Hears of each element once, when it is laid out and before it is painted. What is hidden, as far from the view, is heard of when it shows. */
const laidOut = new ResizeObserver((entries) => measure(entries.map(({ target }) => target as HTMLElement)));
/** In which measurement each element was measured last. Those of which it has not heard yet are in none. */
const measuredIn = new WeakMap<HTMLElement, number>();
/** The first measurement that had the letters of a face. */
const cameWith = new WeakMap<FontFace, number>();
let measurements = 0;
/** How many are measured at a stretch. */
const portion = 300;

function measure(candidates: readonly HTMLElement[]): void {
  measurements++;
  for (const face of document.fonts) if (face.status === 'loaded' && !cameWith.has(face)) cameWith.set(face, measurements);
  const elements = candidates.filter(({ offsetParent }) => offsetParent);
  const full = new Set(
    elements.filter((element) => element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth),
  );
  for (const element of elements) {
    laidOut.unobserve(element);
    measuredIn.set(element, measurements);
    element.style.overflow = full.has(element) ? 'hidden' : '';
  }
}

/** Measures what is laid out in there, though it does not show yet: thousands would hold up the frame with which they show. */
export async function measureAhead(layer: HTMLElement): Promise<void> {
  const elements = [...layer.querySelectorAll<HTMLElement>('[data-cut]')].filter((element) => !measuredIn.has(element));
  for (let from = 0; from < elements.length; from += portion) {
    await giveWay();
    measure(elements.slice(from, from + portion));
  }
}

function measureSoon(element: HTMLElement, isFull = false): void {
  element.style.overflow = isFull ? 'hidden' : '';
  measuredIn.delete(element);
  laidOut.observe(element);
}

class CutWhereFull extends Directive {
  render(_isFull: boolean): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [isFull]: DirectiveParameters<this>): unknown {
    // For paper (`print.css`), and for when the letters of another font come.
    element.toggleAttribute('data-cut', true);
    laidOut.unobserve(element);
    measureSoon(element as HTMLElement, isFull);
    return noChange;
  }
}

/**
 * Cuts off what an element has no room for, and only where there is such: all that is cut in sight costs the browser time at every frame,
 * however little moves. What begins as it will be is laid out once: it takes a guess, and corrects that.
 */
export const cutWhereFull = directive(CutWhereFull);

// The browser tells of a face only after the next layout, which had it already.
document.fonts.addEventListener('loadingdone', ({ fontfaces }) => {
  const came = fontfaces.map((face) => ({ family: face.family.replaceAll('"', ''), at: cameWith.get(face) ?? Number.POSITIVE_INFINITY }));
  for (const element of document.querySelectorAll<HTMLElement>('[data-cut]')) {
    const missed = came.filter(({ at }) => (measuredIn.get(element) ?? at) < at);
    if (missed.length === 0) continue;
    const { fontFamily } = element.style;
    // What is formatted may have words in other letters.
    const isTheirs = !fontFamily || element.childElementCount > 0 || missed.some(({ family }) => fontFamily.includes(family));
    if (isTheirs) measureSoon(element);
  }
});
