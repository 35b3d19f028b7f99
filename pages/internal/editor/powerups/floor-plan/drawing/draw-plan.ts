import {
  type FloorPlan,
  isCentred,
  isHinged,
  isOpening,
  itemSize,
  type PlanItem,
  type PlanLabel,
  type PlanRect,
  type Room,
  roomType,
  stampOf,
  U,
} from '#contract/powerups/floor-plan.ts';
import { joinMarkup, type Markup, none, tag, wordsMarkup } from '../../design/drawing/markup.ts';
import type { Artwork } from '../stamp-library.ts';
import type { Plate } from './labels.ts';
import { type FloorPlanLook, type FloorPlanTheme, fontSizeOf, themeOf, wallWidth } from './look.ts';

/** What lies over one another in a plan, from the bottom. */
export const LAYERS = ['rooms', 'walls', 'gaps', 'openings', 'items', 'names', 'labels'] as const;
export type LayerName = (typeof LAYERS)[number];

/** Each thing of a layer by its id. */
export type PlanDrawing = Readonly<Record<LayerName, readonly (readonly [id: string, markup: Markup])[]>>;

export interface PlanDrawingOptions {
  readonly plates: readonly Plate[];
  /** The artwork of a stamp; "loading" while it is on its way. */
  readonly artwork: (key: string) => Artwork | 'loading' | 'missing';
  /** The room or label whose words are being written. */
  readonly written?: string | undefined;
  /** The drawing is for a file, in which nobody takes hold of things. */
  readonly isStill?: boolean;
}

/** All of a plan, thing by thing. What shows on the board and what leaves it are this. */
export function drawPlan(
  plan: FloorPlan,
  look: FloorPlanLook,
  { plates, artwork, written, isStill = false }: PlanDrawingOptions,
): PlanDrawing {
  const theme = themeOf(look.theme);
  const width = wallWidth(look);
  const drawItem = (item: PlanItem) => [item.id, stamp(plan, item, theme, width, { artwork, isStill })] as const;
  const openings = plan.items.filter(({ asset }) => isOpening(asset));
  return {
    rooms: plan.rooms.map((room) => [room.id, tag('rect', { ...rect(room), fill: roomFill(room, theme) })]),
    walls: plan.rooms.map((room) => [
      room.id,
      tag('rect', { ...rect(room), fill: 'none', stroke: theme.wall, 'stroke-width': width, 'pointer-events': 'none' }),
    ]),
    gaps: openings.map((item) => [item.id, wallGap(plan, item, theme, width)]),
    openings: openings.map(drawItem),
    items: plan.items.filter(({ asset }) => !isOpening(asset)).map(drawItem),
    names: plates.map((plate) => [plate.id, plate.id === written ? none : drawPlate(plate, look, theme)]),
    labels: plan.labels.map((label) => [label.id, label.id === written ? none : drawLabel(label, look, theme)]),
  };
}

/** The floor of a room; a theme may have none. */
export const roomFill = ({ fill, type }: Pick<Room, 'fill' | 'type'>, { floor }: FloorPlanTheme): string =>
  floor ? (fill ?? floor(roomType(type))) : 'transparent';

const rect = ({ x, y, w, h }: Readonly<PlanRect>) => ({ x: x * U, y: y * U, width: w * U, height: h * U });

/** The wall is open where a door or window stands. */
function wallGap(plan: FloorPlan, item: PlanItem, { bg }: FloorPlanTheme, width: number): Markup {
  const [x, y, length] = [item.x * U, item.y * U, itemSize(plan, item).w * U];
  const end = item.r === 90 ? { x2: x, y2: y + length } : { x2: x + length, y2: y };
  return tag('line', { x1: x, y1: y, ...end, stroke: bg, 'stroke-width': width + 2, 'pointer-events': 'none' });
}

function stamp(
  plan: FloorPlan,
  item: PlanItem,
  theme: FloorPlanTheme,
  wall: number,
  { artwork, isStill }: Pick<PlanDrawingOptions, 'artwork' | 'isStill'>,
): Markup {
  const { asset, x, y, r, flip, hinge } = item;
  const size = itemSize(plan, item);
  const [w, h] = [size.w * U, size.h * U];
  const isInWall = isOpening(asset);
  const transform = isInWall
    ? `translate(${x * U} ${y * U}) rotate(${r})${flip ? ' scale(1 -1)' : ''} translate(0 ${isCentred(asset) ? -h / 2 : 0})`
    : `translate(${x * U + w / 2} ${y * U + h / 2}) rotate(${r})${flip ? ' scale(-1 1)' : ''} translate(${-w / 2} ${-h / 2})`;
  const body = stampBody(asset, w, h, theme, artwork(asset));
  const isTurned = hinge && isHinged(asset);
  // The stamp can be taken where it draws nothing, and a door also by the wall that it stands in.
  const [top, bottom] = isInWall ? (isCentred(asset) ? [0, h + wall / 2] : [-wall / 2, h]) : [0, h];
  return tag(
    'g',
    { 'data-id': item.id, transform },
    tag('title', {}, wordsMarkup(stampOf(plan, asset)?.label ?? asset)),
    isTurned ? tag('g', { transform: `translate(${w} 0) scale(-1 1)` }, body) : body,
    isStill ? none : tag('rect', { y: top, width: w, height: bottom - top, fill: 'transparent' }),
  );
}

function stampBody(key: string, width: number, height: number, theme: FloorPlanTheme, artwork: Artwork | 'loading' | 'missing'): Markup {
  if (artwork === 'loading') return tag('rect', { width, height, rx: 3, fill: 'rgba(0,0,0,0.04)' });
  if (artwork === 'missing')
    return joinMarkup([
      tag('rect', { width, height, rx: 3, fill: 'none', stroke: theme.dim, 'stroke-width': 1.5, 'stroke-dasharray': '4 3' }),
      tag(
        'text',
        { x: width / 2, y: height / 2 + 9 * halfLetter, 'font-size': 9, fill: theme.dim, 'text-anchor': 'middle' },
        wordsMarkup(key),
      ),
    ]);
  const { viewBox, inner } = artwork;
  return tag(
    'svg',
    { width, height, viewBox: viewBox || `0 0 ${width} ${height}`, preserveAspectRatio: 'none', overflow: 'visible', color: theme.line },
    colored(inner, theme),
  );
}

const painted = new WeakMap<FloorPlanTheme, Map<string, Markup>>();

/** Artwork names its colours by what they are for. */
function colored(inner: string, theme: FloorPlanTheme): Markup {
  const known = painted.get(theme) ?? new Map<string, Markup>();
  painted.set(theme, known);
  const colors: Readonly<Record<string, string>> = {
    'item-body': theme.body,
    'item-detail': theme.detail,
    glass: theme.glass,
    plant: theme.plant,
    bg: theme.bg,
  };
  const markup =
    known.get(inner) ??
    (inner.replace(/var\(--fp-([a-z-]+)[^)]*\)/g, (all, name) => colors[name] ?? all).replaceAll('currentColor', theme.line) as Markup);
  known.set(inner, markup);
  return markup;
}

/**
 * The distance from the line on which letters stand up to their middle, in heights of the font. Not every program knows a middle of
 * letters.
 */
const halfLetter = 0.36;

function drawPlate({ id, x, y, w, h, text, dims, isOutside, leader }: Plate, look: FloorPlanLook, theme: FloorPlanTheme): Markup {
  const size = fontSizeOf(look);
  const { bg, dim, label, upper } = theme;
  const [from, to] = leader ?? [];
  const edge = isOutside ? { stroke: dim, 'stroke-width': 0.8 } : {};
  return tag(
    'g',
    { 'data-id': id, 'data-plate': '' },
    from && to ? tag('line', { x1: from.x * U, y1: from.y * U, x2: to.x * U, y2: to.y * U, stroke: dim }) : none,
    to ? tag('circle', { cx: to.x * U, cy: to.y * U, r: 2, fill: dim }) : none,
    tag('rect', {
      ...rect({ x: x - w / 2, y: y - h / 2, w, h }),
      rx: 4,
      fill: bg,
      'fill-opacity': isOutside ? 1 : upper ? 0.85 : 0.78,
      ...edge,
    }),
    tag(
      'text',
      {
        x: x * U,
        y: y * U + size * (halfLetter - (dims ? 0.45 : 0)),
        'text-anchor': 'middle',
        'font-size': size,
        'font-weight': 600,
        fill: label,
        ...(upper && { 'letter-spacing': 1 }),
      },
      wordsMarkup(text),
    ),
    dims
      ? tag(
          'text',
          { x: x * U, y: y * U + size * (0.75 + 0.8 * halfLetter), 'text-anchor': 'middle', 'font-size': 0.8 * size, fill: dim },
          wordsMarkup(dims),
        )
      : none,
  );
}

function drawLabel({ id, x, y, text }: PlanLabel, look: FloorPlanLook, { label }: FloorPlanTheme): Markup {
  const size = fontSizeOf(look);
  const place = { x: x * U, y: y * U + size * halfLetter, 'font-size': size, fill: label };
  return tag('text', { 'data-id': id, ...place }, wordsMarkup(text));
}
