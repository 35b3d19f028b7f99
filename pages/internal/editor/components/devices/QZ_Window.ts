import { tones, withProperties } from '../base/kind.ts';
import type { Text } from '../base/properties.ts';
import { Headed, HeadedSettings } from '../containers/Titled.ts';
import { sized } from '../forms/field.ts';
import { dots } from './window-buttons.ts';

/** A desktop window with round buttons on the left. */
export class QZ_Window extends withProperties(
  Headed,
  { text: 'Window', textAlign: 'center' as Text['textAlign'], fontSize: 13, borderRadius: 10 },
  sized(640, 420),
) {
  override draw() {
    // As much room on the right as the buttons take keeps a title in the middle.
    return this.headed([dots(tones.line), this.heading({ marginRight: this.textAlign === 'center' ? 'min(76px, 15%)' : 0 })]);
  }
}

export class QZ_WindowSettings extends HeadedSettings {}
