/*
 * Describes shadows as layers and writes them as SVG filter steps. shadowSpec picks the layers
 * from the theme and the level, and shadowPrimitives turns such a list into markup in which each
 * layer starts from the same mask of the widget.
 */
import type { WireframeTheme } from './themes.ts';

/** One layer of a shadow. */
export interface ShadowLayer {
  readonly dx: number;
  readonly dy: number;
  readonly blur: number;
  readonly color: string;
  readonly opacity: number;
}

/** The shadow of a glass panel. */
export const glassShadow: readonly ShadowLayer[] = [{ dx: 0, dy: 8, blur: 24, color: '#000000', opacity: 0.1 }];

/** How a widget that is lifted off the page throws its shadow. */
export function shadowSpec({ shadow, shadowInk: color, dark }: WireframeTheme, level: unknown): readonly ShadowLayer[] | undefined {
  const isRaised = level === 'raised';
  // Any other level, also a missing one, means no shadow.
  if (!isRaised && level !== 'soft') return undefined;
  if (shadow === 'hard') {
    const away = isRaised ? 6 : 3;
    return [{ dx: away, dy: away, blur: 0, color, opacity: 1 }];
  }
  const k = dark ? 2.2 : 1;
  return isRaised
    ? [
        { dx: 0, dy: 2, blur: 4, color, opacity: 0.08 * k },
        { dx: 0, dy: 12, blur: 16, color, opacity: 0.16 * k },
      ]
    : [
        { dx: 0, dy: 1, blur: 2, color, opacity: 0.08 * k },
        { dx: 0, dy: 3, blur: 6, color, opacity: 0.1 * k },
      ];
}

/** The steps of the filter: the shadow shows only around the widget, also where that is translucent. */
export function shadowPrimitives(spec: readonly ShadowLayer[]): string {
  // With 25 discrete steps, an alpha below 0.04 becomes 0 and the rest 1, so a translucent widget
  // throws a full shadow.
  const solid = `0${' 1'.repeat(24)}`;
  const layers = spec.map(({ dx, dy, blur, color, opacity }, index) => {
    // The deviation is half the blur, so 24 gives 12; without blur the offset reads the mask
    // directly.
    const blurred = blur ? `<feGaussianBlur in="mask" stdDeviation="${blur / 2}" result="b${index}"/>` : '';
    const share = Math.round(Math.min(1, opacity) * 1000) / 1000;
    return `${blurred}<feOffset in="${blur ? `b${index}` : 'mask'}" dx="${dx}" dy="${dy}"/><feComponentTransfer result="a${index}"><feFuncA type="linear" slope="${share}"/></feComponentTransfer><feFlood flood-color="${color}"/><feComposite in2="a${index}" operator="in" result="s${index}"/>`;
  });
  // The layers are merged before the mask is cut out, and the widget is painted last.
  return `<feComponentTransfer in="SourceAlpha" result="mask"><feFuncA type="discrete" tableValues="${solid}"/></feComponentTransfer>${layers.join('')}<feMerge result="all">${spec.map((_, index) => `<feMergeNode in="s${index}"/>`).join('')}</feMerge><feComposite in="all" in2="mask" operator="out" result="around"/><feMerge><feMergeNode in="around"/><feMergeNode in="SourceGraphic"/></feMerge>`;
}
