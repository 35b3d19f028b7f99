import { join } from 'lit/directives/join.js';
import { getContrastColor } from '../../../../common/utils/colours.ts';
import {
  border,
  fill,
  fillOf,
  frame,
  glyph,
  html,
  item,
  itemsOf,
  look,
  namedFill,
  selectedItem,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Bar, bare, labelled, laidOut, SelectedFillSettings } from '../ItemGroup.ts';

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

  override draw() {
    const line = border.css(this).border;
    const isSeenThrough = this.selectedFillType === 'none' || this.selectedFillAlpha < 0.5;
    const color = isSeenThrough ? undefined : getContrastColor(this.selectedFillColors[0]);
    const steps = itemsOf(this).map((each) => {
      const paint = each.isSelected ? { ...fillOf(this, 'selectedFill'), color } : fill.css(this);
      const sign = each.icon ? glyph(each.icon) : each.index + 1;
      return item({ ...each, icon: '' }, {}, html`<span class="nav-step" style=${look(paint, { border: line })}>${sign}</span>`);
    });
    return frame(this, laidOut('is-steps', join(steps, html`<i style=${look({ borderTop: line })}></i>`)), bare);
  }
}

export class QZ_StepNavSettings extends SelectedFillSettings<QZ_StepNav> {}
