import { clamp } from '#contract/clamp.ts';
import { type ElementOf, mixHex } from '#contract/powerups/design.ts';
import { type DrawingContext, idOf } from './drawing.ts';
import { joinMarkup, type Markup, path, tag } from './markup.ts';
import { countries, countryAt, loadWorld, type Ring, union, type WorldBounds, type WorldPoint, worldReady } from './world.ts';

type MapElement = ElementOf<'map'>;

export interface MapProjection {
  readonly bounds: WorldBounds;
  /** Page units for a degree. */
  readonly k: number;
  project(longitude: number, latitude: number): [x: number, y: number];
}

/** A full turn from the strait between America and Asia. */
const wholeWorld: WorldBounds = [-169, -56, 191, 84];

/** What of the world a map shows, and where. */
export function mapView({ x, y, w, h, focus }: Pick<MapElement, 'x' | 'y' | 'w' | 'h' | 'focus'>): MapProjection {
  const bounds = focus ? around(focus) : wholeWorld;
  const [west, south, east, north] = bounds;
  const k = Math.min(w / (east - west), h / (north - south));
  const [left, top] = [x + (w - (east - west) * k) / 2, y + (h - (north - south) * k) / 2];
  return { bounds, k, project: (longitude, latitude) => [left + (longitude - west) * k, top + (north - latitude) * k] };
}

function around(focus: readonly string[]): WorldBounds {
  const found = countries().filter(({ id }) => focus.includes(id));
  if (found.length === 0) return wholeWorld;
  const [west, south, east, north] = union(found.map(({ mainland }) => mainland));
  const [dx, dy] = [(east - west) * 0.08 + 1, (north - south) * 0.08 + 1];
  const [bottom, top] = [Math.max(-60, south - dy), Math.min(85, north + dy)];
  // The map ends at 60° south, so nothing is left of Antarctica.
  return bottom < north ? [west - dx, bottom, east + dx, top] : wholeWorld;
}

/** The colours of the countries that have one of their own. */
export function mapFills({ regions = [], land, color, low = mixHex(land, color, 0.25) }: MapElement): Map<string, string> {
  const values = regions.flatMap(({ value }) => value ?? []);
  const [least, most] = [Math.min(...values), Math.max(...values)];
  const shade = (value: number) => mixHex(low, color, most > least ? (value - least) / (most - least) : 1);
  return new Map(regions.map(({ id, value, color: own }) => [id, own ?? (value === undefined ? color : shade(value))]));
}

const grids = new Map<string, [...WorldPoint, id: string][]>();

/** The points of a regular grid that lie on land, each with its country. */
export function mapGrid(bounds: WorldBounds, cols: number): [longitude: number, latitude: number, id: string][] {
  const key = [...bounds, cols].join();
  const known = grids.get(key);
  if (known) return known;
  const [west, south, east, north] = bounds;
  const [step, points]: [number, [...WorldPoint, string][]] = [(east - west) / cols, []];
  for (let latitude = north - step / 2; latitude > south; latitude -= step) {
    for (let longitude = west + step / 2; longitude < east; longitude += step) {
      const country = countryAt(longitude > 180 ? longitude - 360 : longitude, latitude);
      if (country) points.push([longitude, latitude, country.id]);
    }
  }
  if (!worldReady()) return points;
  for (const oldest of [...grids.keys()].slice(0, Math.max(0, grids.size - 7))) grids.delete(oldest);
  grids.set(key, points);
  return points;
}

/** What a map shows, drawn at the corner of the page: one that only moves is not drawn again. */
const bodies = new Map<string, { key: string; body: Markup }>();

export function mapSvg(element: MapElement, drawing: DrawingContext): Markup {
  const { id, x, y, w, h, land } = element;
  if (!worldReady()) {
    loadWorld(() => {});
    return tag('rect', { x, y, width: w, height: h, rx: Math.min(w, h) * 0.03, fill: land, opacity: 0.35 });
  }
  const clip = idOf(drawing, element, 'mc');
  drawing.defs.push(tag('clipPath', { id: clip }, tag('rect', { x, y, width: w, height: h })));
  const key = JSON.stringify([drawing.tileScale, w, h, element.focus, element.regions, land, element.color, element.low, element.style]);
  const known = bodies.get(id);
  const body = known?.key === key ? known.body : bodyOf({ ...element, x: 0, y: 0 }, drawing);
  if (bodies.size > 200) bodies.clear();
  bodies.set(id, { key, body });
  return tag('g', { 'clip-path': `url(#${clip})` }, tag('g', { transform: `translate(${x} ${y})` }, body));
}

function bodyOf(element: MapElement, drawing: DrawingContext): Markup {
  const [view, fills] = [mapView(element), mapFills(element)];
  return element.style === 'dots' ? dotted(element, view, fills) : outlined(element, view, fills, gridOf(view, drawing));
}

/** A map of dots: so many from side to side that countries can be told apart. */
function dotted({ w, land }: MapElement, { bounds, k, project }: MapProjection, fills: ReadonlyMap<string, string>): Markup {
  const [west, , east] = bounds;
  const cols = Math.round(clamp(w / 8, 40, 120));
  const radius = ((east - west) / cols) * k * 0.36;
  const byColor = new Map<string, string[]>();
  for (const [longitude, latitude, id] of mapGrid(bounds, cols)) {
    const color = fills.get(id) ?? land;
    const [x, y] = project(longitude, latitude);
    const dot = path('M', x - radius, y, 'a', radius, radius, 0, 1, 0, radius * 2, 0, 'a', radius, radius, 0, 1, 0, -radius * 2, 0);
    const others = byColor.get(color);
    if (others) others.push(dot);
    else byColor.set(color, [dot]);
  }
  return joinMarkup(Array.from(byColor, ([fill, dots]) => tag('path', { d: dots.join(''), fill })));
}

/** Points lie on a grid, where neighbours keep their common border: so many steps are a degree. */
const finest = 1000;
const coarser = [1, 2, 5, 10, 20];

/** How coarse the outlines are: on a tile as fine as can be seen there. */
const gridOf = ({ k }: MapProjection, { tileScale }: DrawingContext): number =>
  (tileScale && coarser.find((grid) => (k * tileScale) / grid <= 0.5)) || finest;

function outlined({ w, h, land }: MapElement, view: MapProjection, fills: ReadonlyMap<string, string>, grid: number): Markup {
  const [west, south, east, north] = view.bounds;
  const [unit, [x, y]] = [view.k / grid, view.project(0, 0)];
  const paths = countries().flatMap(({ id, rings }) => {
    const outlines = rings.flatMap((ring) => {
      const [left, bottom, right, top] = ring.bounds;
      // A map that goes on beyond the date line shows there what else lies at the other end of the world.
      return [-360, 0, 360]
        .filter((turn) => left + turn < east && right + turn > west && bottom < north && top > south)
        .map((turn) => outlineOf(ring, grid, turn));
    });
    const d = outlines.join('');
    return d ? tag('path', { d, fill: fills.get(id) ?? land }) : [];
  });
  const borders = { stroke: '#ffffff', 'stroke-width': Math.max(0.4, Math.min(w, h) * 0.0015) / unit, 'stroke-linejoin': 'round' };
  return tag('g', { transform: `translate(${x} ${y}) scale(${unit} ${-unit})`, 'fill-rule': 'evenodd', ...borders }, ...paths);
}

interface Outline {
  readonly grid: number;
  readonly start: WorldPoint;
  readonly steps: string;
}

/** Each in the grid that was asked for last: maps of all places and sizes are drawn of the same. */
const outlines = new WeakMap<Ring, Outline>();

/** Path data in steps of the grid; empty for what is smaller than one. */
function outlineOf(ring: Ring, grid: number, turn: number): string {
  const known = outlines.get(ring);
  const { start, steps } = known?.grid === grid ? known : stepsOf(ring, grid);
  return steps && `M${start[0] + turn * grid} ${start[1]}l${steps}Z`;
}

function stepsOf(ring: Ring, grid: number): Outline {
  const [[west, north] = [0, 0]] = ring.points;
  const start: WorldPoint = [Math.round(west * grid), Math.round(north * grid)];
  const steps: number[] = [];
  let [x, y] = start;
  for (const [longitude, latitude] of ring.points) {
    const [toX, toY] = [Math.round(longitude * grid), Math.round(latitude * grid)];
    if (toX === x && toY === y) continue;
    steps.push(toX - x, toY - y);
    [x, y] = [toX, toY];
  }
  const outline = { grid, start, steps: steps.join(' ') };
  outlines.set(ring, outline);
  return outline;
}
