import { noChange } from 'lit';
import { Directive, type DirectiveParameters, directive, type ElementPart } from 'lit/directive.js';

/** Hears of each element once, when it is laid out and before it is painted. What is hidden, as far from the view, is heard of when it shows. */
const laidOut = new ResizeObserver((entries) => {
  const elements = entries.map(({ target }) => target as HTMLElement).filter(({ offsetParent }) => offsetParent);
  const full = new Set(
    elements.filter((element) => element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth),
  );
  for (const element of elements) {
    laidOut.unobserve(element);
    element.style.overflow = full.has(element) ? 'hidden' : '';
  }
});

function measureSoon(element: HTMLElement, isFull = false): void {
  element.style.overflow = isFull ? 'hidden' : '';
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

document.fonts.addEventListener('loadingdone', () => {
  for (const element of document.querySelectorAll<HTMLElement>('[data-cut]')) measureSoon(element);
});
