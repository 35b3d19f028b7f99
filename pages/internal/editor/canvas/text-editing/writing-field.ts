import { htmlDecode, hvoEscapeXMLText } from '../../../common/utils/escaping.ts';
import { sanitise } from '../../../common/utils/sanitise.ts';
import { wordsOf } from '../../components/base/box.ts';
import { splitItems } from '../../components/base/items.ts';
import type { TextComponent } from './TextEditor.ts';

/** An editable element in a component, with the component's text in it. */
export interface WritingField {
  readonly element: HTMLElement;
  /** What is written, as components store it. */
  read(): string;
  remove(): void;
}

/** Takes the place of the drawn text: that belongs to the component, and typing into it would confuse its next drawing. */
export function textField(component: TextComponent): WritingField {
  const drawn = wordsOf(component);
  const element = drawn.cloneNode() as HTMLElement;
  if (component.plainText) Object.assign(element, { textContent: component.text, contentEditable: 'plaintext-only' });
  else Object.assign(element, { innerHTML: sanitise(component.text), contentEditable: 'true' });
  drawn.hidden = true;
  drawn.after(element);
  return {
    element,
    read() {
      if (component.plainText) return plainTextOf(element);
      // The browser leaves a line where the last letter was.
      return element.textContent.trim() === '' && !element.querySelector('img, li, td') ? '' : element.innerHTML;
    },
    remove() {
      drawn.hidden = false;
      element.remove();
    },
  };
}

// biome-ignore lint/performance/useDomNodeTextContent: the browser may end a line with an element.
export const plainTextOf = (field: HTMLElement): string => field.innerText.replace(/\n+$/, '');

/** All items as one plain text, over the drawing. */
export function itemsField(component: TextComponent): WritingField {
  const element = Object.assign(document.createElement('div'), { className: 'is-items', contentEditable: 'plaintext-only' });
  const plain = (line: string) => line.replace(/\S.*/, (words) => htmlDecode(words));
  element.textContent = splitItems(component.text).map(plain).join('\n');
  component.element.prepend(element);
  component.element.toggleAttribute('data-in-front', true);
  return {
    element,
    read() {
      const text = hvoEscapeXMLText(plainTextOf(element));
      // Lines that were pasted into a row become its items.
      return component.HVALUES ? text.replaceAll('\n', ',') : text;
    },
    remove() {
      component.element.removeAttribute('data-in-front');
      element.remove();
    },
  };
}
