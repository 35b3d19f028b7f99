/*
 * Turns the description of a picture into something lit can draw: the logo, the picture of an app,
 * the drawing of a content type or a plain icon. The type drawings are built once, when the module
 * loads, from small shape helpers on a field of 40 by 28 units. A type picks its drawing by `look`
 * and falls back to its icon when there is none. Shapes carry only class names for their colors,
 * so the actual paint comes from the styles.
 */
import { html, svg, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { logo } from '#common/logo.ts';
import type { ContentType } from '#contract/automations/catalogue.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';
import type { MenuPicture } from '../menu/MenuContent.ts';

/**
 * The string has to be ruled out first, because `in` throws on a string.
 */
export function menuPicture(picture: MenuPicture): unknown {
  if (picture === 'quazel') return logo;
  if ('app' in picture) return appPicture(picture.app);
  return 'type' in picture ? typePicture(picture.type) : icon(picture.icon);
}

/** The small drawing that stands for a type. */
export function typePicture({ look, icon: name }: ContentType): TemplateResult {
  // `hasOwn` ignores inherited names, so a look called "toString" gets the icon and not a
  // function.
  const drawing = Object.hasOwn(looks, look) ? looks[look as keyof typeof looks] : undefined;
  return drawing
    ? html`<svg class="builder-look" viewBox="0 0 40 28" aria-hidden="true">${drawing}</svg>`
    : html`<span class="builder-look">${icon(name as IconName)}</span>`;
}

type Note = 'yellow' | 'orange' | 'pink' | 'violet' | 'blue' | 'green' | 'grey';

/**
 * These helpers use `svg` and not `html`, since a fragment parsed as HTML would not become SVG
 * shapes inside the drawing.
 */
const box = (x: number, y: number, width: number, height: number, color: Note | 'line' = 'grey', radius = 1) =>
  svg`<rect x=${x} y=${y} width=${width} height=${height} rx=${radius} class="is-${color}" />`;
const line = (path: string) => svg`<path d=${path} />`;
const dot = (x: number, y: number, radius: number, color: Note = 'grey') => svg`<circle cx=${x} cy=${y} r=${radius} class="is-${color}" />`;
/**
 * Columns are 10 wide and start 12 apart, at 3, 15 and 27, so the third ends at 37 and leaves the
 * same margin of 3 on the right. The first two get a second note and the third has one.
 */
const columns = (...colors: readonly Note[]) =>
  colors.map((color, at) => [
    box(3 + at * 12, 3, 10, 2, 'line'),
    box(3 + at * 12, 8, 10, 6, color),
    ...(at < 2 ? [box(3 + at * 12, 16, 10, 6, color)] : []),
  ]);

/**
 * Later shapes are painted over earlier ones, so backgrounds and connecting lines come first: in
 * `mind` the dots cover the ends of the lines. In `timeline` the notes alternate, at y 5 above the
 * line and at y 18 below it.
 */
const looks = {
  empathy: [
    line('M20 2v24M2 14h36'),
    box(5, 4, 6, 5, 'yellow'),
    box(12, 6, 5, 5, 'yellow'),
    box(24, 4, 6, 5, 'blue'),
    box(5, 18, 6, 5, 'green'),
    box(24, 18, 6, 5, 'pink'),
    box(31, 17, 5, 5, 'pink'),
  ],
  decisions: columns('green', 'blue', 'yellow'),
  retro: columns('green', 'pink', 'yellow'),
  kanban: columns('grey', 'blue', 'green'),
  themes: [
    ...[8, 20].flatMap((x) => [dot(x, 9, 6), box(x - 3, 6, 3, 3, 'yellow'), box(x + 1, 9, 3, 3, 'yellow')]),
    dot(14, 20, 6),
    box(11, 18, 3, 3, 'blue'),
    box(29, 18, 2, 7, 'line'),
    box(32, 12, 2, 13, 'line'),
    box(35, 15, 2, 10, 'line'),
  ],
  mind: [
    line('M20 14 7 5M20 14 7 23M20 14 33 4M20 14 35 14M20 14 33 24'),
    dot(20, 14, 4, 'violet'),
    ...[
      [7, 5],
      [7, 23],
      [33, 4],
      [35, 14],
      [33, 24],
    ].map(([x = 0, y = 0]) => dot(x, y, 2.5, 'blue')),
  ],
  timeline: [
    line('M2 14h36'),
    ...[5, 12.5, 20, 27.5, 35].flatMap((x, at) => [dot(x, 14, 1.5, 'violet'), box(x - 3, at % 2 ? 18 : 5, 6, 5, 'yellow')]),
  ],
  gantt: [box(3, 4, 14, 4, 'blue'), box(10, 10, 16, 4, 'green'), box(18, 16, 12, 4, 'orange'), box(26, 22, 11, 4, 'violet')],
  design: [
    box(9, 2, 22, 24, 'grey'),
    box(9, 2, 22, 6, 'orange'),
    box(12, 11, 16, 1.5, 'line'),
    box(12, 14, 10, 1.5, 'line'),
    box(12, 18, 16, 6, 'blue'),
  ],
  wireframe: [
    box(4, 2, 32, 24, 'grey'),
    box(4, 2, 32, 3, 'line'),
    box(7, 7, 26, 8, 'blue'),
    box(7, 17, 8, 6, 'line'),
    box(16, 17, 8, 6, 'line'),
    box(25, 17, 8, 6, 'line'),
  ],
  flow: [
    line('M11 14h4M25 14h4M13 12l2 2-2 2M27 12l2 2-2 2'),
    box(2, 10, 9, 8, 'blue'),
    box(16, 10, 9, 8, 'yellow'),
    box(30, 10, 8, 8, 'green'),
  ],
  kit: [
    ...(['pink', 'orange', 'yellow', 'green', 'blue'] as const).map((color, at) => box(3 + at * 7, 4, 6, 8, color)),
    box(3, 15, 34, 3, 'line'),
    box(3, 20, 20, 3, 'violet'),
  ],
};
