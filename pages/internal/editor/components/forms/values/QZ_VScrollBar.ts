/*
 * Draws a scroll bar as a thumb placed in a framed track. `draw` takes the thumb's length in
 * pixels and its position in per cent of the whole height, and limits both to the box; the
 * settings panel edits the same properties.
 */
import {
  colorRow,
  frame,
  html,
  inlineStyle,
  PropertiesPanel,
  pixelRow,
  QZ_Component,
  slider,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { percent, sized, within } from '../field.ts';

/** A plain scroll bar of older pages. */
export class QZ_VScrollBar extends withProperties(
  QZ_Component,
  { position: 15, thumbSize: 56, thumbColor: tones.line, bgColor: tones.wash, lineColor: tones.track },
  sized(14, 200),
) {
  override readonly kindTitle = 'Scroll bar';

  override draw() {
    const length = within(this.thumbSize, 0, this.height);
    // With a height of 200, position 15 gives 30px. A thumb of 56 can start at 144 at the lowest,
    // so positions from 72 up all show it at the end.
    const top = within((this.position * this.height) / 100, 0, this.height - length);
    const thumb = inlineStyle({
      position: 'absolute',
      inset: `${top}px 1px auto`,
      height: `${length}px`,
      backgroundColor: this.thumbColor,
    });
    const track = { backgroundColor: this.bgColor, boxShadow: `inset 0 0 0 1px ${this.lineColor}` };
    return frame(this, html`<div data-thumb style=${thumb}></div>`, track);
  }
}

export class QZ_VScrollBarSettings extends PropertiesPanel<QZ_VScrollBar> {
  override controls() {
    return [
      slider('Position', this.property('position'), percent),
      pixelRow('Thumb length', this.property('thumbSize'), 9999),
      colorRow('Thumb', this.property('thumbColor')),
      colorRow('Track', this.property('bgColor')),
      colorRow('Outline', this.property('lineColor')),
    ];
  }
}
