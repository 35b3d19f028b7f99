/*
 * Draws a desktop window whose header band holds the title first and the three window buttons
 * after it.
 */
import { font, tones, withProperties } from '../base/kind.ts';
import { Headed, HeadedSettings } from '../containers/Titled.ts';
import { sized } from '../forms/field.ts';
import { buttons } from './window-buttons.ts';

/** A square desktop window with its buttons on the right. */
export class QZ_Windows10 extends withProperties(
  Headed,
  font({ fontSize: 13, fontColor: tones.ink }),
  { text: 'Window', icon: 'ti ti-app-window', textPadding: 10, borderRadius: 0 },
  sized(640, 420),
) {
  override readonly kindTitle: string = 'Windows 10';

  override draw() {
    // The order in the list is the order on screen, so the buttons must follow the heading to end
    // up on the right.
    return this.headed([this.heading(), buttons(['minus', 'square', 'x'], 'is-spread')], { height: '2.5em' });
  }
}

export class QZ_Windows10Settings extends HeadedSettings {}
