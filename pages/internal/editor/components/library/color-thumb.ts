/*
 * Sets six colours side by side as stripes of an SVG and returns it as a data address.
 */
import type { ColorRoles } from '#contract/brand-kits.ts';

/** The picture of a colour card, in 110 by 40: the ground has most of it. */
export function colorThumb({ bg, surface, ink, muted, accent, accent2 }: ColorRoles): string {
  // The widths must add up to the picture's: 26 + 3 * 14 + 2 * 21 = 110.
  const stripes = [
    [bg, 26] as const,
    ...[surface, ink, muted].map((color) => [color, 14] as const),
    ...[accent, accent2].map((color) => [color, 21] as const),
  ];
  let x = 0;
  const drawn = stripes.map(([color, width]) => {
    x += width;
    return `<rect x="${x - width}" width="${width}" height="40" fill="${color}"/>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="110" height="40" viewBox="0 0 110 40">${drawn.join('')}</svg>`;
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}
