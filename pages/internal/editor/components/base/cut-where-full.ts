import { noChange } from 'lit';
import { Directive, directive, type ElementPart } from 'lit/directive.js';

/** What has been drawn with it, for when the letters of another font come. */
const known = new WeakSet<Element>();

/** Hears of each element once, when it is laid out and before it is painted. What is hidden, as far from the view, is heard of when it shows. */
const laidOut = new ResizeObserver((entries) => {
  const elements = entries.map(({ target }) => target as HTMLElement).filter(({ offsetParent }) => offsetParent);
  const full = elements.filter((element) => element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth);
  for (const element of elements) laidOut.unobserve(element);
  for (const element of full) element.style.overflow = 'hidden';
});

function measureSoon(element: HTMLElement): void {
  element.style.overflow = '';
  laidOut.observe(element);
}

class CutWhereFull extends Directive {
  render(): unknown {
    return noChange;
  }

  override update({ element }: ElementPart): unknown {
    known.add(element);
    laidOut.unobserve(element);
    measureSoon(element as HTMLElement);
    return noChange;
  }
}

/**
 * Cuts off what an element has no room for, and only where there is such: all that is cut in sight costs the browser time at every frame,
 * however little moves.
 */
export const cutWhereFull = directive(CutWhereFull);

document.fonts.addEventListener('loadingdone', () => {
  for (const element of document.querySelectorAll<HTMLElement>('[data-words]')) if (known.has(element)) measureSoon(element);
});
