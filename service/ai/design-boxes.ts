import type { DesignElement, ElementOf } from '#contract/powerups/design.ts';
import { countryCode, countryName } from './countries.ts';
import { inOneLine } from './parts.ts';

/** What a picture, shape, table, code or map of a design shows, in the words of its line. */
export function boxInWords(element: DesignElement): string {
  switch (element.type) {
    case 'image':
      return element.prompt || (element.name ?? 'photo');
    case 'shape':
      return nameOfShape(element);
    case 'table':
      return element.rows.map((cells) => cells.map(cellInWords).join('; ')).join('\n');
    case 'qr':
      return element.data;
    case 'map':
      return element.regions?.map(({ id, value }) => [countryName(id), value].join(' ').trim()).join('; ') || 'the world';
    default:
      return '';
  }
}

/** The fields that these words change. */
export function boxFromWords(element: DesignElement, words: string): object {
  switch (element.type) {
    case 'image':
      return { prompt: words };
    case 'shape':
      return { shape: shapeNamed(words) ?? element.shape };
    case 'table':
      return tableFrom(element, words);
    case 'qr':
      return { data: words };
    case 'map':
      return mapFrom(element, words);
    default:
      return {};
  }
}

const shapes: Readonly<Record<string, string>> = { circle: 'ellipse', rectangle: 'rect', square: 'rect', box: 'rect' };

/** As people call it. */
function nameOfShape({ shape, w, h }: ElementOf<'shape'>): string {
  if (shape === 'rect') return 'rectangle';
  return shape === 'ellipse' && Math.abs(w - h) < w * 0.05 ? 'circle' : shape;
}

/** "A red circle" is an ellipse, and so is what has that mark. */
export function shapeNamed(words: string, mark = ''): string | undefined {
  const name = words.trim().toLowerCase().split(/\s+/).at(-1) ?? '';
  return shapes[name] ?? shapes[mark.toLowerCase()] ?? (name || undefined);
}

/** The mark may be in another language. What follows that of an address belongs to it. */
export const withoutMark = (text: string): string => text.replace(/^(?:qr[ -])?\w+:(?!\/\/)\s*/i, '');

/** Without what parts cells and rows. */
const cellInWords = (cell: string) => inOneLine(cell).replaceAll(' / ', ', ').replaceAll(';', ',');

/** Cells that the words leave as they are keep all that they had. */
function tableFrom({ rows: before, h }: ElementOf<'table'>, words: string): Partial<ElementOf<'table'>> {
  const known = new Map(before.flat().map((cell) => [cellInWords(cell), cell]));
  const rows = words.split(/\s*\n\s*|\s+\/\s+/).map((row) => row.split(';').map((cell) => known.get(cell.trim()) ?? cell.trim()));
  return { rows, ...(before.length > 0 && { h: Math.round((h * rows.length) / before.length) }) };
}

function mapFrom({ regions: before = [], focus }: ElementOf<'map'>, words: string): Partial<ElementOf<'map'>> {
  const regions = words.split(/[;,\n]/).flatMap((text) => {
    const [, name = '', value] = /^\s*(.*?)\s*(-?\d[\d.]*)?\s*$/.exec(text) ?? [];
    const id = countryCode(name);
    const { value: _, ...known } = before.find((region) => region.id === id) ?? {};
    return id ? { ...known, id, ...(value && { value: Number(value) }) } : [];
  });
  // A new map shows what it marks.
  const isNew = before.length === 0 && !focus;
  return { regions: regions.length > 0 ? regions : undefined, ...(isNew && regions.length > 0 && { focus: regions.map(({ id }) => id) }) };
}
