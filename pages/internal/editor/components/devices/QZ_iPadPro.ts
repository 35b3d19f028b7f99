/*
 * Describes a tablet as measurements and path data, which `Device` takes through `build` and
 * `details`. The default height is the screen's 1194 plus a bezel of 32 above and below, 1258.
 */
import { withProperties } from '../base/kind.ts';
import { circlePath, roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings, outlineStyle } from './Device.ts';

/** A tablet with an even shell around its screen of 834 by 1194. */
export class QZ_iPadPro extends withProperties(Device, outlineStyle(), sized(904, 1258)) {
  override readonly kindTitle: string = 'iPad Pro';
  protected override readonly build: Build = {
    radius: 50,
    screenRadius: 19,
    bezel: [32, 32, 32],
    keys: {
      left: [],
      right: [
        [100, 50],
        [162, 50],
      ],
    },
  };

  protected override details(middle: number, bottom: number) {
    // Half of 272 is 136, so the handle is centred on `middle`.
    return { fittings: circlePath(middle, 17, 4), handle: roundedRectPath(middle - 136, bottom - 46, 272, 5, 2.5) };
  }
}

export class QZ_iPadProSettings extends DeviceSettings {}
