import { type ElementOf, encodeQr } from '#contract/powerups/design.ts';
import { joinMarkup, type Markup, path, tag } from './markup.ts';

type Code = ElementOf<'qr'>;

/** Draws a QR code in the middle of its box. A dashed frame stands in for one that lacks its modules. */
export function qrSvg({ x, y, w, h, color, bg, m, n = 0 }: Code): Markup {
  const ground = tag('rect', { x, y, width: w, height: h, fill: bg });
  const size = Math.min(w, h);
  if (!m) {
    const dashes = { 'stroke-width': size * 0.02, 'stroke-dasharray': path(size * 0.04) };
    return joinMarkup([
      ground,
      tag('rect', { x: x + w * 0.1, y: y + h * 0.1, width: w * 0.8, height: h * 0.8, fill: 'none', stroke: color, ...dashes }),
    ]);
  }
  // Neighbours overlap a little, or hairlines would show between them.
  const module = size / (n + 4);
  const [left, top, side] = [x + (w - size) / 2, y + (h - size) / 2, module + 0.05];
  const squares = Array.from(m.matchAll(/1/g), ({ index }) =>
    path('M', left + ((index % n) + 2) * module, top + (Math.floor(index / n) + 2) * module, 'h', side, 'v', side, 'h', -side, 'Z'),
  );
  return joinMarkup([ground, tag('path', { d: squares.join(''), fill: color })]);
}

const encoded = new Map<string, ReturnType<typeof encodeQr>>();

/** A code that was stored without its modules gets them here. */
export function withModules(element: Code): Code {
  if (element.m) return element;
  if (encoded.size > 200) encoded.clear();
  if (!encoded.has(element.data)) encoded.set(element.data, encodeQr(element.data));
  return { ...element, ...encoded.get(element.data) };
}
