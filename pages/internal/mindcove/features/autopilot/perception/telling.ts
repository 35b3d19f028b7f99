import { IGNORE } from './kinds.ts';
import { clean, humanize, shownText } from './naming.ts';

/** The parent of an element, also out of a shadow root. */
export const parentOf = (element: Element): Element | null =>
  element.assignedSlot ?? element.parentElement ?? ((element.getRootNode() as ShadowRoot).host as Element | undefined) ?? null;

/** Whether an element is another one, or lies in it. */
export function liesIn(element: Element, outer: Element): boolean {
  for (let one: Element | null = element; one; one = parentOf(one)) if (one === outer) return true;
  return false;
}

export function closest(element: Element, selector: string): Element | null {
  for (let one: Element | null = element; one; one = parentOf(one)) if (one.matches(selector)) return one;
  return null;
}

export const isIgnored = (element: Element): boolean => closest(element, IGNORE) !== null;

const regionRoles = /dialog|menu|toolbar|tablist|navigation|listbox/;

/** The part of the window that an element belongs to, by name. `nameOf` knows those that have a better one, such as components. */
export function regionOf(element: Element, nameOf: (element: Element) => string | undefined = () => undefined): string {
  let one = parentOf(element);
  for (let step = 0; one && one !== document.body && step < 14; step++, one = parentOf(one)) {
    const name = one.ariaLabel?.trim() || nameOf(one) || regionRole(one) || (/\d{4}/.test(one.id) ? '' : humanize(one.id));
    if (name) return name;
  }
  return 'page';
}

const regionRole = ({ role }: Element) => (role && regionRoles.test(role) ? role : '');

/** The topmost element at a place of the window, also in the shadow root of a power-up. */
export function topmostAt(x: number, y: number): Element | null {
  let top = document.elementFromPoint(x, y);
  for (;;) {
    const inner = top?.shadowRoot?.elementFromPoint(x, y);
    if (!inner || inner === top) return top;
    top = inner;
  }
}

/** Whether a press at the middle of an element would reach it, or else why not. */
export function hitState(element: Element, { x, y, width, height }: DOMRect): 'ok' | 'offscreen' | 'covered' {
  const top = topmostAt(x + width / 2, y + height / 2);
  if (!top) return 'offscreen';
  return liesIn(top, element) || liesIn(element, top) || isIgnored(top) ? 'ok' : 'covered';
}

export const isDisabled = (element: Element): boolean => element.matches(':disabled') || element.ariaDisabled === 'true';

/** The state of a control besides its name, as " {checked, focused}". */
export function stateText(element: Element, kind: string): string {
  const parts = [
    isDisabled(element) && 'disabled',
    (kind === 'checkbox' || kind === 'radio') && ((element as HTMLInputElement).checked ? 'checked' : 'unchecked'),
    ...['checked', 'pressed', 'expanded', 'selected'].map((name) => {
      const value = element.getAttribute(`aria-${name}`);
      return value && `${name}=${value}`;
    }),
    ...(['input', 'textbox', 'editable'].includes(kind) ? [writtenIn(element), isFocused(element) && 'focused'] : []),
    element instanceof HTMLSelectElement && optionsOf(element),
    typeof element.className === 'string' && /(?:^|\s)(?:active|selected|checked|on)(?:\s|$)/.test(element.className) && 'active',
  ].filter(Boolean);
  return parts.length > 0 ? ` {${parts.join(', ')}}` : '';
}

/** A secret stays in the window: only that there is one is told. */
function writtenIn(element: Element): string {
  const { value = shownText(element), type } = element as HTMLInputElement;
  if (type === 'password') return value ? 'filled' : 'empty';
  const text = clean(value, 50);
  return text ? `value="${text}"` : 'empty';
}

const isFocused = (element: Element) => (element.getRootNode() as Document | ShadowRoot).activeElement === element;

function optionsOf({ options, selectedOptions: [chosen] }: HTMLSelectElement): string {
  const offered = [...options].slice(0, 10).map(({ text }) => clean(text, 24));
  return `value="${clean(chosen?.text ?? '', 30)}" options: ${offered.join(' | ')}`;
}
