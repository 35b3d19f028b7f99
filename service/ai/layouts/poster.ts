import { type DesignRect, inkOn, mixHex } from '#contract/powerups/design.ts';
import { type DesignAnswer, mapOf } from '../forms/design.ts';
import { type Brand, fitLogo, logoOn } from './brand.ts';

/** Sizes are shares of the base of the page, and the room beneath each is one of its size. */
const looks = {
  heading: { share: 0.085, weight: 800, lh: 1.1, gap: 0.45 },
  text: { share: 0.036, weight: 400, lh: 1.4, gap: 0.7 },
  /** A row of a list is as high as two lines, of which its words take one. */
  list: { share: 0.034, weight: 400, lh: 2, gap: 0.9 },
  button: { share: 0.036, weight: 700, lh: 1.25, gap: 1.4 },
  /** A square. */
  code: { share: 0.2, weight: 400, lh: 1, gap: 0.1 },
  /** The map is as wide as the page has room. */
  map: { share: 0.42, weight: 400, lh: 1, gap: 0.1 },
} as const;

type Size = Pick<DesignRect, 'w' | 'h'>;
type Poster = Omit<DesignAnswer, 'title' | 'format'>;

/** Puts what a model has written onto a page: a photo at its side or its top, and the rest one below the other. */
export function layOutPoster(answer: Poster, { w, h }: Size, brand?: Brand, photoShare = 0.46): Record<string, unknown> {
  const { background, accent, photo, map, list } = answer;
  const texts = textsOf(answer);
  const isWide = w > h * 1.2;
  const margin = Math.round(Math.min(w, h) * 0.08);
  const slot = isWide ? { x: Math.round(w * 0.52), y: 0, w: Math.round(w * 0.48), h } : { x: 0, y: 0, w, h: Math.round(h * photoShare) };
  const area: DesignRect = {
    x: margin,
    y: photo && !isWide ? slot.h + margin : margin,
    w: (photo && isWide ? slot.x : w) - 2 * margin,
    h: h - 2 * margin - (photo && !isWide ? slot.h : 0),
  };
  const isCentred = !photo && !isWide;
  const logo = brand && logoOn(brand, background);
  const mark = logo && fitLogo(logo, { w: area.w * 0.45, h: Math.min(w, h) * 0.09 });
  const logoBox = mark && { ...mark, x: Math.round(isCentred ? area.x + (area.w - mark.w) / 2 : area.x), y: Math.round(area.y) };
  if (mark) Object.assign(area, { y: area.y + mark.h * 1.5, h: area.h - mark.h * 1.5 });
  const base = Math.min(w, h * 1.4);
  let scale = 1;
  let rows = rowsOf(texts, base, area.w, 0);
  for (let tries = 0; heightOf(rows) > area.h && tries < 20; tries++) {
    scale *= 0.93;
    rows = rowsOf(texts, base * scale, area.w, base * 0.14);
  }
  // A full page is read before it is looked at.
  const isFull = heightOf(rows) > area.h || (list.length > 0 && scale < 0.6);
  if (photo && !isWide && isFull && photoShare > 0.2) return layOutPoster(answer, { w, h }, brand, photoShare * 0.7);
  let y = Math.round(area.y + Math.max(0, area.h - heightOf(rows)) / 2);
  const ink = inkOn(background);
  const els = rows.map(({ kind, text, size, width, height, gap }) => {
    const { weight, lh } = looks[kind];
    const font = (kind === 'heading' && brand?.headingFont) || brand?.bodyFont || brand?.headingFont;
    const box = { x: Math.round(area.x), y: Math.round(y), w: Math.round(width), h: Math.round(height) };
    y += height + gap;
    const across = (width: number) => Math.round(isCentred ? area.x + (area.w - width) / 2 : area.x);
    if (kind === 'code') return { type: 'qr', data: text, ...box, x: across(size), w: size, h: size };
    if (kind === 'map') return { type: 'map', ...(map && mapOf(map)), ...box, land: mixHex(background, ink, 0.18), color: accent };
    if (kind === 'list') {
      const look = { color: ink, fill: 'none', stroke: mixHex(background, ink, 0.25), sw: Math.max(1, Math.round(size * 0.05)) };
      return {
        type: 'table',
        rows: list.map(({ what, value }) => [what, value]),
        header: false,
        widths: columnsOf(list),
        size,
        ...box,
        ...look,
        ...(font && { font }),
      };
    }
    const isButton = kind === 'button';
    const look = isButton
      ? { color: inkOn(accent), align: 'center', bg: { color: accent, pad: Math.round(size * 0.6), radius: Math.round(size * 0.4) } }
      : { color: ink, ...(isCentred && { align: 'center' }) };
    const x = isButton ? across(width) + (isCentred ? 0 : Math.round(size * 0.7)) : box.x;
    return { type: 'text', text, size, weight, lh, ...box, x, ...look, ...(font && { font }) };
  });
  const pictures = [
    ...(photo ? [{ type: 'image', ...slot, prompt: photo }] : []),
    ...(logo && logoBox
      ? [{ type: 'image', ...logoBox, src: logo.url, nw: logo.w || logoBox.w, nh: logo.h || logoBox.h, fit: 'contain' }]
      : []),
  ];
  return { w, h, bg: background, els: [...pictures, ...els] };
}

function textsOf({ heading, lines, list, button, map, code }: Poster) {
  const texts: { kind: keyof typeof looks; text: string; list?: Poster['list'] }[] = [
    { kind: 'heading', text: heading },
    ...lines.map((text) => ({ kind: 'text' as const, text })),
  ];
  if (list.length > 0) texts.push({ kind: 'list', text: '', list });
  if (button?.trim()) texts.push({ kind: 'button', text: button });
  if (map) texts.push({ kind: 'map', text: '' });
  if (code !== undefined) texts.push({ kind: 'code', text: code });
  return texts;
}

function rowsOf(texts: ReturnType<typeof textsOf>, base: number, room: number, leastCode: number) {
  return texts.map(({ kind, text, list }, index) => {
    const { share, lh, gap } = looks[kind];
    // A button is larger than its words.
    const plate = texts[index + 1]?.kind === 'button' ? looks.button.share * 0.6 * base : 0;
    const size = Math.max(kind === 'code' ? leastCode : 10, Math.round(base * share));
    const length = lengthOf(text) * size;
    const width = kind === 'button' ? Math.min(room - size * 1.4, length + size) : room;
    const lines = list ? countRows(list, width / size) : kind === 'code' ? 1 : countLines(text, width / size);
    return { kind, text, size, width, height: lines * size * lh, gap: size * gap + plate };
  });
}

/** About how long a bold text is, in shares of its size. Windows measure the words of a design, and make too long ones smaller. */
const lengthOf = (text: string) =>
  Array.from(text, (letter) => (/[\s.,:;!'|()ijlt-]/.test(letter) ? 0.3 : /[mwMW@%]/.test(letter) ? 0.85 : 0.56)).reduce(
    (sum, width) => sum + width,
    0,
  );

/** The shares of the two columns of a list, by their longest texts. */
function columnsOf(list: Poster['list']): [number, number] {
  const longest = (texts: readonly string[]) => 1.3 + Math.max(...texts.map(lengthOf));
  const [what, value] = [longest(list.map(({ what }) => what)), longest(list.map(({ value }) => value))];
  const share = Math.min(0.8, Math.max(0.2, what / (what + value)));
  return [share, 1 - share];
}

/** How many rows of one line a list is as high as: all of its rows grow with the fullest. */
function countRows(list: Poster['list'], room: number): number {
  const columns = columnsOf(list);
  const lines = list.flatMap(({ what, value }) => [what, value].map((text, at) => countLines(text, room * (columns[at] ?? 1) - 1.2)));
  return (list.length * (0.75 + 1.25 * Math.max(...lines))) / looks.list.lh;
}

/** How many lines a text takes, broken between its words, where a line is so long. */
export function countLines(text: string, room: number): number {
  let [lines, left] = [0, 0];
  for (const word of text.split(' ')) {
    const length = lengthOf(word);
    if (lines === 0 || length > left) {
      lines += Math.max(1, Math.ceil(length / room));
      left = room;
    }
    left -= length + lengthOf(' ');
  }
  return lines;
}

const heightOf = (rows: ReturnType<typeof rowsOf>) => rows.reduce((sum, { height, gap }) => sum + height + gap, 0);
