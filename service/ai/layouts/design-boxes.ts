import type { DesignElement, ElementOf } from '#contract/powerups/design.ts';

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
      return element.regions?.map(({ id, value }) => [id, value].join(' ').trim()).join('; ') || 'the world';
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
      return { shape: shapes[words] ?? words };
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

const shapes: Readonly<Record<string, string>> = { circle: 'ellipse', rectangle: 'rect' };

/** The name that people have for a shape. */
function nameOfShape({ shape, w, h }: ElementOf<'shape'>): string {
  if (shape === 'rect') return 'rectangle';
  return shape === 'ellipse' && Math.abs(w - h) < w * 0.05 ? 'circle' : shape;
}

/** A cell without the signs that part cells and rows. */
const cellInWords = (cell: string) => cell.replaceAll(/\s+/g, ' ').replaceAll(';', ',').trim();

/** Cells that the words leave as they are keep all that they had. */
function tableFrom({ rows: before, h }: ElementOf<'table'>, words: string): Partial<ElementOf<'table'>> {
  const known = new Map(before.flat().map((cell) => [cellInWords(cell), cell]));
  const rows = words.split('\n').map((row) => row.split(';').map((cell) => known.get(cell.trim()) ?? cell.trim()));
  return { rows, ...(before.length > 0 && { h: Math.round((h * rows.length) / before.length) }) };
}

function mapFrom({ regions: before = [], focus }: ElementOf<'map'>, words: string): Partial<ElementOf<'map'>> {
  const regions = Array.from(words.matchAll(/\b([A-Z]{2})\b(?: (-?\d[\d.]*))?/g), ([, id = '', value]) => {
    const { value: _, ...known } = before.find((region) => region.id === id) ?? {};
    return { ...known, id, ...(value && { value: Number(value) }) };
  });
  // A new map shows what it marks.
  const isNew = before.length === 0 && !focus;
  return { regions: regions.length > 0 ? regions : undefined, ...(isNew && regions.length > 0 && { focus: regions.map(({ id }) => id) }) };
}
