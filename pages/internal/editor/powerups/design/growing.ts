import { type DesignPage, type ElementOf, makeRoom } from '#contract/powerups/design.ts';
import { textHeight, textWidth } from './drawing/text/layout.ts';

type TextElement = ElementOf<'text'>;

// A text that was never given another width is as wide as its words, until those fill most of the page.

const mostOf = (pageWidth: number) => Math.round(pageWidth * 0.8);

export const grownWidth = (text: TextElement, pageWidth: number): number =>
  Math.round(Math.min(textWidth(text) + text.size, mostOf(pageWidth)));

/** The place of a text with another width: its edge or its middle stays, as its lines are aligned. */
export function widened({ x, w, align }: TextElement, width: number): { x: number; w: number } {
  return { x: Math.round(x - shareBefore(align) * (width - w)), w: width };
}

/** One that was given a width keeps it. Its font may have come after its box was measured, so a letter more or less counts for nothing. */
const isGrowing = (text: TextElement, pageWidth: number) =>
  !text.curve && !text.list && Math.abs(grownWidth(text, pageWidth) - text.w) <= text.size;

/** How the box of a text grows while somebody writes in it, as CSS; nothing for one with a width of its own. */
export function growthOf(element: TextElement, pageWidth: number): { style: string } | undefined {
  const { size, align } = element;
  if (!isGrowing(element, pageWidth)) return undefined;
  const before = shareBefore(align);
  const share = `${before * 100}%`;
  return {
    style: `box-sizing: border-box; position: relative; left: ${share}; translate: -${share}; width: max-content; max-width: ${mostOf(pageWidth) + size}px; padding: 0 ${(1 - before) * size}px 0 ${before * size}px`,
  };
}

/** Letters become no smaller than this by themselves. */
const leastShare = 0.55;

/** The box of a text with other words. Where others below can make no room for these, its letters are smaller. */
export function fitted(page: DesignPage, element: TextElement, text: string): Partial<TextElement> {
  const sized = (size: number) => {
    const next = { ...element, text, size };
    const place = isGrowing(element, page.w) ? widened(element, grownWidth(next, page.w)) : {};
    return { ...place, h: textHeight({ ...next, ...place }), ...(size !== element.size && { size }) };
  };
  for (let { size } = element; size >= element.size * leastShare; size = Math.floor(size * 9.5) / 10) {
    const fields = sized(size);
    const els = page.els.map((each) => (each.id === element.id ? { ...element, ...fields } : { ...each }));
    if (makeRoom({ ...page, els }, element.id, element.h)) return fields;
  }
  return sized(element.size);
}

const shareBefore = (align: TextElement['align']) => ({ left: 0, center: 0.5, right: 1 })[align ?? 'left'];
