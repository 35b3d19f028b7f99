import { keyEvent } from './events.ts';
import { sleep } from './sleep.ts';

/** A longer text is put in at once, in characters. */
const mostByHand = 60;

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** Sets the value of a field as the browser itself does, so that a page which watches the value notices the change. */
export function nativeSetValue(element: Element, value: string): void {
  const view = element.ownerDocument.defaultView ?? window;
  const { HTMLTextAreaElement: Area, HTMLSelectElement: List, HTMLInputElement: Input } = view as unknown as typeof globalThis;
  const { prototype } = element instanceof Area ? Area : element instanceof List ? List : Input;
  const set = Object.getOwnPropertyDescriptor(prototype, 'value')?.set;
  if (set) set.call(element, value);
  else (element as Field).value = value;
}

/** Writes into a field or a text, after what stands there or in its place. */
export async function typeInto(element: HTMLElement, text: string, clear: boolean): Promise<void> {
  focusElement(element);
  if (element.isContentEditable) {
    const { ownerDocument: page } = element;
    if (clear) page.defaultView?.getSelection()?.selectAllChildren(element);
    page.execCommand('insertText', false, text);
    element.dispatchEvent(new InputEvent('input', { bubbles: true }));
    return;
  }
  const field = element as HTMLInputElement;
  if (clear) {
    nativeSetValue(field, '');
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  const add = (data: string) => {
    nativeSetValue(field, field.value + data);
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data }));
  };
  const characters = [...text];
  if (characters.length > mostByHand) {
    add(text);
    keyEvent('keyup', field, characters.at(-1) ?? ' ', codeOf(characters.at(-1) ?? ' '));
  } else {
    for (const [index, character] of characters.entries()) {
      keyEvent('keydown', field, character, codeOf(character));
      keyEvent('keypress', field, character, character.codePointAt(0) ?? 0);
      add(character);
      keyEvent('keyup', field, character, codeOf(character));
      if (index % 8 === 7 && index < characters.length - 1) await sleep(8);
    }
  }
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

const codeOf = (character: string) => character.toUpperCase().codePointAt(0) ?? 0;

export function focusElement(element: Element): void {
  if ((element.getRootNode() as Document).activeElement !== element) (element as HTMLElement).focus?.({ preventScroll: true });
}
