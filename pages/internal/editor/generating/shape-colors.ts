import { readColorMap } from '../components/base/recolouring.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';

/** The colours in which the general shapes of the library are drawn: the one that fills them, and that of their lines. */
const [fill, line] = ['#ffffff', '#1f2925'];

const isShape = (component: QZ_Component): boolean => String(Reflect.get(component, 'imageID') ?? '').startsWith('/shapes/general/');
const colorsOf = (component: QZ_Component) => readColorMap(String(Reflect.get(component, 'currentColorsData') ?? ''));

export const fillOfShape = (component: QZ_Component): string | undefined => (isShape(component) ? colorsOf(component)[fill] : undefined);

/** Other colours for a shape of the library are those of its picture. */
export function withShapeColors(record: CompactComponent, component: QZ_Component | null): CompactComponent {
  const { fc, ft: _, borderColor, bc: __, ...others } = record;
  if (!component || !isShape(component) || !(fc || borderColor)) return record;
  const colors = { ...colorsOf(component), ...(fc ? { [fill]: [fc].flat()[0] } : {}), ...(borderColor ? { [line]: borderColor } : {}) };
  return { ...others, ccd: JSON.stringify(colors) };
}
