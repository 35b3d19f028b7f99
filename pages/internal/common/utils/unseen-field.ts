import { focusedElement } from './focus.ts';
import { isKeyDown, pressAnew } from './keys.ts';
import { keyAgain } from './press-key.ts';

interface Wishes {
  /** Whether a letter now begins a text, and is no command. */
  readonly takesLetters: () => boolean;
  /** Where that text will stand. */
  readonly place: () => Element | null | undefined;
}

const unseen = 'position: absolute; top: 0; left: 0; width: 1px; height: 1px; opacity: 0; pointer-events: none;';
const plain = 'box-sizing: border-box; margin: 0; padding: 2px 4px; border: 0; outline: 0; resize: none; overflow: hidden;';
const seen =
  'position: absolute; z-index: var(--qz-z-selection); background: var(--qz-field); color: var(--qz-text); font: inherit; white-space: nowrap; field-sizing: content;';

/** In pixels: what is higher has more than one line. */
const highestLine = 48;

/** In milliseconds. Korean is composed sign by sign: the next one begins at once. */
const pause = 40;

/**
 * Gives an element that hears keys an unseen text field, which has the focus in its place while letters write: browsers give keys to an input
 * method only in a text field. From outside, the element has the focus, and hears all keys as before. The words that somebody composes show
 * where they will stand. Once they are whole, they are pressed letter by letter, and begin a text as other letters do. Returns what asks
 * anew whether letters write.
 */
export function addUnseenField(host: HTMLElement, { takesLetters, place }: Wishes): () => void {
  const root = host.shadowRoot ?? host.attachShadow({ mode: 'open' });
  let field: HTMLTextAreaElement | undefined;
  const open = () => {
    field ??= makeField(host, { takesLetters, place });
    // Before the content, so that Tab goes on to that.
    if (!field.isConnected) root.prepend(field);
    return field;
  };
  const follow = () => {
    if (focusedElement() !== host || field?.value) return;
    const isInField = root.activeElement !== null && root.activeElement === field;
    if (takesLetters() === isInField) return;
    if (isInField) host.focus({ preventScroll: true });
    else open().focus({ preventScroll: true });
  };
  // Not on `focus`: nobody would hear the `focusin` of a host that has lost it by then.
  host.addEventListener('focusin', follow);
  // Nobody outside hears that the focus has gone from the field to its host.
  root.addEventListener('focusout', (event) => (event as FocusEvent).relatedTarget === host && setTimeout(follow));
  return follow;
}

/** The field, once there is one. */
export const unseenFieldOf = (host: HTMLElement): HTMLElement | null | undefined =>
  host.shadowRoot?.querySelector<HTMLElement>('[data-unseen]');

function makeField(host: HTMLElement, { takesLetters, place }: Wishes): HTMLTextAreaElement {
  const field = Object.assign(document.createElement('textarea'), { tabIndex: -1, spellcheck: false, autocomplete: 'off' });
  field.dataset.unseen = '';
  field.style.cssText = plain + unseen;
  const { tabIndex } = host;
  let isComposing = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // A press selects something else: what is being composed has its place before that.
  const finish = () => {
    host.focus({ preventScroll: true });
    void give(take());
  };
  const give = async (words: string, ...next: KeyboardEvent[]) => {
    if (takesLetters()) return pressAnew([...pressesOf(words), ...next]);
    if (!words) return undefined;
    // What they were meant for has gone, and letters would be commands.
    const { deletedByOthers, keepLostWords } = await import('../widgets/lost-words.ts');
    return keepLostWords(deletedByOthers, words);
  };
  const take = () => {
    clearTimeout(timer);
    removeEventListener('pointerdown', finish, true);
    const words = field.value.trim();
    field.value = '';
    field.style.cssText = plain + unseen;
    return words;
  };
  field.addEventListener('compositionstart', () => {
    clearTimeout(timer);
    addEventListener('pointerdown', finish, true);
    isComposing = true;
    field.style.cssText = plain + seen + boxOver(place() ?? host, host);
  });
  field.addEventListener('compositionend', () => {
    isComposing = false;
    timer = setTimeout(() => give(take()), pause);
  });
  // Letters that a key has written already, and what is pasted, are not for this field. A word that was spoken or chosen from a list is.
  field.addEventListener('beforeinput', (event) => {
    if (isComposing || event.inputType === 'insertCompositionText') return;
    event.preventDefault();
    if (event.inputType === 'insertText' && event.data?.trim() && !isKeyDown()) void give(event.data.trim());
  });
  field.addEventListener('keydown', (event) => {
    if (!field.value || /^(Shift|CapsLock|AltGraph)$/.test(event.key)) return;
    // The words come before this key, as an Enter that ends them.
    event.preventDefault();
    event.stopImmediatePropagation();
    void give(take(), event);
  });
  // The way back by Shift and Tab would end at the host, and so here again.
  field.addEventListener('focus', () => {
    for (const { name, value } of host.attributes) if (/^(role|aria-(label|description))$/.test(name)) field.setAttribute(name, value);
    field.ariaActiveDescendantElement = host.ariaActiveDescendantElement;
    host.tabIndex = -1;
  });
  field.addEventListener('blur', () => {
    host.tabIndex = tabIndex;
  });
  return field;
}

const pressesOf = (words: string): KeyboardEvent[] => Array.from(words, (key) => keyAgain({ key }));

/** A place for words over an element, as its host measures, which may be drawn at another size. They hide a line, and no more. */
function boxOver(element: Element, host: HTMLElement): string {
  const [inner, outer] = [element.getBoundingClientRect(), host.getBoundingClientRect()];
  const scale = outer.width / host.offsetWidth || 1;
  const [left, top] = [(inner.left - outer.left) / scale, (inner.top - outer.top) / scale];
  const [width, height] = [inner.width / scale, inner.height / scale];
  if (height <= highestLine) return `left: ${left}px; top: ${top}px; min-width: ${width}px; min-height: ${height}px;`;
  return `left: ${left + width / 2}px; top: ${top + height / 2}px; translate: -50% -50%; box-shadow: var(--qz-shadow-float);`;
}
