/*
 * Holds what lists have in common: the box, the style of a row and the settings for both. A
 * subclass builds its own rows, styles them with rowLook and passes them to boxed, which lays them
 * out in a column.
 */
import type { TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { colorRow, fill, frame, PropertiesPanel, pixelRow, type ShownListItem, tones, withProperties } from '../../base/kind.ts';
import { fieldBorder } from '../../forms/field.ts';
import { ItemGroup, labelled, laidOut, pixels } from '../ItemGroup.ts';

/** A box with its items below each other. */
export abstract class Rows extends withProperties(ItemGroup, { ...fill(), ...fieldBorder(), borderRadius: 8 }, labelled('', tones.faint), {
  gap: 16,
  listPadding: 6,
  selectedItemColor: tones.ink,
}) {
  /** The gap belongs to the rows, so that a click between two labels meets one of them. */
  protected rowLook({ isSelected }: ShownListItem): StyleInfo {
    // The grey is translucent, so the fill of the box still shows through the selected row.
    const selected = { color: this.selectedItemColor, background: 'rgb(128 128 128 / 12%)' };
    // Half the gap goes above and half below: a gap of 16 pads each row by 8 at both ends.
    return { paddingBlock: pixels(this.gap / 2), ...(isSelected && selected) };
  }

  protected boxed(rows: unknown, own: StyleInfo = {}): TemplateResult {
    // The caller's style is spread last and can replace the padding.
    return frame(this, laidOut('is-column is-rows', rows, { padding: pixels(this.listPadding), ...own }));
  }
}

export class RowsSettings extends PropertiesPanel<Rows> {
  override controls() {
    return [
      pixelRow('Gap', this.property('gap')),
      pixelRow('Padding', this.property('listPadding')),
      colorRow('Selected item', this.property('selectedItemColor')),
    ];
  }
}
