/*
 * Describes a tablet by its measures and fittings, for the shared device base to draw.
 */
import { withProperties } from '../base/kind.ts';
import { circlePath, roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings } from './Device.ts';

/** A tablet with a home button below its screen of 768 by 1024. */
export class QZ_iPad4 extends withProperties(Device, sized(902, 1208)) {
  override readonly kindTitle: string = 'iPad 4';
  /**
   * 902 less twice 64 + 3 leaves a screen 768 wide, and 1208 less twice 92 leaves 1024.
   */
  protected override readonly build: Build = {
    radius: 52,
    screenRadius: 2,
    bezel: [64, 92, 92],
    keys: {
      left: [],
      right: [
        [110, 30],
        [170, 90],
      ],
    },
  };

  protected override details(middle: number, bottom: number) {
    // The rounded square is centred in the home button: 56 less half of 18 is 47.
    return {
      fittings: circlePath(middle, 47, 5) + circlePath(middle, bottom - 47, 26) + roundedRectPath(middle - 9, bottom - 56, 18, 18, 4),
    };
  }
}

export class QZ_iPad4Settings extends DeviceSettings {}
