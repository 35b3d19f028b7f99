import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import type { ItemNames } from '#common/utils/differences.ts';
import { textField } from '#common/widgets/controls.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import { iconPropertyField } from './icon-property-field.ts';

/** A list that is edited row by row. What it is asked to do, it does to the list as it is stored then. */
export interface ListEditing {
  readonly label: string;
  readonly addText: string;
  /** Missing where the list has icons alone. */
  readonly items?: readonly string[];
  /** The icons of the items, in the same order. */
  readonly icons?: readonly string[];
  readonly names: ItemNames;
  /** The items that the names go by, as they are stored now. */
  readonly stored: () => readonly string[];
  readonly write: (index: number, text: string) => void;
  readonly preview?: (index: number, text: string) => void;
  readonly writeIcon?: (index: number, name: string) => void;
  /** The present place of each item, in the new order. */
  readonly order: (order: number[]) => void;
  readonly remove: (index: number) => void;
  readonly add: () => void;
  /** The last one stays. */
  readonly keepsOne?: boolean;
}

export function listEditor(list: ListEditing): unknown {
  const { label, items, icons, names, stored, keepsOne = false } = list;
  const lead = items ?? icons ?? [];
  const all = names.follow(lead);
  // Others may have put a row above the one that somebody writes in.
  const at = (name: number | undefined, use: ((index: number, text: string) => void) | undefined) => (text: string) => {
    const index = names.follow(stored()).indexOf(name ?? 0);
    if (index >= 0) use?.(index, text);
    else if (use === list.write) keepLostWords('This row was deleted.', text);
  };
  const reorder = (from: number, to: number) => {
    const order = [...lead.keys()];
    order.splice(to, 0, ...order.splice(from, 1));
    list.order(order);
  };
  const row = (item: string, index: number) => {
    const name = all[index];
    const text = {
      value: item,
      write: at(name, list.write),
      preview: at(name, list.preview),
      stored: () => stored()[names.follow(stored()).indexOf(name ?? 0)],
    };
    const glyph = { value: icons?.[index] ?? '', write: at(name, list.writeIcon) };
    return html`<li>
      <i class="wireframe-grip" title="Drag to reorder">${icon('grip-vertical')}</i>
      ${icons ? iconPropertyField(`Icon ${index + 1}`, glyph, items !== undefined) : nothing}
      ${items ? textField(`${label} ${index + 1}`, text, { isBare: true }) : nothing}
      <button type="button" class="qz-tool is-small" aria-label="Remove ${item || `${label} ${index + 1}`}" ?disabled=${keepsOne && lead.length === 1} @click=${() => list.remove(index)}>
        ${icon('x')}
      </button>
    </li>`;
  };
  return html`<div class="qz-label is-wide">
    ${label}
    <ul class="wireframe-list" ${sortable(reorder, { handle: '.wireframe-grip' })}>
      ${repeat(lead, (_, index) => all[index], row)}
    </ul>
    <button type="button" class="qz-btn" @click=${list.add}>${icon('plus')}${list.addText}</button>
  </div>`;
}
