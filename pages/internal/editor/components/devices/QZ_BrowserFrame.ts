/*
 * Draws a browser window as a header band holding, from left to right, coloured dots, navigation
 * buttons, the address and a menu button. The address is the inherited heading, restyled as a
 * field.
 */
import { fill, font, tones, withProperties } from '../base/kind.ts';
import { Headed, HeadedSettings } from '../containers/Titled.ts';
import { sized } from '../forms/field.ts';
import { buttons, dots } from './window-buttons.ts';

/** The window of a web browser; its text is the address. */
export class QZ_BrowserFrame extends withProperties(
  Headed,
  font({ fontSize: 13, fontColor: tones.faint }),
  { text: 'www.example.com', icon: 'ti ti-lock', buttonColor: tones.line, textPadding: 12, borderRadius: 10 },
  sized(1024, 680),
) {
  override readonly kindTitle = 'Browser';

  override readonly hiddenControls = ['textAlign', 'textPadding'];

  override draw() {
    // The radius is half the height, which rounds the ends fully, whatever the font size.
    const address = this.heading({ ...fill.css(this), height: '2.2em', borderRadius: '1.1em' });
    const bar = [dots(this.buttonColor), buttons(['chevron-left', 'chevron-right', 'refresh']), address, buttons(['dots'])];
    return this.headed(bar, { height: '3.5em' });
  }
}

export class QZ_BrowserFrameSettings extends HeadedSettings {}
