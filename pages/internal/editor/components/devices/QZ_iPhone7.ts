/*
 * Describes a phone with wide bands above and below its screen, as measurements and path data for
 * `Device`. The default height is 667 plus twice 96, 859.
 */
import { withProperties } from '../base/kind.ts';
import { circlePath, roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings } from './Device.ts';

/** A phone with a home button below its screen of 375 by 667. */
export class QZ_iPhone7 extends withProperties(Device, sized(421, 859)) {
  override readonly kindTitle: string = 'iPhone 7';
  protected override readonly build: Build = {
    radius: 58,
    screenRadius: 2,
    bezel: [20, 96, 96],
    keys: {
      left: [
        [110, 32],
        [178, 58],
        [252, 58],
      ],
      right: [[178, 62]],
    },
  };

  protected override details(middle: number, bottom: number) {
    // The three shapes form one path. The bar spans 47 to 53, so the small circle at 50 is level
    // with its middle.
    return { fittings: roundedRectPath(middle - 34, 47, 68, 6) + circlePath(middle - 62, 50, 5) + circlePath(middle, bottom - 49, 30) };
  }
}

export class QZ_iPhone7Settings extends DeviceSettings {}
