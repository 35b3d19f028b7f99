import type { ElementOf } from '#contract/powerups/design.ts';
import { textWidth } from './drawing/text/layout.ts';

type TextElement = ElementOf<'text'>;

// A text that was never given another width is as wide as its words, until those fill most of the page.

const mostOf = (pageWidth: number) => Math.round(pageWidth * 0.8);

export const grownWidth = (text: TextElement, pageWidth: number): number =>
  Math.round(Math.min(textWidth(text) + text.size, mostOf(pageWidth)));

/** The place of a text with another width: its edge or its middle stays, as its lines are aligned. */
export function widened({ x, w, align }: TextElement, width: number): { x: number; w: number } {
  return { x: Math.round(x - shareBefore(align) * (width - w)), w: width };
}

/** How the box of a text grows while somebody writes in it, as CSS, and where it lies then; nothing for one with a width of its own. */
export function growthOf(element: TextElement, pageWidth: number): { style: string; fieldsOf(text: string): object } | undefined {
  const { w, size, align, curve, list } = element;
  // Its font may have come after its box was measured, so a letter more or less counts for nothing.
  if (curve || list || Math.abs(grownWidth(element, pageWidth) - w) > size) return undefined;
  const before = shareBefore(align);
  const share = `${before * 100}%`;
  return {
    style: `box-sizing: border-box; position: relative; left: ${share}; translate: -${share}; width: max-content; max-width: ${mostOf(pageWidth) + size}px; padding: 0 ${(1 - before) * size}px 0 ${before * size}px`,
    fieldsOf: (text) => widened(element, grownWidth({ ...element, text }, pageWidth)),
  };
}

const shareBefore = (align: TextElement['align']) => ({ left: 0, center: 0.5, right: 1 })[align ?? 'left'];
