import { builtInFontId, isKnownFont } from '#common/fonts/local-fonts.ts';
import type { Point } from '#common/utils/geometry.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { EndPoints, QZ_Component } from './QZ_Component.ts';
import { isSame, toFormOf } from './values.ts';

/** A component in the short form in which boards travel to and from language models. What it lacks has the first value of its kind. */
export interface CompactComponent {
  /** The `cid`, or a short id while a model holds the component. */
  id?: string;
  /** The kind. */
  t: string;
  x: number;
  y: number;
  w: number;
  h: number;
  /** The groups that it lies in, numbered, from the outermost: "1/2". */
  g?: string;
  /** The points of a line, from its corner. */
  pts?: [number, number][];
  /** What the ends of a connector are joined to; without an end it is found by `getConnectorSides`. */
  from?: Joint;
  to?: Joint;
  /** Stored properties, by their short keys or their names. */
  [key: string]: unknown;
}

interface Joint {
  id: string;
  side?: string;
  isGroup?: boolean;
}

export interface CompactLayout {
  /** The title of the frame that the layout fills. */
  title?: string;
  /** Bottom first. */
  c?: CompactComponent[];
  /** The long name of `c`. */
  components?: CompactComponent[];
}

/** The short names of properties in the compact form. All others keep their names. */
export const shortKeys = {
  eangle: 'a',
  ANNOTATION: 'an',
  HIDE: 'hd',
  interactJson: 'ij',
  cssJson: 'cj',
  currentColorsData: 'ccd',
  isGoogleFontUsed: 'gf',
  fillColors: 'fc',
  fillType: 'ft',
  fillAlpha: 'fa',
  borderColors: 'bc',
  borderWidth: 'bw',
  borderType: 'bt',
  borderRadius: 'br',
  borderShow: 'bs',
  shadowType: 'st',
  fontWeight: 'fw',
  fontStyle: 'fy',
  textDecoration: 'td',
  charSpace: 'cs',
  lineHeight: 'lh',
  padding: 'pd',
  textPadding: 'tp',
  imageID: 'iid',
  originalEsize: 'oes',
  crop: 'cr',
  icon: 'ic',
  iconPlace: 'ip',
} as const;

const longNames: ReadonlyMap<string, string> = new Map(Object.entries(shortKeys).map(([name, key]) => [key, name]));
/** Said otherwise, or of no use in another place. */
const untold = new Set(['ecoordinates', 'esize', 'GROUPID', 'symbol', 'symbolcid', 'wayPoints', 'startComp', 'endComp']);
const alikeOnAllSides = ['bc', 'bw', 'bt', 'br', 'fc'];

export const compactOf = (layout: CompactLayout): readonly CompactComponent[] => layout.components ?? layout.c ?? [];

/** Describes components of one page, with their places as seen from `origin`. */
export function compressForAI(components: readonly QZ_Component[], origin: Readonly<Point> = { x: 0, y: 0 }): { c: CompactComponent[] } {
  const numbers = new Map<string, number>();
  const numberOf = (gid: string) => numbers.get(gid) ?? numbers.set(gid, numbers.size + 1).size;
  return {
    c: components.map((component) => {
      const around = component.onPage?.groupManager.withParents(component.GROUPID) ?? [];
      const groups = around.toReversed().map(({ GROUPID }) => numberOf(GROUPID));
      return trimForAI({ ...compress(component, origin), ...(groups.length > 0 && { g: groups.join('/') }) });
    }),
  };
}

function compress(component: QZ_Component, origin: Readonly<Point>): CompactComponent {
  const { cid, NAME, x, y, width, height, defaults, e2xml } = component;
  const { properties } = e2xml.settings;
  const derived = component.derived?.() ?? {};
  const told = Object.entries(properties).filter(
    ([name, value]) => name === 'text' || !(untold.has(name) || name in derived || isSame(value, Reflect.get(defaults, name))),
  );
  return {
    id: cid,
    t: NAME,
    x: round(x - origin.x),
    y: round(y - origin.y),
    w: round(width),
    h: round(height),
    ...(component.TRANSFORM && lineOf(component)),
    ...Object.fromEntries(told.map(([name, value]) => [shortKeys[name as keyof typeof shortKeys] ?? name, value])),
  };
}

function lineOf(line: QZ_Component): Pick<CompactComponent, 'pts' | 'from' | 'to'> {
  const { startX, startY, endX, endY } = line.ecoordinates as EndPoints;
  const { wayPoints, startComp, endComp, checkIsArrowDirectionProper: isRouted } = line.e2xml.settings.properties;
  const joints = { ...jointOf('from', startComp), ...jointOf('to', endComp) };
  // A routed connector finds its way between its shapes.
  if (isRouted && joints.from && joints.to) return joints;
  const stored = typeof wayPoints === 'string' ? (JSON.parse(wayPoints) as Point[]) : [];
  const ends = [
    { x: startX, y: startY },
    { x: endX, y: endY },
  ];
  const points = stored.length > 1 ? stored : ends;
  return { ...joints, pts: points.map(({ x, y }) => [round(x - line.x), round(y - line.y)]) };
}

function jointOf(end: 'from' | 'to', attachment: unknown): { from?: Joint; to?: Joint } {
  const { compid: id, side, GROUP } = Object(attachment);
  return id ? { [end]: { id, side, ...(GROUP && { isGroup: true }) } } : {};
}

/** Leaves out, in place, what a model does not need. */
export function trimForAI(component: CompactComponent): CompactComponent {
  const isNeedless: Record<string, (value: unknown) => boolean> = {
    e: () => true,
    gf: () => true,
    a: (value) => value === 0,
    ...Object.fromEntries(['ij', 'cj', 'ccd'].map((key) => [key, (value: unknown) => value === '{}'])),
    ...Object.fromEntries(['an', 'hd'].map((key) => [key, (value: unknown) => value === false])),
  };
  for (const [key, isSo] of Object.entries(isNeedless)) if (isSo(component[key])) delete component[key];
  for (const key of alikeOnAllSides) {
    const value = component[key];
    if (Array.isArray(value) && value.length > 1 && value.every((each) => each === value[0])) component[key] = [value[0]];
  }
  return component;
}

/**
 * Gives a component what a record says, which may come from a model: what its kind does not know or cannot hold is passed over. Its place
 * is seen from `origin`. Groups and joints are left to whoever knows the other components.
 */
export function decompressFromAI(
  record: Partial<CompactComponent>,
  component: QZ_Component,
  origin: Readonly<Point> = { x: 0, y: 0 },
): void {
  const { defaults } = component;
  const values: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(record)) {
    const name = longNames.get(key) ?? key;
    const first = Object.hasOwn(defaults, name) && !untold.has(name) ? Reflect.get(defaults, name) : undefined;
    if (first === undefined) continue;
    const items = Array.isArray(value) ? value : [value];
    const isForAll = Array.isArray(first) && alikeOnAllSides.includes(shortKeys[name as keyof typeof shortKeys]) && items.length === 1;
    const read = toFormOf(first, isForAll ? first.map(() => items[0]) : value);
    if (read !== undefined) values[name] = read;
  }
  if (typeof values.fontType === 'string' && 'isGoogleFontUsed' in defaults) Object.assign(values, fontNamed(values.fontType));
  Object.assign(component, values);
  place(record, component, origin);
}

function place({ x, y, w, h, pts }: Partial<CompactComponent>, component: QZ_Component, origin: Readonly<Point>): void {
  // A line whose look alone changes keeps its way.
  if (component.onPage && [x, y, w, h, pts].every((given) => given === undefined)) return;
  const corner = { x: origin.x + toNumber(x, component.x - origin.x), y: origin.y + toNumber(y, component.y - origin.y) };
  const [width, height] = [toNumber(w, component.width), toNumber(h, component.height)];
  if (!component.TRANSFORM) {
    component.esize = { width: Math.max(1, width), height: Math.max(1, height) };
    component.moveBy(corner.x - component.x, corner.y - component.y);
    return;
  }
  const given = Array.isArray(pts) ? pts.filter((point) => Array.isArray(point) && point.every(Number.isFinite) && point.length === 2) : [];
  const points = (given.length > 1 ? given : [[0, 0] as const, [width, height] as const]).map(([dx, dy]) => ({
    x: corner.x + dx,
    y: corner.y + dy,
  }));
  const [start, end] = [points[0] as Point, points.at(-1) as Point];
  component.ecoordinates = { startX: start.x, startY: start.y, endX: end.x, endY: end.y };
  if ('wayPoints' in component.defaults) Object.assign(component, { wayPoints: JSON.stringify(points) });
}

/** A font by the name of its family: one that does not ship with the application is a web font. */
export const fontNamed = (family: string): { fontType: string; isGoogleFontUsed: boolean } =>
  isKnownFont({ fontType: family })
    ? { fontType: builtInFontId(family), isGoogleFontUsed: false }
    : { fontType: family, isGoogleFontUsed: true };

/** The sides by which a connector leaves one component and reaches the other. */
export function getConnectorSides(from: Partial<Sized>, to: Partial<Sized>): { fromSide: Side; toSide: Side } {
  const middle = ({ x = 0, y = 0, width = 0, height = 0 }: Partial<Sized>) => ({ x: x + width / 2, y: y + height / 2 });
  const [start, end] = [middle(from), middle(to)];
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  if (Math.abs(dx) > Math.abs(dy)) return dx > 0 ? { fromSide: 'right', toSide: 'left' } : { fromSide: 'left', toSide: 'right' };
  return dy > 0 ? { fromSide: 'bottom', toSide: 'top' } : { fromSide: 'top', toSide: 'bottom' };
}

type Side = 'left' | 'right' | 'top' | 'bottom';
type Sized = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

/** The ids of the components of one request, and the short ones that a model reads and writes instead. */
export interface IdMappings {
  /** Board id to short id, and back. */
  readonly short: ReadonlyMap<string, string>;
  readonly long: ReadonlyMap<string, string>;
}

/** The mappings between long and short ids for one request. Its answer speaks of them, whatever was asked meanwhile. */
export function createIdMappings(layout: CompactLayout = {}): IdMappings {
  const ids = new Set(compactOf(layout).flatMap(({ id }) => id || []));
  const pairs = [...ids].map((id, number) => [id, `i${number}`] as const);
  return { short: new Map(pairs), long: new Map(pairs.map(([id, short]) => [short, id])) };
}

/** A copy with short ids. */
export const compressIds = <L extends CompactLayout>(layout: L | string, { short }: IdMappings): L => withIds(parsed(layout), short) as L;
/** A copy with the ids of the board. One that the model has made up stays. @public */
export const decompressIds = <L extends CompactLayout>(layout: L | string, { long }: IdMappings): L => withIds(parsed(layout), long) as L;

const parsed = (layout: unknown): unknown => (typeof layout === 'string' ? JSON.parse(layout) : layout);

function withIds(value: unknown, ids: ReadonlyMap<string, string>): unknown {
  if (Array.isArray(value)) return value.map((item) => withIds(item, ids));
  if (!isRecord(value)) return value;
  const entry = ([key, item]: [string, unknown]) => [
    key,
    key === 'id' && typeof item === 'string' ? (ids.get(item) ?? item) : withIds(item, ids),
  ];
  return Object.fromEntries(Object.entries(value).map(entry));
}

const round = (value: number) => Math.round(value * 10) / 10;
const toNumber = (value: unknown, missing: number) => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : missing;
};
