/*
 * Draws a switch as a framed track with an absolutely placed knob, and offers its state and the
 * knob's fill in the panel. `selected` decides both the knob's side and the side on which padding
 * keeps the content clear of it.
 */
import {
  border,
  checkBox,
  fill,
  fillStyle,
  font,
  frame,
  html,
  inlineStyle,
  label,
  namedFill,
  PropertiesPanel,
  QZ_Component,
  textIcon,
  tones,
  withIcon,
  withProperties,
} from '../../base/kind.ts';
import { sized, within } from '../field.ts';

/** A switch: its text and icon stand in the part of the track that the knob leaves free. */
export class QZ_ToggleButton extends withProperties(
  QZ_Component,
  { selected: true },
  namedFill('button', tones.paper, tones.track),
  fill({ fillColors: [tones.ink, tones.faint] }),
  border({ borderColor: tones.ink }),
  { text: '' },
  font({ fontColor: tones.paper, fontSize: 11 }),
  textIcon(),
  sized(44, 24),
) {
  override readonly hasThemes = true;

  override draw() {
    const { width, height, selected } = this;
    // Taken from `borderWidth` even while the border is hidden, so the knob's size doesn't change
    // with it; widths below 1 count as 1.
    const line = Math.trunc(this.borderWidth) || 1;
    const size = within(height - 4 * line, 0, width);
    // The knob is placed from the outer edge, whether a border shows or not.
    const edge = this.borderShow && this.borderType !== 'none' ? this.borderWidth : 0;
    const middle = selected ? width - height / 2 - line : height / 2 + line;
    // With 44 by 24 and a border of 1, the knob is 20 wide. Switched on, its middle is 31 and
    // `left` is 21 - 1 = 20; switched off, 13 and 3 - 1 = 2. Both leave 3 pixels to the outer
    // edge.
    const place = { left: `${within(middle - size / 2, 0, width - size) - edge}px`, top: `${(height - size) / 2 - edge}px` };
    const knob = inlineStyle(fillStyle(this, 'button'), place, {
      position: 'absolute',
      width: `${size}px`,
      height: `${size}px`,
      borderRadius: '50%',
    });
    const taken = `${within(height - edge, 0, width - 2 * edge)}px`;
    const track = { borderRadius: `${Math.round(height / 2)}px`, padding: selected ? `0 ${taken} 0 0` : `0 0 0 ${taken}` };
    const content = [withIcon(this, label(this, { flex: 'initial' })), html`<div data-knob style=${knob}></div>`];
    // Without text there is no gap, which would push a lone icon off the centre.
    return frame(this, content, { ...track, justifyContent: 'center', gap: this.text ? '0.3em' : 0 });
  }
}

export class QZ_ToggleButtonSettings extends PropertiesPanel<QZ_ToggleButton> {
  override controls() {
    return [checkBox('Switched on', this.property('selected'), { width: 'wide' })];
  }

  override sections() {
    return [this.section('Knob', this.fillControls('Knob', 'button'))];
  }
}
