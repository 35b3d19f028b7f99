import { getContrastColor, RGBToHex } from '../../common/utils/colours.ts';
import { tones } from '../../editor/components/base/control.ts';
import type { Fill } from '../../editor/components/base/properties.ts';
import type { QZ_Component } from '../../editor/model/QZ_Component.ts';

/** Of the properties that may hold a component's main colour, the first that it has. */
const inkNames = ['arrowColor', 'lineColor', 'fontColor', 'borderColor'];

/** The colour of a component that draws on what lies beneath it, as a text or a line does. None for one with a ground of its own. */
export function inkOf(component: QZ_Component): string | undefined {
  if (component.inkColor) return component.inkColor();
  if ('imgLoaded' in component || 'embedLoaded' in component || 'fillColor' in component) return undefined;
  const { fillType = 'none', fillAlpha = 1, fillColors } = component as Partial<Fill>;
  // Stars, switches and buttons start filled with ink.
  if (fillType !== 'none' && fillAlpha >= 0.5) return fillColors?.[0] === tones.ink ? tones.ink : undefined;
  return inkNames.map((name) => Reflect.get(component.e2xml.settings.properties, name)).find((value) => typeof value === 'string');
}

export const isDark = (color: string): boolean => getContrastColor(RGBToHex(color)) === 'white';
