import type { TextRun } from '#contract/powerups/design/marks.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import { type DrawingContext, idOf } from '../drawing.ts';
import { type Attributes, joinMarkup, lineMarkup, type Markup, none, path, tag, wordsMarkup } from '../markup.ts';
import { paintValue } from '../paint.ts';
import { type Curve, curveOf } from './curve.ts';
import { drawnFontFamily, runStyle } from './fonts.ts';
import { layoutText } from './layout.ts';
import { type FallingLetters, letterSpans, piecesOf } from './letters.ts';
import { vmetrics } from './measure.ts';

/** A text to be drawn. One with `letters` or a `spread` is a copy that a video moves. */
export type DrawnText = ElementOf<'text'> & {
  readonly letters?: FallingLetters;
  /** Further space between the letters, as a share of their size: the lines grow to both sides. */
  readonly spread?: number;
};

/** Draws a text, from behind: the plate, the echo, the words. */
export function textSvg(element: DrawnText, drawing: DrawingContext): Markup {
  const { x, y, w, h, bg, echo, fill } = element;
  const plate = bg
    ? tag('rect', {
        x: x - bg.pad,
        y: y - bg.pad,
        width: w + 2 * bg.pad,
        height: h + 2 * bg.pad,
        fill: bg.color,
        rx: Math.min(bg.radius, w / 2 + bg.pad, h / 2 + bg.pad) || undefined,
      })
    : none;
  const gradient = fill && paintValue(fill, idOf(drawing, element, 'tf'), element, drawing.defs);
  const writeAll = writerFor(element, drawing);
  const write = isCutOut(element) ? hollowWriter(element, drawing, writeAll) : writeAll;
  const copy = echo
    ? tag('g', { transform: `translate(${echo.x} ${echo.y})` }, write({ color: echo.color ?? element.color, part: 'echo' }))
    : none;
  return joinMarkup([plate, copy, write({ color: gradient ?? element.color, part: 'words' })]);
}

interface Ink {
  readonly color: string;
  /** What lies within hollow letters is written to be cut out. */
  readonly part: 'words' | 'echo' | 'inside';
}

/** A line through the letters would be cut out with them. */
const isCutOut = ({ hollow, deco }: DrawnText) => hollow === true && deco !== 'strike';

/** Letters of many fonts are made of pieces that overlap: only what lies outside of all of them is their outline. */
function hollowWriter(element: DrawnText, drawing: DrawingContext, write: (ink: Ink) => Markup): (ink: Ink) => Markup {
  const { x, y, w, h, size, stroke } = element;
  const id = idOf(drawing, element, 'to');
  // Also where they are on their way.
  const room = Math.max(w, h) + size + 2 * (stroke?.w ?? 0);
  const around = { x: x - room, y: y - room, width: w + 2 * room, height: h + 2 * room };
  const inside = write({ color: '#000000', part: 'inside' });
  drawing.defs.push(tag('mask', { id, maskUnits: 'userSpaceOnUse', ...around }, tag('rect', { ...around, fill: '#ffffff' }), inside));
  return (ink) => tag('g', { mask: `url(#${id})` }, write(ink));
}

/** Writes the words; the same ones once more for an echo. */
function writerFor(element: DrawnText, drawing: DrawingContext): (ink: Ink) => Markup {
  const { font, size, weight = 400, italic, ls = 0, spread = 0 } = element;
  const look = {
    'font-family': drawnFontFamily(font),
    'font-size': size,
    'font-weight': weight,
    'font-style': italic && 'italic',
    'letter-spacing': (ls + spread) * size || undefined,
    'text-rendering': 'geometricPrecision',
    'xml:space': 'preserve',
  };
  const curve = curveOf(element);
  if (!curve) {
    const layout = layoutText(element);
    return (ink) => tag('text', look, ...writeLines(element, layout, ink));
  }
  const way = idOf(drawing, element, 'tc');
  drawing.defs.push(tag('path', { id: way, d: arcOf(element, curve) }));
  return (ink) => {
    const letters = lettersOf(element, curve.runs);
    const spans = curve.runs.flatMap((run) => letters(run, {}, lookOfRun(element, run, ink)));
    return tag('text', { ...look, 'text-anchor': 'middle' }, tag('textPath', { href: `#${way}`, startOffset: '50%' }, ...spans));
  };
}

function writeLines(element: DrawnText, { lines, indent }: ReturnType<typeof layoutText>, ink: Ink): Markup[] {
  const { x, y, w, size, lh, align, ls = 0, spread = 0, accent } = element;
  const { ascent, descent } = vmetrics(element);
  const letters = lettersOf(
    element,
    lines.flatMap(({ runs }) => runs),
  );
  const room = w - indent;
  return lines.flatMap((line, index) => {
    const baseline = y + size * (lh * (index + 0.5) + (ascent - descent) / 2);
    const free = room - line.w + ls * size;
    const left = line.isFromRight ? x : x + indent;
    const start = left + (align === 'left' ? 0 : align === 'right' ? free : free / 2) - (line.t.length * spread * size) / 2;
    const atEnd = line.isFromRight ? { x: start + line.w + indent, 'text-anchor': 'end' } : { x: start - indent };
    const marker = line.marker ? [tag('tspan', { ...atEnd, y: baseline, ...inkOf(element, ink, accent) }, wordsMarkup(line.marker))] : [];
    const runs = line.runs.flatMap((run, at) => letters(run, at ? {} : { x: start, y: baseline }, lookOfRun(element, run, ink)));
    return [...marker, lineMarkup(joinMarkup(runs))];
  });
}

/** Writes runs one after another, in single letters while these fall into place. */
function lettersOf(
  { letters, size }: DrawnText,
  runs: readonly TextRun[],
): (run: TextRun, start: Attributes, look: Attributes) => Markup[] {
  if (!letters) return ({ t }, start, look) => [tag('tspan', { ...start, ...look }, wordsMarkup(t))];
  const n = runs.reduce((sum, { t }) => sum + piecesOf(t, letters.by).length, 0);
  let [first, shift]: [number, number | undefined] = [0, undefined];
  return ({ t }, start, look) => {
    const written = letterSpans(t, look, start, { ...letters, size, n, first, shift: 'x' in start ? undefined : shift });
    first += written.spans.length;
    shift = written.shift;
    return written.spans;
  };
}

function lookOfRun(element: DrawnText, run: TextRun, ink: Ink): Attributes {
  const { weight, italic } = runStyle(element, run);
  return {
    // Drawn in the colour of what carries it.
    'text-decoration': element.deco && { underline: 'underline', strike: 'line-through' }[element.deco],
    'font-weight': run.b && weight,
    'font-style': run.i && italic && 'italic',
    ...inkOf(element, ink, run.a ? element.accent : undefined),
  };
}

/** Hollow letters are their outline, others have it behind them. An echo has one colour. */
function inkOf(element: DrawnText, { color, part }: Ink, accent?: string): Attributes {
  const { stroke, hollow } = element;
  const own = (part === 'words' && accent) || color;
  if (!stroke || part === 'inside' || (part === 'echo' && !hollow)) return { fill: own };
  // The inner half is cut out.
  const width = isCutOut(element) ? 2 * stroke.w : stroke.w;
  const outline = { stroke: part === 'echo' ? color : stroke.color, 'stroke-width': width, 'stroke-linejoin': 'round' };
  return hollow ? { fill: 'none', ...outline } : { fill: own, ...outline, 'paint-order': 'stroke' };
}

/** The arc from the left end of the text to its right end, and a little further at both, so that no letter falls off. */
function arcOf({ x, y, w, h }: DrawnText, { radius, half, isArch, centre, ...band }: Curve): string {
  const [cx, cy] = [x + w / 2, y + (h - band.h) / 2 + centre];
  const reach = half + 0.1;
  const at = (share: number) => {
    const angle = reach * (2 * share - 1);
    return [cx + radius * Math.sin(angle), cy + radius * Math.cos(angle) * (isArch ? -1 : 1)];
  };
  const arcs = [0.25, 0.5, 0.75, 1].flatMap((share) => ['A', radius, radius, 0, 0, isArch ? 1 : 0, ...at(share)]);
  return path('M', ...at(0), ...arcs);
}
