/*
 * Describes a phone as measurements and path data for `Device`, and derives the colour of its keys
 * from that of its border. The default height is the screen's 844 plus 12 above and below, 868.
 */
import { hexToRGB2 } from '#common/utils/colours.ts';
import { withProperties } from '../base/kind.ts';
import { roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings, fadeByBrightness, outlineStyle } from './Device.ts';

/** A phone with an island in its screen of 390 by 844. */
export class QZ_iPhone14 extends withProperties(Device, outlineStyle(), sized(420, 868)) {
  override readonly kindTitle: string = 'iPhone 14';
  protected override readonly build: Build = {
    radius: 62,
    screenRadius: 51,
    bezel: [12, 12, 12],
    keys: {
      left: [
        [120, 32],
        [180, 62],
        [258, 62],
      ],
      right: [[204, 100]],
    },
  };

  protected override details(middle: number, bottom: number) {
    // A radius of 16 is half the cutout's height of 32, so its ends are full half circles.
    return { cutout: roundedRectPath(middle - 58, 24, 116, 32, 16), handle: roundedRectPath(middle - 67, bottom - 25, 134, 5, 2.5) };
  }

  /**
   * Worked out anew at each read, so the keys follow a changed `borderColor`.
   */
  protected override get keyColor() {
    return this.adjustOpacity(hexToRGB2(this.borderColor), 1);
  }

  adjustOpacity(color: string, baseOpacity: number): string {
    return fadeByBrightness(color, baseOpacity, 0.1);
  }
}

export class QZ_iPhone14Settings extends DeviceSettings {}
