import { hexToRGB } from '#common/utils/colours.ts';
import { colorRow } from '../../base/kind.ts';
import { type Device, DeviceSettings } from '../../devices/Device.ts';
import { pathFigure, stretched, strokes, thicknessOf, using } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** The twin of a phone or a tablet, from the paths of that. With a `shellColor` the fill is that of the screen alone. */
export function deviceTwinOf<Base extends abstract new () => Device>(Clean: Base, own: { shellColor?: string } = {}): Base {
  abstract class SketchDevice extends twinOf(Clean as typeof Device, { ...sketchFill(), borderWidth: 2, ...own }, ['shellColor']) {
    override readonly hiddenControls = own.shellColor ? [] : ['shellColor'];

    override draw() {
      const { scale, width, height, keys, shell, screen, cutout = '', fittings = '', handle = '' } = this.paths;
      const body = own.shellColor ? { fill: hexToRGB(this.shellColor, 1) } : {};
      const screenFigure = own.shellColor ? pathFigure(screen) : strokes(screen);
      const figures = [
        strokes(keys),
        using(body, pathFigure(shell)),
        screenFigure,
        using(body, pathFigure(cutout)),
        strokes(fittings + handle),
      ];
      // The outline keeps its width, however large the device is.
      const pen = { strokeWidth: (thicknessOf(this) || 1) / (scale || 1) };
      return stretched(
        this,
        { width, height },
        figures.map((figure) => using(pen, figure)),
      );
    }
  }
  return SketchDevice as never;
}

export class SketchDeviceSettings extends DeviceSettings {
  override controls() {
    return [this.has('shellColor') && colorRow('Shell', this.property('shellColor')), ...this.resetButtons()];
  }
}
