import { targetOf } from '../utils/focus.ts';

const written =
  'textarea, input:not([type]), input:is([type=text], [type=email], [type=url], [type=tel]), [contenteditable]:not([contenteditable=false])';
/** A search is no work, and the canvas hears its keys through a field that nobody sees. */
const passing = '[type=search], [role=searchbox], [role=combobox], [readonly], #qzclipboard, [data-passing]';
const secret = '[type=password], [autocomplete=one-time-code]';

const isInput = (field: Element): field is HTMLInputElement | HTMLTextAreaElement =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;

export const isWritten = (field: Element): boolean => field.matches(written);

/** The field of an event, in which somebody writes words. */
export function writtenFieldOf(event: Event): HTMLElement | undefined {
  const target = targetOf(event);
  if (!target || isInput(target)) return target?.matches(written) ? (target as HTMLElement) : undefined;
  let field = target.closest<HTMLElement>(written);
  // A part of an editable text may be editable by itself, too.
  for (let outer = field; outer; outer = outer.parentElement?.closest<HTMLElement>(written) ?? null) field = outer;
  return field ?? undefined;
}

/** A password, a code or a key is never kept, nor what stands beside it. */
export const mayKeep = (field: HTMLElement): boolean =>
  !field.matches(passing) && !field.closest('[data-private]') && !field.closest('form, dialog, [popover]')?.querySelector(secret);

/** The editor of a text of which the field holds only the lines in view. */
interface LongText {
  read(): string;
  /** As a step that the user can take back. */
  replace(text: string): void;
}

const longTexts = new WeakMap<Element, LongText>();

/** Has the whole of a text kept of which `field` shows only a part. */
export const keepWhole = (field: Element, text: LongText): unknown => longTexts.set(field, text);

export function fieldWords(field: HTMLElement): string {
  if (isInput(field)) return field.value;
  const whole = longTexts.get(field);
  if (whole) return whole.read();
  return [...field.childNodes].map(linesOf).join('\n');
}

const lines = 'blockquote, div, li, ol, p, pre, table, tbody, td, th, tr, ul';

/** The lines of a text, also those of its lists and tables. The browser would lay the page out for them. */
function linesOf(node: Node): string {
  const hasLines = node instanceof Element && [...node.children].some((child) => child.matches(lines));
  return hasLines ? [...node.childNodes].map(linesOf).join('\n') : (node.textContent ?? '');
}

/** Types words into a field in the place of what it holds, as its user would, who can undo it. The field has the focus. */
export function fillField(field: HTMLElement, words: string): void {
  const whole = longTexts.get(field);
  if (whole) return void whole.replace(words);
  if (isInput(field)) field.select();
  else getSelection()?.selectAllChildren(field);
  // The browser refuses at times, as while it is still carrying out another command.
  if (!document.execCommand('insertText', false, words)) show(words, field);
}

const writers = new WeakMap<Element, (words: string) => void>();

/** Has an owner that listens to its field only while that has the focus take words that come otherwise. */
export const takeShown = (field: Element, write: (words: string) => void): unknown => writers.set(field, write);

/** The same without the focus, which its user has elsewhere. */
export function show(words: string, field: HTMLElement): void {
  if (!isInput(field)) return;
  field.value = words;
  field.dispatchEvent(new InputEvent('input', { bubbles: true, composed: true }));
  if (!field.matches(':focus')) writers.get(field)?.(words);
}

/**
 * The name of a field by what is around it: the same when it shows again, and no other field's. Where the surroundings of several are
 * alike, `data-about` has the id of the thing that each belongs to.
 */
export function placeOf(field: HTMLElement): { readonly place: string; readonly name: string } {
  const { labels } = field as Partial<HTMLInputElement>;
  const label = field.ariaLabel || labels?.[0]?.textContent.trim() || field.getAttribute('placeholder') || 'Text';
  const path = [label];
  let around = '';
  for (let at: Node | null = field.parentNode; at; at = at instanceof ShadowRoot ? at.host : at.parentNode) {
    if (!(at instanceof HTMLElement)) continue;
    const { about = at.ariaLabel } = at.dataset;
    if (about) path.push(about);
    around ||= (at.matches('dialog, [popover], aside, section') && at.ariaLabel) || '';
  }
  return { place: JSON.stringify(path), name: around && around !== label ? `${around}: ${label}` : label };
}
