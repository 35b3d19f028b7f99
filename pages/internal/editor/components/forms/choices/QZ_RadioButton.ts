/*
 * Draws a small framed glyph and a label beside it. Check boxes share `drawWith` and pass another
 * mark and shape.
 */
import type { StyleInfo } from 'lit/directives/style-map.js';
import {
  border,
  checkBox,
  fill,
  font,
  frame,
  html,
  inlineStyle,
  label,
  PropertiesPanel,
  shadow,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { fieldPaper, sized } from '../field.ts';
import { Choice } from './Choice.ts';
import { marks, tickFrameStyle } from './tick.ts';

/** A radio button of older pages: fill, border and shadow are those of its circle. */
export class QZ_RadioButton extends withProperties(
  Choice,
  fieldPaper(),
  { selected: true },
  border({ borderColor: tones.faint }),
  { text: 'Radio button' },
  font({ fontColor: tones.ink }),
  sized(140, 24),
) {
  override inkColor(): string | undefined {
    return this.fontColor;
  }

  override draw() {
    return this.drawWith('dot', { borderRadius: '50%' });
  }

  protected drawWith(mark: keyof typeof marks, shape: StyleInfo) {
    // The glyph is 1.3 times the text around it, but no larger than the component's shorter side:
    // at 140 by 24, letters of 20 would ask for 26 and get 24.
    const style = inlineStyle(fill.css(this), border.css(this), shadow.css(this), shape, {
      fontSize: `min(1.3em, ${Math.min(this.width, this.height)}px)`,
      boxSizing: 'border-box',
    });
    // An unticked one has an empty path but keeps its outline, so the label doesn't move. It reads
    // `isTicked`, not `selected`, so that a choice made while playing shows.
    const holder = html`<svg class="kind-glyph" viewBox="0 0 24 24" style=${style}>
      <path d=${this.isTicked ? marks[mark] : ''} fill=${mark === 'dot' ? 'currentColor' : 'none'} stroke-width="2.6" />
    </svg>`;
    return frame(this, [holder, label(this)], tickFrameStyle);
  }
}

export class QZ_RadioButtonSettings extends PropertiesPanel<QZ_RadioButton> {
  override controls() {
    return [checkBox('Checked', this.property('selected'), { width: 'wide' })];
  }
}
