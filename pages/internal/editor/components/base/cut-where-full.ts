import { noChange } from 'lit';
import { Directive, type DirectiveParameters, directive, type ElementPart } from 'lit/directive.js';
import { giveWay } from '#common/utils/next-frame.ts';

/** Hears of each element once, when it is laid out and before it is painted. What is hidden, as far from the view, is heard of when it shows. */
const laidOut = new ResizeObserver((entries) => measure(entries.map(({ target }) => target as HTMLElement)));
/** Those of which it has not heard yet. */
const unmeasured = new WeakSet<HTMLElement>();
/** How many are measured at a stretch. */
const portion = 300;
/** The faces whose letters something was measured without. */
const missed = new Set<FontFace>();

function measure(candidates: readonly HTMLElement[]): void {
  const elements = candidates.filter(({ offsetParent }) => offsetParent);
  const full = new Set(
    elements.filter((element) => element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth),
  );
  for (const element of elements) {
    forget(element);
    element.style.overflow = full.has(element) ? 'hidden' : '';
  }
  for (const face of document.fonts) if (face.status !== 'loaded') missed.add(face);
}

/** Measures what is laid out in there, though it does not show yet: thousands would hold up the frame with which they show. */
export async function measureAhead(layer: HTMLElement): Promise<void> {
  const elements = [...layer.querySelectorAll<HTMLElement>('[data-cut]')].filter((element) => unmeasured.has(element));
  for (let from = 0; from < elements.length; from += portion) {
    await giveWay();
    measure(elements.slice(from, from + portion));
  }
}

function measureSoon(element: HTMLElement, isFull = false): void {
  element.style.overflow = isFull ? 'hidden' : '';
  unmeasured.add(element);
  laidOut.observe(element);
}

function forget(element: HTMLElement): void {
  unmeasured.delete(element);
  laidOut.unobserve(element);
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
  const families = fontfaces.filter((face) => missed.delete(face)).map(({ family }) => family.replaceAll('"', ''));
  if (families.length === 0) return;
  for (const element of document.querySelectorAll<HTMLElement>('[data-cut]')) {
    const { fontFamily } = element.style;
    // What is formatted may have words in other letters.
    const isTheirs = !fontFamily || element.childElementCount > 0 || families.some((family) => fontFamily.includes(family));
    if (isTheirs) measureSoon(element);
  }
});
