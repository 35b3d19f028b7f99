import { selectionAt } from '#common/utils/focus.ts';

/** What the field alone gives to its words. */
const look = ['color', 'font-family', 'font-size', 'font-weight', 'font-style'];

/**
 * Copies the selected words with their format. The browser would add the ground on which they lie: a note would get bars in the colour of the
 * board, and dark words be lost on those of a dark one.
 */
export function copyWords(event: ClipboardEvent, field: HTMLElement): void {
  const selection = selectionAt(field);
  if (!event.clipboardData || !selection?.rangeCount || selection.isCollapsed) return;
  event.preventDefault();
  const range = selection.getRangeAt(0);
  const { commonAncestorContainer: common } = range;
  let words: DocumentFragment | HTMLElement = range.cloneContents();
  for (let around: Node | null = common; around && around !== field; around = around.parentNode) {
    if (!(around instanceof HTMLElement) || !isKept(around, common)) continue;
    const copy = around.cloneNode() as HTMLElement;
    copy.append(words);
    words = copy;
  }
  const whole = document.createElement('span');
  const css = getComputedStyle(field);
  for (const name of look) whole.style.setProperty(name, css.getPropertyValue(name));
  whole.append(words);
  event.clipboardData.setData('text/plain', selection.toString());
  if (field.contentEditable === 'true') event.clipboardData.setData('text/html', whole.outerHTML);
  if (event.type === 'cut') document.execCommand('delete');
}

/** Words out of a line or an item are no line: only what marks letters goes with them, and the list of several items. */
const isKept = (around: HTMLElement, common: Node) =>
  getComputedStyle(around).display === 'inline' || (around === common && around.matches('ul, ol'));
