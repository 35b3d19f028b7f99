import { type FloorPlan, U } from '#contract/powerups/floor-plan.ts';
import { none, tag, wordsMarkup } from '../../design/drawing/markup.ts';
import { planExtent } from '../extent.ts';
import type { Artwork } from '../stamp-library.ts';
import { drawPlan, LAYERS } from './draw-plan.ts';
import { type FloorPlanLook, themeOf } from './look.ts';

interface Options extends FloorPlanLook {
  readonly artwork: (key: string) => Artwork | 'missing';
  readonly title?: string;
  readonly font?: string;
  /** Leaves out the names of the rooms. */
  readonly noLabels?: boolean;
}

export interface PlanPicture {
  readonly svg: string;
  readonly width: number;
  readonly height: number;
}

/** A plan as a file of its own, as the board shows it. */
export function planPicture(plan: FloorPlan, { artwork, title = '', font = 'sans-serif', noLabels, ...look }: Options): PlanPicture {
  const { frame, plates } = planExtent(plan, look);
  const drawing = drawPlan(plan, look, { plates: noLabels ? [] : plates, artwork, isStill: true });
  const [x, y, width, height] = [frame.x * U, frame.y * U, Math.round(frame.w * U), Math.round(frame.h * U)];
  const svg = tag(
    'svg',
    { width, height, viewBox: `${x} ${y} ${width} ${height}`, xmlns: 'http://www.w3.org/2000/svg', 'font-family': font },
    title ? tag('title', {}, wordsMarkup(title)) : none,
    tag('rect', { x, y, width, height, fill: themeOf(look.theme).bg }),
    ...LAYERS.map((name) => tag('g', { id: name }, ...drawing[name].map(([, markup]) => markup))),
  );
  return { svg, width, height };
}
