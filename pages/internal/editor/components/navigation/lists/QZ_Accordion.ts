/*
 * Turns the items of a text into folds, one below the other in a single frame. The drawing picks a
 * sign and a row style for each item and hands both to the fold method, which adds the button fill
 * and decides whether the row may grow. A subclass can thus change signs and row styles and still
 * use the same fold. The settings edit the padding and the two fills that the drawing reads.
 */
import type { TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import {
  border,
  fill,
  fillStyle,
  frame,
  glyph,
  html,
  inlineStyle,
  item,
  itemsOf,
  namedFill,
  PropertiesPanel,
  pixelRow,
  type ShownListItem,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { fieldBorder, sized } from '../../forms/field.ts';
import { ItemGroup, labelled, laidOut, pixels } from '../ItemGroup.ts';

/** A button for each line of the text. Below the selected one lies the room that is left, for its content. */
export class QZ_Accordion extends withProperties(
  ItemGroup,
  { ...fill(), ...fieldBorder(), borderRadius: 8 },
  labelled('Delivery\nReturns\nWarranty'),
  namedFill('selectedFill', tones.track, tones.wash),
  namedFill('buttonFill', tones.wash, tones.track),
  { extraPadding: 11 },
  sized(280, 220),
) {
  override draw() {
    const parting = { borderTop: border.css(this).border };
    // The dividing line is the top border of the lower row, so index 0 gets none: three items have
    // two lines.
    const folds = itemsOf(this).map((each) =>
      this.fold(each, each.isSelected ? 'ti ti-chevron-up' : 'ti ti-chevron-down', each.index > 0 ? parting : {}),
    );
    return frame(this, laidOut('is-column', folds));
  }

  /** A button with its `sign` at the end, and its room when it is open. */
  protected fold(shown: ShownListItem, sign: string, own: StyleInfo): TemplateResult {
    const button = { ...fillStyle(this, shown.isSelected ? 'selectedFill' : 'buttonFill'), padding: pixels(this.extraPadding) };
    // The open row alone has a grow factor, so it takes the height that the closed rows leave.
    return html`<div class="nav-fold" style=${inlineStyle(own, { flexGrow: shown.isSelected ? 1 : 0 })}>
      ${item(shown, button, html`<span class="nav-sign">${glyph(sign)}</span>`)}
    </div>`;
  }
}

export class QZ_AccordionSettings extends PropertiesPanel<QZ_Accordion> {
  override controls() {
    return [pixelRow('Padding', this.property('extraPadding'))];
  }

  override sections() {
    return [
      this.section('Open row', this.fillControls('Open row', 'selectedFill')),
      this.section('Buttons', this.fillControls('Button', 'buttonFill')),
    ];
  }
}
