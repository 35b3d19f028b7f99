/*
 * Describes a phone whose speaker, camera and three keys all lie in the shell above and below the
 * screen.
 */
import { withProperties } from '../base/kind.ts';
import { circlePath, roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings } from './Device.ts';

/** A phone with three keys below its screen of 360 by 640. */
export class QZ_Android7 extends withProperties(Device, sized(394, 780)) {
  override readonly kindTitle: string = 'Android 7';
  /**
   * The screen's size follows from these numbers: 394 less twice 14 + 3 (bezel and key depth) is
   * 360, and 780 less twice 70 is 640. Change them together with the default size.
   */
  protected override readonly build: Build = {
    radius: 44,
    screenRadius: 2,
    bezel: [14, 70, 70],
    keys: {
      left: [],
      right: [
        [170, 48],
        [250, 96],
      ],
    },
  };

  protected override details(middle: number, bottom: number) {
    return {
      fittings: [
        roundedRectPath(middle - 38, 33, 76, 6),
        circlePath(middle - 110, 36, 6),
        `M${middle - 84} ${bottom - 44}v16l-14-8z`,
        circlePath(middle, bottom - 36, 8),
        roundedRectPath(middle + 84, bottom - 43, 14, 14, 2),
      ].join(''),
    };
  }
}

export class QZ_Android7Settings extends DeviceSettings {}
