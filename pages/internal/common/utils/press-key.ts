import { comingCopy, pasteInto } from './clipboard.ts';
import { focusedElement, isTextField } from './focus.ts';
import { isLetter, signOf } from './key-name.ts';

/** Keys that can be pressed again. With Ctrl some do what only the browser can, such as closing the window. */
const [repeatable, withCtrl] = [/^(.|Enter|Escape|Backspace|Delete|Arrow\w+)$/u, /^([a-gi-lnoprstux-z1-9]|Arrow\w+)$/];

/** In each script a command is the same key. */
const isWithCtrl = (event: KeyboardEvent, keys: RegExp) => (event.ctrlKey || event.metaKey) && !event.altKey && keys.test(signOf(event));

export const isPaste = (event: KeyboardEvent): boolean => isWithCtrl(event, /^v$/);

/** Whether `pressKey` can do what the browser would. */
export const canPressAgain = (event: KeyboardEvent): boolean => {
  const { key, ctrlKey, metaKey, altKey } = event;
  if (isLetter(event) || !(ctrlKey || metaKey || altKey)) return repeatable.test(key);
  return altKey ? key.startsWith('Arrow') : isPaste(event) || withCtrl.test(signOf(event));
};

/** What the browser has pasted for keys that wait. */
const pasted = new WeakMap<KeyboardEvent, DataTransfer>();
/** Whether the browser has pasted for a key when nobody could take that. */
export const lacksPaste = (event: KeyboardEvent): boolean => isPaste(event) && !pasted.has(event);

/** The last key for which the browser was asked to paste, and those among which it waits. */
let pasting: { readonly key: KeyboardEvent; readonly among: readonly Event[] } | undefined;

/** Keeps a key from everybody until it is pressed again. The caller puts it `among` those that wait. */
export function holdBack(key: KeyboardEvent, among: readonly Event[]): void {
  key.stopImmediatePropagation();
  // Only the browser can read the clipboard unasked: it pastes now, and that waits with the key.
  if (isPaste(key)) pasting = { key, among };
  else key.preventDefault();
}

/** Takes what is pasted for a key that waits. */
export function keepPaste(event: ClipboardEvent): void {
  const { isTrusted } = event;
  const given = comingCopy() ?? event.clipboardData;
  const { key, among = [] } = pasting ?? {};
  if (!key || !among.includes(key) || pasted.has(key) || !given || !isTrusted) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const data = new DataTransfer();
  pasted.set(key, data);
  // What is copied before is not there yet. Whoever copies it knows it.
  if (among.slice(0, among.indexOf(key)).some((each) => each instanceof KeyboardEvent && isWithCtrl(each, /^[cx]$/))) return;
  for (const type of given.types) if (type !== 'Files') data.setData(type, given.getData(type));
  for (const file of given.files) data.items.add(file);
}

/** What a page must know of a key to press it, also another page. An event says nothing of AltGr to one that is made from it. */
export const keyOf = (event: KeyboardEvent): KeyboardEventInit => {
  const { key, code, location, repeat, ctrlKey, metaKey, altKey, shiftKey } = event;
  return { key, code, location, repeat, ctrlKey, metaKey, altKey, shiftKey, modifierAltGraph: event.getModifierState('AltGraph') };
};

/** The same press once more. */
export const keyAgain = (key: KeyboardEventInit, type = 'keydown'): KeyboardEvent =>
  new KeyboardEvent(type, { ...key, bubbles: true, cancelable: true, composed: true });

/** Presses a key as the browser would: what nobody takes for a command is typed. */
export function pressKey(event: KeyboardEvent): void {
  const focused = focusedElement() ?? document.body;
  const isFree = focused.dispatchEvent(keyAgain(keyOf(event)));
  // The real release came before this press, so it is repeated.
  focused.dispatchEvent(keyAgain(keyOf(event), 'keyup'));
  if (!isFree) return;
  const { key } = event;
  const data = pasted.get(event);
  if (data) pasteInto(focusedElement() ?? document.body, data);
  else if (!isLetter(event) && (event.ctrlKey || event.metaKey || event.altKey)) {
    const own = { a: 'selectAll', c: 'copy', x: 'cut', z: event.shiftKey ? 'redo' : 'undo', y: 'redo' }[signOf(event)];
    // Cells and marked words are copied outside a field, too.
    if (own && (/^c/.test(own) || isTextField(focusedElement()))) document.execCommand(own);
  } else if (key === 'Escape') [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1)?.requestClose();
  else if ((key === 'Enter' || key === ' ') && focused instanceof HTMLButtonElement) focused.click();
  // The key itself may have opened the field that it writes in, which then takes the focus in a microtask.
  else if (isTextField(focusedElement())) typeKey(key);
  else queueMicrotask(() => typeKey(key));
}

function typeKey(key: string): void {
  const field = focusedElement();
  const hasLines = !(field instanceof HTMLInputElement);
  if (!isTextField(field)) return;
  if (key === 'Backspace') document.execCommand('delete');
  else if (key === 'Delete') document.execCommand('forwardDelete');
  else if (/^.$/u.test(key) || (key === 'Enter' && hasLines)) document.execCommand('insertText', false, key === 'Enter' ? '\n' : key);
}
