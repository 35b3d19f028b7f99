import { QZ_BorderSettings } from './QZ_BorderSettings.ts';
import { QZ_FontSettings2 } from './QZ_FontSettings2.ts';

// What the panels and toolbars of kinds are put together from: `part.fill`.
export { QZ_BackgroundSettings as fill } from './QZ_BackgroundSettings.ts';
export { QZ_CSSSettings as css } from './QZ_CSSSettings.ts';
export { QZ_ShadowSettings as shadow } from './QZ_ShadowSettings.ts';
export { QZ_BorderSettings as border, QZ_FontSettings2 as font };

/** Without "none". */
export class line extends QZ_BorderSettings {
  override readonly NAME = 'BorderSettings';
  override alwaysHasBorder = true;
}

export class fontWithoutAlign extends QZ_FontSettings2 {
  override readonly NAME = 'FontSettings2';
  override showAlign = false;
}
