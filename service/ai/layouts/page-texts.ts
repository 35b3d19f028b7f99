/*
 * Decides which texts of a page may be changed, leaving out hidden and locked ones, and puts new
 * texts among its elements.
 */
import { cleanPage, type DesignPage, type ElementOf, textColorFor } from '#contract/powerups/design.ts';

export type TextElement = ElementOf<'text'>;

export const isChangeableText = (element: DesignPage['els'][number]): element is TextElement =>
  element.type === 'text' && !element.hidden && !element.lock;

/** A new text in the look of the one before it, and below that. */
export function addText(page: DesignPage, text: string, before: TextElement | undefined): TextElement {
  const size = Math.round(page.w * 0.036);
  const place = before
    ? { ...before, y: before.y + before.h + before.size * 0.4 }
    : { x: page.w * 0.1, y: page.h * 0.4, w: page.w * 0.8, size, color: textColorFor(page) };
  const [added] = cleanPage({ els: [{ ...place, type: 'text', id: undefined, h: undefined, text }] }).els as TextElement[];
  // `before` has to be the very object in page.els: for a copy indexOf gives -1, and the new text
  // would go to the start of the list instead of right after it.
  page.els.splice(before ? page.els.indexOf(before) + 1 : page.els.length, 0, added as TextElement);
  return added as TextElement;
}
