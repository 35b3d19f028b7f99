/*
 * Draws a bar as a frame with one filled part in it, and offers a panel for its value and fill.
 * The name "progress" links `namedFill`, `fillStyle` and `fillControls`, so it must be the same in
 * all three.
 */
import {
  fill,
  fillStyle,
  frame,
  html,
  inlineStyle,
  namedFill,
  PropertiesPanel,
  QZ_Component,
  slider,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { percent, sized, within } from '../field.ts';

/** A bar that is filled from the left. */
export abstract class Progress extends withProperties(
  QZ_Component,
  fill({ fillColors: [tones.track, tones.wash] }),
  { percentage: 60 },
  namedFill('progress', tones.ink, tones.faint),
  sized(240, 10),
) {
  override inkColor(): string | undefined {
    return this.progressColors[0];
  }

  override draw() {
    // A stored 250 is drawn as 100%; the stored number itself is not changed.
    const done = inlineStyle(fillStyle(this, 'progress'), {
      width: `${within(this.percentage, 0, 100)}%`,
      height: '100%',
      borderRadius: 'inherit',
    });
    return frame(this, html`<div data-progress style=${done}></div>`);
  }
}

export class ProgressSettings extends PropertiesPanel<Progress> {
  override sections() {
    return [
      this.section('Progress', [slider('Value', this.property('percentage'), percent), ...this.fillControls('Progress', 'progress')]),
    ];
  }
}
