import { htmlDecode, hvoEscapeXMLText } from '#common/utils/escaping.ts';
import { sanitise } from '#common/utils/sanitise.ts';
import { isCaret } from '#common/utils/word-hunks.ts';
import { wordsOf } from '../../components/base/box.ts';
import { splitItems } from '../../components/base/items.ts';
import { inOneTone } from '../../components/base/toned.ts';
import type { TextComponent } from './TextEditor.ts';

/** An editable element in a component, with the component's text in it. */
export interface WritingField {
  readonly element: HTMLElement;
  /** What is written, as components store it. */
  read(): string;
  /** Shows another text in its place. */
  write(text: string): void;
  remove(): void;
}

/** A field in the place of the drawn text: that belongs to the component, and typing into it would confuse its next drawing. */
export function createWritingField(component: TextComponent): WritingField {
  const drawn = wordsOf(component);
  const element = drawn.cloneNode() as HTMLElement;
  // Where two lines become one, the browser writes the colours around them into the text.
  element.style.cssText = inOneTone(element.style.cssText);
  // The words of a shape let the pointer through, but not while they are written.
  element.style.pointerEvents = '';
  element.contentEditable = component.plainText ? 'plaintext-only' : 'true';
  const write = (text: string) => {
    if (component.plainText) element.textContent = text;
    else element.innerHTML = sanitise(text);
  };
  write(component.text);
  drawn.hidden = true;
  drawn.after(element);
  component.element.classList.add('is-written');
  return {
    element,
    write,
    read() {
      if (component.plainText) return plainTextOf(element);
      const words = element.textContent.trim();
      // The browser leaves a line where the last letter was. Somebody else would begin beneath that.
      return isCaret.test(words) && !element.querySelector('img, li, td') ? words : element.innerHTML;
    },
    remove() {
      drawn.hidden = false;
      element.remove();
      component.element.classList.remove('is-written');
    },
  };
}

// biome-ignore lint/performance/useDomNodeTextContent: the browser may end a line with an element.
export const plainTextOf = (field: HTMLElement): string => field.innerText.replace(/\n+$/, '');

/** A field over the drawing that holds all items as one plain text. */
export function itemsField(component: TextComponent): WritingField {
  const element = Object.assign(document.createElement('div'), { className: 'is-items', contentEditable: 'plaintext-only' });
  const plain = (line: string) => line.replace(/\S.*/, (words) => htmlDecode(words));
  const write = (text: string) => {
    element.textContent = splitItems(text).map(plain).join('\n');
  };
  write(component.text);
  component.element.prepend(element);
  component.showInFront(true);
  return {
    element,
    write,
    read() {
      const text = hvoEscapeXMLText(plainTextOf(element));
      // Lines that were pasted into a row become its items.
      return component.HVALUES ? text.replaceAll('\n', ',') : text;
    },
    remove() {
      component.showInFront(false);
      element.remove();
    },
  };
}
