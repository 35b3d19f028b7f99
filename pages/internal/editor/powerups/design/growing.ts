import type { ElementOf } from '#contract/powerups/design.ts';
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

/** The box of a text with other words. */
export function fittedTextBox(element: TextElement, text: string, pageWidth: number): Partial<TextElement> {
  const next = { ...element, text };
  const place = isGrowing(element, pageWidth) ? widened(element, grownWidth(next, pageWidth)) : {};
  return { ...place, h: textHeight({ ...next, ...place }) };
}

const shareBefore = (align: TextElement['align']) => ({ left: 0, center: 0.5, right: 1 })[align ?? 'left'];
