/*
 * Draws steps joined by lines, where the place of the selected item tells which steps are done.
 * `draw` prepares one paint for the current step and one for those before it, picks a paint and a
 * sign for each item, and colours the lines by the same index.
 */
import { join } from 'lit/directives/join.js';
import { getContrastColor } from '#common/utils/colours.ts';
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
  selectedItem,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Bar, itemFrameStyle, labelled, laidOut, SelectedFillSettings } from '../ItemGroup.ts';

/** Steps along a line, each with its number or its icon in a disc. */
export class QZ_StepNav extends withProperties(
  Bar,
  { ...fill(), ...border({ borderColor: tones.line }) },
  { ...labelled('Cart, Address, Payment'), ...selectedItem(1) },
  namedFill('selectedFill', tones.ink, tones.faint),
  sized(360, 36),
) {
  override readonly kindTitle: string = 'Steps';
  override readonly hiddenControls = ['iconPlace'];

  override inkColor(): string | undefined {
    return this.fontColor;
  }

  override draw() {
    const line = border.css(this).border;
    // A fill that is missing or less than half opaque lends no colour, so `strong` stays undefined
    // and the contrast colour is not worked out.
    const isSeenThrough = this.selectedFillType === 'none' || this.selectedFillAlpha < 0.5;
    const strong = isSeenThrough ? undefined : this.selectedFillColors[0];
    const current = { ...fillStyle(this, 'selectedFill'), color: strong && getContrastColor(strong), borderColor: strong };
    const done = { ...fill.css(this), color: strong, borderColor: strong };
    const shown = itemsOf(this);
    // With nothing selected this is -1, so no step counts as done and no line is coloured.
    const selected = shown.findIndex(({ isSelected }) => isSelected);
    const steps = shown.map((each, index) => {
      const isDone = index < selected;
      const paint = each.isSelected ? current : isDone ? done : fill.css(this);
      // An item's own icon goes before the check mark. With index 1 selected and no icons, three
      // steps show a check, 2 and 3.
      const sign = each.icon || isDone ? glyph(each.icon || 'ti ti-check') : index + 1;
      const own = each.isSelected ? { fontWeight: 'bold' } : {};
      // The border comes before the paint, since the shorthand would otherwise reset the paint's
      // `borderColor`.
      return item({ ...each, icon: '' }, own, html`<span class="nav-step" style=${inlineStyle({ border: line }, paint)}>${sign}</span>`);
    });
    const way = (index: number) => html`<i style=${inlineStyle({ borderTop: line }, index < selected ? { borderColor: strong } : {})}></i>`;
    return frame(this, laidOut('is-steps', join(steps, way)), itemFrameStyle);
  }
}

export class QZ_StepNavSettings extends SelectedFillSettings<QZ_StepNav> {}
