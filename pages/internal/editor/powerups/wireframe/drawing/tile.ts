/*
 * Draws one widget at a workable size and shrinks the result into a small SVG of its own, centred
 * on the theme's paper. An unknown key gives an empty text.
 */
import { themeFor, type WireframeLook } from './looks/themes.ts';
import { Definitions, escaped, r1 } from './pen/definitions.ts';
import { svgTag } from './pen/svg.ts';
import { WIDGETS } from './registry.ts';
import { nodeSvg } from './screen.ts';
import type { WidgetKind } from './widget.ts';

const padding = 6;
const smallest = 0.36;

/** How a palette shows a widget, or one of its presets. */
export function tile(key: string, spec: WireframeLook | undefined, tw = 120, th = 84, preset?: WidgetKind['thumb']): string {
  const widget = WIDGETS.get(key);
  if (!widget) return '';
  const theme = themeFor(spec, { edit: true });
  const { w, h, props } = preset ?? widget.thumb ?? {};
  const [roomW, roomH] = [tw - 2 * padding, th - 2 * padding];
  // A default tile has 108 by 72 inside its padding, so without a given size a widget is drawn at
  // 300 by 200 at most, which is then scaled by 0.36. Smaller widgets are never enlarged.
  const size = { w: Math.round(w ?? Math.min(widget.w, roomW / smallest)), h: Math.round(h ?? Math.min(widget.h, roomH / smallest)) };
  const scale = Math.min(roomW / size.w, roomH / size.h, 1);
  const defs = new Definitions();
  const node = nodeSvg({ id: `tile-${key}`, type: key, x: 0, y: 0, ...size, props: { ...props } }, theme, defs);
  const place = `translate(${r1((tw - size.w * scale) / 2)} ${r1((th - size.h * scale) / 2)})scale(${scale.toFixed(4)})`;
  return `${svgTag(tw, th, theme)}${defs}<rect width="${tw}" height="${th}" fill="${escaped(theme.paper)}"/><g transform="${place}">${node}</g></svg>`;
}
