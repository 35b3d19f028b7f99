/*
 * Turns a described scene into placed and animated elements. arrangeScene picks the colours, puts
 * them with the measures into a Sheet and hands that to the layout which the scene names. The
 * title, picture and points layouts let `beside` divide the scene between picture and words, while
 * number, quote and end use the area within the margins. Layouts describe their texts as rows
 * without a position, and `stack` sets these below each other, smaller where they would not fit.
 * Bars and check signs come after that, since they are placed by where the texts came to stand.
 */
import { lastingAddress } from '#common/media/picture-address.ts';
import { wordsIn } from '#common/utils/line-ends.ts';
import { inkOn, mixHex } from '#contract/powerups/design.ts';
import { type DescribedScene, timeFor, type VideoLook } from '#contract/powerups/video.ts';
import { type DesignPageSize, type ElementDraft, heightOf, lengthOf, type TextDraft } from '../../design/library/builders.ts';
import { I, IN, L, LINEAR, LOOP, MASK, ON, POP, S } from '../library/words.ts';

/** A scene as an agent would send it, with all that stands on it. */
export interface ArrangedScene extends DesignPageSize {
  readonly bg: unknown;
  readonly els: readonly ElementDraft[];
  readonly say: string;
  readonly dur: number;
  readonly trans: { readonly fx: string; readonly dur: number };
}

interface Area extends DesignPageSize {
  readonly x: number;
  readonly y: number;
}

/** What a layout draws with. `u` is a thousandth of the shorter side. */
interface Sheet extends DesignPageSize {
  readonly u: number;
  readonly ground: string;
  readonly ink: string;
  readonly soft: string;
  readonly accent: string;
  readonly look: VideoLook;
  readonly isOdd: boolean;
}

type Layout = (scene: DescribedScene, sheet: Sheet) => readonly ElementDraft[];

/** Sets the words and the picture of a scene, each where its layout has it. Every other scene is the other way round, which gives a video its rhythm. */
export function arrangeScene(scene: DescribedScene, { w, h }: DesignPageSize, look: VideoLook, index = 0): ArrangedScene {
  const isOdd = index % 2 === 1;
  const isPlain = !scene.picture && !scene.map;
  // Loud scenes swap ground and accent. Number and end are loud in any case; picture, points and
  // quote are when they are odd and have neither picture nor map.
  const isLoud = scene.layout === 'number' || scene.layout === 'end' || (isOdd && isPlain && scene.layout !== 'title');
  const [ground, accent] = isLoud ? [look.accent, look.ground] : [look.ground, look.accent];
  const ink = inkOn(ground);
  const sheet = { w, h, u: Math.min(w, h) / 1000, ground, accent, ink, soft: mixHex(ink, ground, 0.25), look, isOdd };
  return {
    w,
    h,
    say: scene.say,
    dur: timeFor(scene),
    trans: { fx: ways[scene.layout], dur: 0.6 },
    bg: LINEAR(135, ground, mixHex(ground, isLoud ? ink : accent, 0.14)),
    els: [...(isPlain ? backdrop(sheet, isLoud ? ink : accent) : []), ...layouts[scene.layout](scene, sheet)],
  };
}

/** What lies behind words that stand alone. */
function backdrop({ w, h, u }: Sheet, color: string): ElementDraft[] {
  // Both circles hang over the edge. At 1920 by 1080 `u` is 1.08, so the large one is about 821
  // wide and starts at x 1411, with 38% of it beyond the right side.
  const [large, small] = [760 * u, 420 * u];
  const ring = { stroke: color, sw: 46 * u, op: 0.1, ...IN('zoom', 0, 1, 'snappy') };
  return [
    S('ellipse', w - 0.62 * large, -0.42 * large, large, large, color, { op: 0.1, ...IN('zoom', 0, 0.8, 'snappy') }),
    S('ellipse', -0.4 * small, h - 0.6 * small, small, small, 'none', ring),
  ];
}

/** How it takes the place of the scene before it. */
const ways = { title: 'fade', picture: 'slide', points: 'slide', number: 'circle', quote: 'fade', end: 'zoom' } as const;

const layouts: Readonly<Record<DescribedScene['layout'], Layout>> = {
  title: (scene, sheet) => {
    const { text, els, isCentred } = beside(scene, sheet);
    const { accent, u } = sheet;
    const rows = [
      { ...headline(scene.heading, sheet, 150), ...MASK(0.2, 0.7) },
      ...scene.lines.map((line) => ({ ...plain(line, sheet, 62), color: accent, weight: 700, ...IN('rise', 0.8, 0.6) })),
    ];
    const words = stack(rows, text, isCentred);
    const [top] = words;
    // The bar follows the final place of the heading, 34u above it. It is 10u thick, so 24u stay
    // free, and the margin of 90u has room for it even when the words fill their area.
    const y = (top?.y ?? 0) - 34 * u;
    const x = isCentred ? text.x + text.w / 2 - 60 * u : text.x;
    return [...els, L(x, y, 120 * u, 10 * u, accent, IN('draw', 0.1, 0.5)), ...words];
  },

  picture: (scene, sheet) => {
    const { text, els, isCentred } = beside(scene, sheet);
    const rows = [
      { ...headline(scene.heading, sheet, 140), ...MASK(0.3, 0.7) },
      ...scene.lines.map((line, index) => ({ ...plain(line, sheet, 54), ...IN('rise', 0.7 + 0.2 * index, 0.6) })),
    ];
    return [...els, ...stack(rows, text, isCentred)];
  },

  points: (scene, sheet) => {
    const { text, els, isCentred } = beside(scene, sheet);
    const { u, accent } = sheet;
    const pairs = pairsIn(scene.lines);
    if (pairs) return [...els, ...priceList(scene.heading, pairs, text, isCentred, sheet)];
    const side = 72 * u;
    // The indent keeps 72u for the check sign and 30u beside it. At full size a line is 72.5u high
    // (58 × 1.25); `least` keeps it as high as its sign when the type shrinks.
    const rows = [
      { ...headline(scene.heading, sheet, isCentred ? 132 : 112), gap: 56 * u, ...MASK(0.15, 0.7) },
      ...scene.lines.map((line, index) => ({
        ...plain(line, sheet, 58),
        weight: 600,
        indent: side + 30 * u,
        gap: 34 * u,
        least: side,
        ...IN('rise', 0.5 + 0.35 * index, 0.5),
      })),
    ];
    const stacked = stack(rows, text, false);
    // The lines begin below each other, and all of them stand in the middle.
    const right = Math.max(...stacked.map((line) => line.x + Math.min(line.w, lengthOf(line))));
    // Half of the room that the longest text leaves free on the right. It moves texts and signs to
    // the right and is taken from the width too, so the right edge of the texts stays where it
    // was.
    const inwards = isCentred ? Math.max(0, text.x + text.w - right) / 2 : 0;
    const words = stacked.map((line) => ({ ...line, x: line.x + inwards, w: line.w - inwards }));
    // The first text is the heading and gets no sign. `stack` keeps the order of its rows, so
    // `index` counts the lines, and a sign starts 0.05 before its line.
    const signs = words.slice(1).map((line, index) => {
      const middle = (line.y ?? 0) + heightOf(line) / 2;
      return I('check', text.x + inwards, middle - side / 2, side, inkOn(accent), { ...ON('circle', accent), ...POP(0.45 + 0.35 * index) });
    });
    return [...els, ...words, ...signs];
  },

  number: ({ heading, lines }, sheet) => {
    // True for one figure with at most four other characters on either side, such as "50,000" or
    // "90 %". "24/7" is none, as a digit follows the slash, and is set smaller without counting.
    const isCounted = /^\D{0,4}\d[\d.,\s]*\D{0,4}$/.test(heading);
    const rows = [
      { ...headline(heading, sheet, isCounted ? 340 : 160), lh: 1.05, ...(isCounted ? IN('count', 0.2, 1.4) : MASK(0.2, 0.7)) },
      ...lines.map((line) => ({ ...plain(line, sheet, 72), weight: 700, ...IN('rise', 0.9, 0.6) })),
    ];
    return stack(rows, within(sheet), true);
  },

  quote: ({ heading, lines }, sheet) => {
    const { u, accent } = sheet;
    const area = within(sheet);
    // The negative gap draws the quote up into the empty lower part of the line of its mark.
    // Quotation marks at the ends of the heading are cut, or they would show besides the large
    // one.
    const rows = [
      { ...headline('“', sheet, 300), color: accent, lh: 0.62, gap: -40 * u, ...POP(0.05) },
      { ...headline(heading.replaceAll(/^["“„]|["”“]$/g, ''), sheet, 112), gap: 50 * u, ...MASK(0.25, 0.7) },
      ...lines.map((line) => ({ ...plain(line, sheet, 54), weight: 700, ...IN('rise', 0.9, 0.5) })),
    ];
    return stack(rows, { ...area, x: area.x + 0.06 * area.w, w: 0.88 * area.w }, false);
  },

  end: ({ heading, lines, code }, sheet) => {
    const { u, ink, ground, look } = sheet;
    const { logo } = look;
    const [call = '', ...more] = lines;
    const all = within(sheet);
    // The QR code stands below the words, where phones find it until the last moment.
    const side = code === undefined ? 0 : 300 * u;
    // The words get what is above the code, and a logo takes 150u more from the top: 110u for
    // itself and 40u below it. So `stack` can fit the words without knowing of either.
    const area = { ...all, h: all.h - side };
    const foot = { x: all.x + (all.w - side) / 2, y: all.y + all.h - side, w: side, h: side };
    const codes: ElementDraft[] = code === undefined ? [] : [{ type: 'qr', data: code, ...foot, ...POP(0.6) }];
    const head = logo ? 150 * u : 0;
    const button = call && {
      ...plain(call, sheet, 62),
      weight: 800,
      color: ground,
      gap: 0,
      bg: { color: ink, pad: 32 * u, radius: 80 * u },
      ...POP(0.9, 0.5, LOOP('pulse', 1.8)),
    };
    const rows = [
      { ...headline(heading, sheet, 164), gap: 100 * u, ...MASK(0.2, 0.7) },
      ...(button ? [{ ...button, ...(more.length > 0 && { gap: 80 * u }) }] : []),
      ...more.map((line) => ({ ...plain(line, sheet, 54), ...IN('rise', 1.1, 0.6) })),
    ];
    const words = stack(rows, { ...area, y: area.y + head, h: area.h - head }, true);
    return [...(logo ? [logoAbove(logo, area, 110 * u)] : []), ...words, ...codes];
  },
};

/** Lines such as "Coffee: 3 €", each as what it names and what it says about that. Nothing where one of them is no such line. */
function pairsIn(lines: readonly string[]): string[][] | undefined {
  // Splits at a colon with a space, at a dash between spaces, or at the space before an amount
  // with a currency sign. What follows may have 16 characters at most. A line that does not match
  // gives an empty array, which fails the check of lengths below.
  const pairs = lines.map((line) =>
    (/^(.+?)(?::\s+|\s+[-–—]\s+|\s+(?=[€$£]\s?\d|\d[\d.,]*\s?[€$£]))(\S.{0,15})$/.exec(line) ?? []).slice(1),
  );
  return pairs.length > 1 && pairs.every(({ length }) => length === 2) ? pairs : undefined;
}

function priceList(heading: string, rows: string[][], area: Area, isCentred: boolean, sheet: Sheet): ElementDraft[] {
  const { u, ink, ground, look } = sheet;
  const font = look.bodyFont ?? 'Inter';
  const [widths, gap] = [[2, 1], 44 * u];
  // No cell takes a second line: how wide the table is for that, in letters.
  const cellWidth = (text: string) => lengthOf({ type: 'text', text, x: 0, y: 0, w: 1, size: 100, font }) / 100 + 1.2;
  // The first column has two of three parts, so its cells need 3/2 of their own width from the
  // table, and those of the second three times theirs. Cells of 8 and 6 ask for 12 and 18, so 18
  // wins. Flattened rows alternate between the columns because each pair has two entries.
  const width = Math.max(16, ...rows.flat().map((text, index) => (3 * cellWidth(text)) / (widths[index % 2] ?? 1)));
  // The tightest of three limits wins. With a width of 18 and two rows in a plain scene of 1080 by
  // 1920 they are about 82, 259 and 49.2, so the type is 49 and the table 882 wide. The cap of 60
  // keeps very long cells from making the type tiny.
  const size = Math.floor(Math.min(76 * u, (0.6 * area.h) / rows.length / 2, area.w / Math.min(width, 60)));
  const w = Math.min(area.w, Math.ceil(size * width));
  const h = rows.length * size * 2;
  const [head] = stack([headline(heading, sheet, 120)], { ...area, h: area.h - h - gap }, isCentred);
  if (!head) return [];
  // `stack` has centred the heading alone, so its place is replaced here: heading, gap and table
  // are centred as one block.
  const top = Math.round(area.y + Math.max(0, area.h - heightOf(head) - gap - h) / 2);
  const lines = { fill: 'none', stroke: mixHex(ground, ink, 0.3), sw: Math.max(1, Math.round(2 * u)) };
  const x = Math.round(area.x + (isCentred ? (area.w - w) / 2 : 0));
  const box = { x, y: Math.round(top + heightOf(head) + gap), w, h };
  return [
    { ...head, y: top, ...MASK(0.15, 0.7) },
    { type: 'table', rows, widths, header: false, size, font, color: ink, ...box, ...lines, ...IN('rise', 0.6, 0.7) },
  ];
}

const within = ({ w, h, u }: Sheet): Area => ({ x: 90 * u, y: 90 * u, w: w - 180 * u, h: h - 180 * u });

/** The picture at the side of a wide scene or at the top of a high one, and what is left for the words. */
function beside({ picture, photo, map }: DescribedScene, sheet: Sheet): { text: Area; els: ElementDraft[]; isCentred: boolean } {
  const { w, h, u, accent, isOdd, ground, ink } = sheet;
  const all = within(sheet);
  if (!picture && !map) return { text: all, els: [], isCentred: true };
  const isWide = w > 1.2 * h;
  const half = isWide ? { x: isOdd ? 0 : 0.54 * w, y: 0, w: 0.46 * w, h } : { x: 0, y: 0, w, h: 0.46 * h };
  // Words keep 70u from a picture at their side and 90u from the edge. At 1920 by 1080 they reach
  // from 97.2 to 961.2 in an even scene, and the picture begins at 1036.8.
  const text = isWide
    ? { ...all, x: isOdd ? half.w + 70 * u : all.x, w: w - half.w - 160 * u }
    : { ...all, y: half.h + 60 * u, h: h - half.h - 150 * u };
  if (map || !picture) {
    const box = { x: half.x + 60 * u, y: half.y + 60 * u, w: half.w - 120 * u, h: half.h - 120 * u };
    const look = { land: mixHex(ground, ink, 0.18), color: accent };
    return { text, els: [{ type: 'map', ...map, ...box, ...look, ...IN('fade', 0.1, 0.8) }], isCentred: !isWide };
  }
  const { isDrawing, imageID, src = lastingAddress(imageID ?? ''), ...size } = picture;
  const image = { type: 'image', src, ...size, ...(photo && { prompt: photo }) } as const;
  if (!isDrawing) return { text, els: [{ ...image, ...half, ...IN('fade', 0, 0.6) }], isCentred: !isWide };
  const side = 0.78 * Math.min(half.w, half.h);
  const inwards = isWide ? (isOdd ? 40 : -40) * u : 0;
  const middle = { x: half.x + half.w / 2 + inwards, y: half.y + half.h / 2 + (isWide ? 0 : 40 * u) };
  const disc = { x: middle.x - side / 2, y: middle.y - side / 2 };
  // The diagonal of this square is about 0.85 of the diameter of the disc, so even the corners of
  // a drawing stay on white.
  const inner = 0.6 * side;
  return {
    text,
    els: [
      // Whatever its colours are, they are seen on white.
      S('ellipse', disc.x, disc.y, side, side, '#ffffff', { stroke: accent, sw: 16 * u, ...IN('iris', 0.05, 0.7, 'snappy') }),
      {
        ...image,
        fit: 'contain',
        x: middle.x - inner / 2,
        y: middle.y - inner / 2,
        w: inner,
        h: inner,
        ...IN('pop', 0.35, 0.6, 'smooth', LOOP('float', 2.4)),
      },
    ],
    isCentred: !isWide,
  };
}

function logoAbove({ src, nw, nh }: NonNullable<VideoLook['logo']>, area: Area, h: number): ElementDraft {
  const w = Math.min(0.5 * area.w, (h * nw) / nh);
  return { type: 'image', src, nw, nh, fit: 'contain', x: area.x + (area.w - w) / 2, y: area.y, w, h, ...IN('fade', 0.1, 0.6) };
}

/** A text of a stack. `gap` is the room below it, `least` how high it is at least. */
type Row = Omit<TextDraft, 'x' | 'y' | 'w'> & { readonly gap: number; readonly indent?: number; readonly least?: number };

const headline = (text: string, { u, ink, look }: Sheet, size: number): Row => ({
  type: 'text',
  text,
  size: size * u,
  weight: 900,
  lh: 1.08,
  color: ink,
  gap: 36 * u,
  font: look.headingFont ?? 'Inter',
});

const plain = (text: string, { u, soft, look }: Sheet, size: number): Row => ({
  type: 'text',
  text,
  size: size * u,
  weight: 500,
  lh: 1.25,
  color: soft,
  gap: 18 * u,
  font: look.bodyFont ?? 'Inter',
});

/** One text below the other, in the vertical middle of an area, and as much smaller as it takes. */
function stack(rows: readonly Row[], area: Area, isCentred: boolean): TextDraft[] {
  // Lines wrap differently at another size, so each try measures the rows anew. It ends when they
  // fit, or after 17 reductions at about 0.349; what is still too high then starts at the top of
  // the area.
  for (let share = 1; ; share *= 0.94) {
    const { words, height } = stacked(rows, area, isCentred, share);
    if (share > 0.35 && height > area.h) continue;
    const top = area.y + Math.max(0, area.h - height) / 2;
    return words.map((each) => ({ ...each, y: Math.round(each.y + top) }));
  }
}

function stacked(rows: readonly Row[], area: Area, isCentred: boolean, share: number): { words: TextDraft[]; height: number } {
  // `y` is where the next row starts and `height` where the last one ends, so the gap below the
  // last row does not count. Both are relative; `stack` adds the top of the area.
  let [y, height] = [0, 0];
  const words = rows.map(({ gap, indent = 0, least = 0, ...row }): TextDraft => {
    const room = Math.round(area.w - indent);
    const text = { ...row, size: Math.floor(row.size * share), x: Math.round(area.x + indent), y, w: room };
    // With room for 864, a word 1000 wide at size 150 brings the size to 128: 129.6 rounded down,
    // less one. This comes before heightOf, which needs the final size.
    const widest = Math.max(...wordsIn(text.text).map(([start, end]) => lengthOf({ ...text, text: text.text.slice(start, end) })));
    // No word is broken.
    if (widest > room) text.size = Math.floor((text.size * room) / widest) - 1;
    const own = heightOf(text);
    text.y = y + Math.max(0, least - own) / 2;
    text.h = own;
    height = y + Math.max(own, least);
    // Gaps shrink with the type, whereas `indent` and `least` do not, since the check signs they
    // make room for keep their size.
    y = height + gap * share;
    if (!row.bg) return isCentred ? { ...text, align: 'center' } : text;
    // A button is as wide as its words.
    const w = Math.ceil(Math.min(room, lengthOf(text) + 2 * text.size));
    return { ...text, align: 'center', w, x: Math.round(area.x + (isCentred ? (area.w - w) / 2 : 0)) };
  });
  return { words, height };
}
