import { html, type TemplateResult } from 'lit';
import { colorName } from '#common/utils/color-name.ts';
import { RGBToHex } from '#common/utils/colours.ts';
import { commandButton } from '#common/widgets/command.ts';
import { numberBox } from '#common/widgets/controls.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import type { TextEditor } from './TextEditor.ts';
import { letterCommands, lineCommands, linkCommand } from './text-commands.ts';

/** The quick toolbar while a text is written: it changes the selected letters. */
export function textToolbar(text: TextEditor): TemplateResult {
  if (text.component.plainText) return html`<span class="editor-text-hint">Press Esc when you are done</span>`;
  if (text.isPlain)
    return html`<span class="editor-text-hint">${text.component.HVALUES ? 'Separate the items with commas' : 'One item in each line'}</span>`;
  const { color, fontSize } = getComputedStyle(elementAt(text));
  const textColor = {
    value: RGBToHex(color),
    write: (color: string) => text.showColor(color),
    preview: (color: string) => text.showColor(color),
  };
  const pickColor = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, 'Text colour', textColor);
  const size = { value: Number.parseFloat(fontSize), write: (size: number) => text.setFontSize(size) };
  return html`<div class="editor-text-toolbar" @mousedown=${keepFocus} @keydown=${keepEnter}>
    ${letterCommands.map((command) => commandButton(command, text))}
    <button class="qz-tool" aria-label="Text colour" title="Text colour" aria-description=${colorName(textColor.value)} aria-haspopup="dialog" @click=${pickColor}>
      <i class="qz-swatch" style="--color: ${textColor.value}"></i>
    </button>
    ${numberBox('Text size', size, { icon: null, min: 1, unit: 'px' })}
    ${[...lineCommands, linkCommand].map((command) => commandButton(command, text))}
  </div>`;
}

/** The element around the first of the selected letters. */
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
