import { clamp } from '../../clamp.ts';
import { cutText } from '../../cut-text.ts';
import { isRecord } from '../../plain-data.ts';
import { cleanFill, color, type Gradient, someColor } from './colors.ts';
import {
  amount,
  type FieldValues,
  listUpTo,
  oneOf,
  onlyTrue,
  part,
  readFields,
  readNumber,
  rounded,
  slugOr,
  someAmount,
  someList,
  someOf,
  someSlug,
  someText,
  textUpTo,
  unlessFalse,
} from './fields.ts';
import { guid, safeId, someId } from './ids.ts';
import { lineBand } from './lines.ts';
import { cleanAnim } from './scenes.ts';

const place = (value: unknown) => amount(0, -100_000, 100_000)(value);
const length = (initial: number) => amount(initial, 1, 100_000);
const address = (value: unknown) => (typeof value === 'string' ? value.trim().slice(0, 2000).trimEnd() || undefined : undefined);
const dashes = someOf(['dashed', 'dotted']);

/** The form of a font's name. Uploaded fonts are named after their files. */
export const FONT_NAME: RegExp = /^[\p{L}\p{N}_][\p{L}\p{M}\p{N} _.,+&()[\]'!@#~-]{0,119}$/u;
const font = (value: unknown) => (typeof value === 'string' && FONT_NAME.test(value.trim()) ? value.trim() : 'Inter');

/** What every element may have. Its box is the one before it is turned. */
const common = {
  x: place,
  y: place,
  w: length(100),
  h: length(100),
  rot: (value: unknown) => rounded((((readNumber(value) ?? 0) % 360) + 360) % 360) % 360 || undefined,
  op: someAmount(0, 1, 1),
  /** Elements with the same one form a group. */
  g: someId,
  name: someText(60),
  hidden: onlyTrue,
  lock: onlyTrue,
  shadow: part({
    x: amount(0, -1000, 1000),
    y: amount(0, -1000, 1000),
    blur: amount(0, 0, 1000),
    color: color('#000000'),
    op: amount(0.25, 0, 1),
  }),
  anim: cleanAnim,
  /** Shared by an element and its copies in later scenes. */
  link: someId,
};

/** The fields of a border. Without a colour there is none, whatever its width. */
const frame = { radius: someAmount(0, 100_000, 0), stroke: someColor, sw: someAmount(0, 1000) };
const mirrored = { flipX: onlyTrue, flipY: onlyTrue };

const gradient = (value: unknown): Gradient | undefined => {
  const fill = cleanFill(value);
  return typeof fill === 'object' && fill.type !== 'pattern' ? fill : undefined;
};

const country = (value: unknown) => (typeof value === 'string' && /^[a-z]{2}$/i.test(value) ? value.toUpperCase() : undefined);
const region = (value: unknown) => {
  const id = isRecord(value) ? country(value.id) : undefined;
  return id && isRecord(value) ? { id, ...readFields({ value: someAmount(-1e12, 1e12), color: someColor }, value) } : undefined;
};

const figure = amount(0, -1e12, 1e12, 4);

/** One number, or several where the chart has several series, columns or axes. */
const datum = part({
  label: textUpTo(200),
  value: (value: unknown) => (Array.isArray(value) ? listUpTo(figure, 24)(value) : figure(value)),
});

const zoom = part({
  t0: amount(0, -36_000, 36_000, 3),
  t1: amount(0, -36_000, 36_000, 3),
  x: amount(0.5, 0, 1, 4),
  y: amount(0.5, 0, 1, 4),
  s: amount(1.6, 1, 10),
});

/** The fields of each type of element, with their defaults and limits. */
export const TYPES = {
  text: {
    text: textUpTo(20_000),
    font,
    size: amount(40, 1, 4000),
    weight: someAmount(100, 900, 400, 0),
    italic: onlyTrue,
    upper: onlyTrue,
    color: color('#111111'),
    /** Runs over the letters in place of the colour. */
    fill: gradient,
    align: oneOf(['left', 'center', 'right'], 'left'),
    lh: amount(1.25, 0.5, 5),
    ls: someAmount(-0.5, 5, 0, 3),
    deco: someOf(['underline', 'strike']),
    stroke: part({ color: color('#111111'), w: amount(1, 0.5, 1000) }),
    hollow: onlyTrue,
    bg: part({ color: color('#ffffff'), pad: amount(0, 0, 1000), radius: amount(0, 0, 10_000) }),
    echo: part({ x: amount(0, -1000, 1000), y: amount(0, -1000, 1000), color: someColor }),
    curve: someAmount(-100, 100, 0),
    list: someOf(['bullet', 'number']),
    accent: someColor,
  },
  shape: {
    shape: slugOr('rect'),
    fill: (value: unknown) => cleanFill(value, '#94a3b8'),
    ...frame,
    dash: dashes,
    ...mirrored,
  },
  image: {
    src: address,
    nw: someAmount(1, 1e6, undefined, 0),
    nh: someAmount(1, 1e6, undefined, 0),
    fit: someOf(['contain']),
    zoom: someAmount(1, 10, 1, 4),
    ox: someAmount(0, 1, 0.5, 4),
    oy: someAmount(0, 1, 0.5, 4),
    /** What a picture for this place shows, for the AI that makes it. */
    prompt: someText(2000),
    mask: someSlug,
    ...frame,
    filter: someOf(['grayscale', 'noir', 'sepia', 'warm', 'cool', 'vivid', 'fade']),
    adj: (value: unknown) => {
      const change = someAmount(-100, 100, 0);
      const changes = part({ b: change, c: change, s: change, blur: someAmount(0, 100, 0) })(value);
      return changes && Object.keys(changes).length > 0 ? changes : undefined;
    },
    ...mirrored,
  },
  line: {
    color: color('#111111'),
    sw: amount(2, 0.5, 1000),
    dash: dashes,
    style: someOf(['curve', 'elbow', 'wave', 'zigzag']),
    bend: someAmount(-100, 100),
    cap1: someOf(['arrow', 'open', 'diamond', 'bar', 'circle', 'round']),
    cap2: someOf(['arrow', 'open', 'diamond', 'bar', 'circle', 'round']),
    from: someId,
    to: someId,
  },
  icon: {
    icon: slugOr('circle'),
    color: color('#111111'),
    /** The width of lines in units of the icon's own drawing, which is 24 wide. */
    sw: someAmount(0.25, 4, 2),
    bg: part({ shape: oneOf(['circle', 'rounded'], 'circle'), color: color('#e5e7eb') }),
    ...mirrored,
  },
  chart: {
    kind: slugOr('bar'),
    data: listUpTo(datum, 200),
    colors: someList(someColor, 24),
    color: color('#475569'),
    track: someColor,
    unit: someText(12),
    max: someAmount(0, 1e12, 0),
    series: someList((name) => (typeof name === 'string' ? cutText(name, 80) : undefined), 24),
    values: unlessFalse,
    labels: unlessFalse,
    font,
    size: amount(16, 1, 1000),
  },
  table: {
    /** The texts of the cells. */
    rows: listUpTo((row) => (Array.isArray(row) ? listUpTo(textUpTo(2000), 30)(row) : undefined), 200),
    /** The first row is a head unless it says false. */
    header: unlessFalse,
    /** How wide the columns are, against each other. */
    widths: someList(amount(1, 0.05, 100), 30),
    align: oneOf(['left', 'center', 'right'], 'left'),
    font,
    size: amount(20, 1, 1000),
    color: color('#1f2937'),
    fill: (value: unknown) => cleanFill(value, '#ffffff'),
    /** The colour behind every other row. */
    stripe: someColor,
    headColor: color('#111827'),
    headFill: (value: unknown) => cleanFill(value, '#f1f5f9'),
    ...frame,
  },
  qr: {
    data: (value: unknown) => textUpTo(2000)(value).trim(),
    color: color('#111111'),
    bg: color('#ffffff'),
    m: (value: unknown) => (typeof value === 'string' && /^[01]+$/.test(value) ? value : undefined),
    n: someAmount(21, 177, undefined, 0),
    mfor: (value: unknown) => (typeof value === 'string' ? value : undefined),
  },
  map: {
    focus: someList(country, 250),
    regions: someList(region, 250),
    land: color('#d1d5db'),
    color: color('#1c7ce2'),
    low: someColor,
    style: someOf(['dots']),
  },
  /** The recording of a video's scene. */
  clip: {
    src: address,
    poster: address,
    vw: amount(1920, 1, 20_000, 0),
    vh: amount(1080, 1, 20_000, 0),
    vdur: someAmount(0, 36_000, undefined, 3),
    trim: (value: unknown) => {
      if (!Array.isArray(value)) return undefined;
      const start = amount(0, 0, 36_000, 3)(value[0]);
      return [start, amount(start, start, 36_000, 3)(value[1])] as [start: number, end: number];
    },
    vol: someAmount(0, 1, 1),
    events: address,
    zooms: someList(zoom, 500),
    screen: part({
      pad: someAmount(0, 0.4, 0, 3),
      radius: someAmount(0, 1000, 0),
      shadow: someAmount(0, 100, 0),
      chrome: someOf(['none']),
      ripple: (value: unknown) => (typeof value === 'boolean' ? value : undefined),
      zoom: (value: unknown) => (typeof value === 'boolean' ? value : undefined),
      cursor: someAmount(0, 10),
      bg: (value: unknown) => (value === undefined ? undefined : cleanFill(value)),
      depth: someAmount(1, 10),
      smooth: someAmount(0, 1),
    }),
  },
} as const;

export type ElementType = keyof typeof TYPES;
export type ElementOf<Type extends ElementType> = { id: string; type: Type } & FieldValues<typeof common> &
  FieldValues<(typeof TYPES)[Type]>;
export type DesignElement = { [Type in ElementType]: ElementOf<Type> }[ElementType];
export type ElementShadow = NonNullable<DesignElement['shadow']>;

export const isKnownType = (type: unknown): type is ElementType => typeof type === 'string' && Object.hasOwn(TYPES, type);

/**
 * A new element with every field that its type has; nothing for what is none. Ids that `seen` holds are taken, and the element's
 * own one joins them; without `seen` it is not compared with others.
 */
export function cleanEl(value: unknown, seen?: Set<string>, freshId: () => string = guid): DesignElement | undefined {
  if (!isRecord(value) || !isKnownType(value.type)) return undefined;
  const { type } = value;
  const id = safeId(value.id) && !seen?.has(value.id) ? value.id : freshId();
  seen?.add(id);
  const element = { id, type, ...readFields(common, value), ...readFields(TYPES[type], value) } as DesignElement;
  agree(element, value);
  return element;
}

/** Sees to it that the fields of an element fit together. */
function agree(element: DesignElement, given: Readonly<Record<string, unknown>>): void {
  const isMeasured = readNumber(given.h) !== undefined;
  if (element.type === 'line') {
    // The box is as high as the line needs, and the line runs along its middle.
    const band = common.h(lineBand(element));
    if (isMeasured) element.y = place(element.y + (element.h - band) / 2);
    element.h = band;
  }
  if (element.type === 'text') {
    if (!isMeasured) element.h = rounded(clamp(element.text.split('\n').length * element.size * element.lh, 1, 100_000));
    if (!element.stroke) delete element.hollow;
  }
  if (element.type === 'qr' && (element.mfor !== element.data || element.m?.length !== (element.n ?? 0) ** 2)) {
    delete element.m;
    delete element.n;
    delete element.mfor;
  }
}
