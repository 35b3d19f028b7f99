import type { PaintObject } from '#contract/paint-object.ts';
import { isFontName } from '../drawing/looks/style.ts';
import { fontFields } from '../drawing/looks/themes.ts';
import { loadFont } from '../drawing/words/fonts.ts';
import { METRICS } from '../drawing/words/measure.ts';
import type { Styles } from './styles.ts';

/** The names that pages have for whatever font a machine uses. */
const generic = new Set([
  'system-ui',
  '-apple-system',
  'blinkmacsystemfont',
  'ui-sans-serif',
  'sans-serif',
  'serif',
  'ui-serif',
  'monospace',
  'ui-monospace',
]);

const usual = [
  'Arial',
  'Segoe UI',
  'Helvetica Neue',
  'DejaVu Sans',
  'Noto Sans',
  'Liberation Sans',
  'Ubuntu',
  'Cantarell',
  'Open Sans',
  'Roboto',
  'Times New Roman',
  'DejaVu Serif',
  'Noto Serif',
  'Georgia',
  'Courier New',
  'DejaVu Sans Mono',
  'Liberation Mono',
  'Noto Sans Mono',
  'Consolas',
  'Menlo',
  'Ubuntu Mono',
];
const named = new Map<string, string>();

/** The font that this machine has for such a name shows itself by its widths; empty for one that has no other name. */
function nameOfGeneric(family: string): string {
  const widthOf = (font: string) => widthIn(`14px ${font}`, 'Sphinx of black quartz, judge my vow: 0123456789');
  let name = named.get(family);
  if (name === undefined) {
    const width = widthOf(family);
    const other = /mono/.test(family) ? 'serif' : 'monospace';
    name = usual.find((each) => widthOf(`"${each}", ${other}`) === width) ?? '';
    named.set(family, name);
  }
  return name;
}

export const familiesOf = ({ fontFamily = [] }: Styles): readonly string[] =>
  (Array.isArray(fontFamily) ? fontFamily : [fontFamily]).filter((family) => typeof family === 'string' && family !== '');

/** The names under which a directory of fonts may know a family. */
export function namesOf(family: string): string[] {
  const base = family.replace(/[\s_-]+(variable|vf|var)$/i, '');
  const words = base.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/[_-]+/g, ' ');
  const title = words.replace(/(^|\s)[a-z]/g, (start) => start.toUpperCase());
  return [...new Set([family, base, words, title])].filter(Boolean);
}

const listOf = (st: Styles) => [...new Set(familiesOf(st).flatMap(namesOf))];

/** The names to try for each list of families in which a page has words, the likeliest first. */
export function fontsOf(objects: readonly PaintObject[]): string[][] {
  const lists = new Map<string, string[]>();
  for (const { container } of objects) {
    if (!container?.styles || !container.textNodes) continue;
    const names = listOf(container.styles);
    if (names.length > 0 && !lists.has(names.join('|'))) lists.set(names.join('|'), names);
  }
  return [...lists.values()];
}

const candidates = (names: readonly string[]) =>
  names.map((name) => (generic.has(name.toLowerCase()) ? nameOfGeneric(name.toLowerCase()) : name)).filter(isFontName);

/** Brings and measures the fonts of a page, so that its words take the room that they had there. One that cannot be had is done without. */
export async function loadPageFonts(objects: readonly PaintObject[]): Promise<void> {
  const load = async (names: readonly string[]) => {
    for (const name of candidates(names)) {
      await loadFont(name);
      if (METRICS.has(name)) return;
    }
  };
  await Promise.all(fontsOf(objects).map(load));
}

/** The font in which words of the page are drawn here: the first one that is at hand. */
export function availableFamily(st: Styles): string {
  const names = candidates(listOf(st));
  return names.find((name) => METRICS.has(name)) ?? names[0] ?? '';
}

let context: OffscreenCanvasRenderingContext2D | undefined;

/** What a line measures when it is drawn here, with all that the font does to pairs of letters. */
export function drawnWidth(
  words: string,
  { size, weight, italic, font }: { size: number; weight: number; italic: boolean; font: string },
): number {
  return widthIn(`${italic ? 'italic ' : ''}${weight} ${size}px ${fontFields(font).font}`, words);
}

function widthIn(font: string, words: string): number {
  context ??= new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.font = font;
  return context.measureText(words).width;
}
