/*
 * Describes a phone whose notch is a hand-written path, as measurements and path data for
 * `Device`.
 */
import { withProperties } from '../base/kind.ts';
import { circlePath, roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings } from './Device.ts';

/** A phone with a notch in its screen of 375 by 812. */
export class QZ_iPhoneX extends withProperties(Device, sized(413, 844)) {
  override readonly kindTitle: string = 'iPhone X';
  protected override readonly build: Build = {
    radius: 56,
    screenRadius: 41,
    bezel: [16, 16, 16],
    keys: {
      left: [
        [110, 30],
        [168, 58],
        [242, 58],
      ],
      right: [[186, 96]],
    },
  };

  protected override details(middle: number, bottom: number) {
    // The notch starts at 14, two pixels above the screen's edge at 16, so no gap shows between it
    // and the bezel. Its relative steps must add up to 216, twice 108, to stay centred: 6 + 23 +
    // 158 + 23 + 6.
    return {
      cutout: `M${middle - 108} 14v2q6 0 6 7q0 23 23 23h158q23 0 23-23q0-7 6-7v-2z`,
      fittings: roundedRectPath(middle - 26, 23, 52, 5, 2.5) + circlePath(middle + 44, 25.5, 4),
      handle: roundedRectPath(middle - 67, bottom - 29, 134, 5, 2.5),
    };
  }
}

export class QZ_iPhoneXSettings extends DeviceSettings {}
