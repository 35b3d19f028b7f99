import { html, type TemplateResult } from 'lit';
import type { IconName } from '#common/icons.ts';
import { RGBToHex } from '#common/utils/colours.ts';
import { numberBox, toggleButton } from '#common/widgets/controls.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import type { TextEditor } from './TextEditor.ts';
import { linkOf, toggleLink } from './toggle-link.ts';

const letters: readonly Command[] = [
  ['bold', 'Bold', 'bold'],
  ['italic', 'Italic', 'italic'],
  ['underline', 'Underline', 'underline'],
];

const lines: readonly Command[] = [
  ['justifyLeft', 'Left', 'align-left'],
  ['justifyCenter', 'Centre', 'align-center'],
  ['justifyRight', 'Right', 'align-right'],
  ['insertUnorderedList', 'Bullets', 'list'],
  ['insertOrderedList', 'Numbers', 'list-numbers'],
];

type Command = readonly [command: string, label: string, icon: IconName];

/** What the quick toolbar offers while a text is written: it changes the chosen letters. */
export function textToolbar(text: TextEditor): TemplateResult {
  if (text.component.plainText) return html`<span class="editor-text-hint">Press Esc when you are done</span>`;
  if (text.isPlain)
    return html`<span class="editor-text-hint">${text.component.HVALUES ? 'Separate the items with commas' : 'One item in each line'}</span>`;
  const { color, fontSize } = getComputedStyle(elementAt(text));
  const toggle = ([command, label, icon]: Command) =>
    toggleButton(label, { value: text.isOn(command), write: () => text.run(command) }, icon);
  const textColor = {
    value: RGBToHex(color),
    write: (color: string) => text.showColor(color),
    preview: (color: string) => text.showColor(color),
  };
  const pickColor = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, 'Text colour', textColor);
  const size = { value: Number.parseFloat(fontSize), write: (size: number) => text.setFontSize(size) };
  return html`<div class="editor-text-toolbar" @mousedown=${keepFocus} @keydown=${keepEnter}>
    ${letters.map(toggle)}
    <button class="qz-tool" aria-label="Text colour" title="Text colour" aria-haspopup="dialog" @click=${pickColor}>
      <i class="qz-swatch" style="--color: ${textColor.value}"></i>
    </button>
    ${numberBox('Text size', size, { icon: null, min: 1, unit: 'px' })}
    ${lines.map(toggle)}
    ${toggleButton('Link', { value: linkOf(text) !== null, write: () => void toggleLink(text) }, 'link')}
  </div>`;
}

/** Around the first of the chosen letters. */
function elementAt({ range, field }: TextEditor): Element {
  let node: Node = range.startContainer.childNodes[range.startOffset] ?? range.startContainer;
  while (node.firstChild) node = node.firstChild;
  return node.parentElement && field.contains(node.parentElement) ? node.parentElement : field;
}

/** Pressing a button leaves the focus, and with it the selection, in the text. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target as Element).closest('input')) event.preventDefault();
}

/** Enter in the size field gives the focus back before the browser writes the line break. */
function keepEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && (event.target as Element).matches('input')) event.preventDefault();
}
