/*
 * Describes a phone by its measures and paths, which the shared device base scales and draws.
 * Nothing is drawn here.
 */
import { hexToRGB2 } from '#common/utils/colours.ts';
import { withProperties } from '../base/kind.ts';
import { circlePath, roundedRectPath } from '../base/path-data.ts';
import { sized } from '../forms/field.ts';
import { type Build, Device, DeviceSettings, fadeByBrightness, outlineStyle } from './Device.ts';

/** A phone with a hole for the camera in its screen. */
export class QZ_Android14 extends withProperties(Device, outlineStyle(), sized(360, 800)) {
  override readonly kindTitle: string = 'Android 14';
  protected override readonly build: Build = {
    radius: 42,
    screenRadius: 33,
    bezel: [10, 10, 10],
    keys: {
      left: [],
      right: [
        [170, 52],
        [254, 100],
      ],
    },
  };

  protected override details(middle: number, bottom: number) {
    // The screen ends 10 above the bottom, so the handle at 23 lies within it.
    return { cutout: circlePath(middle, 31, 9), handle: roundedRectPath(middle - 50, bottom - 23, 100, 4, 2) };
  }

  protected override get keyColor() {
    // The keys take the outline's colour rather than the shell's, faded by brightness: black stays
    // at opacity 1, white goes down to 0.5.
    return this.adjustOpacity(hexToRGB2(this.borderColor), 1);
  }

  adjustOpacity(color: string, baseOpacity: number): string {
    return fadeByBrightness(color, baseOpacity, 0.5);
  }
}

export class QZ_Android14Settings extends DeviceSettings {}
