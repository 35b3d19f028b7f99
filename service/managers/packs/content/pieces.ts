import { writeProperty } from '#contract/saved-property.ts';

type Plain = string | number | boolean;
type Value = Plain | readonly (string | number)[] | Readonly<Record<string, Plain>>;

/** Left, top, width and height. */
export type Box = readonly [x: number, y: number, width: number, height: number];

/** One component of the starting content: its kind, its box, and the properties in which it differs from a new one. */
export interface Piece {
  readonly kind: string;
  readonly box: Box;
  readonly values: Readonly<Record<string, Value>>;
  /** It runs from the corner of its box by width and height, which may be negative. */
  readonly isLine?: boolean;
  /** What a connector calls it. */
  readonly id?: string;
}

export type Pieces = Piece | readonly Pieces[];

export const piece = (kind: string, box: Box, values: Piece['values'] = {}): Piece => ({ kind, box, values });

export const listPieces = (pieces: Pieces): Piece[] => ('kind' in pieces ? [pieces] : pieces.flatMap(listPieces));

/** Moves pieces that were described at the origin. */
export const at = (dx: number, dy: number, ...pieces: Pieces[]): Piece[] =>
  listPieces(pieces).map((each) => {
    const [x, y, width, height] = each.box;
    return { ...each, box: [x + dx, y + dy, width, height] };
  });

/** One after the other, `step` apart. */
export const across = <Item>(step: number, items: readonly Item[], draw: (item: Item, index: number) => Pieces): Piece[] =>
  items.flatMap((item, index) => at(index * step, 0, draw(item, index)));

export const down = <Item>(step: number, items: readonly Item[], draw: (item: Item, index: number) => Pieces): Piece[] =>
  items.flatMap((item, index) => at(0, index * step, draw(item, index)));

/** One screen, whose ground lies under all else, fills its page; anything else keeps away from the page's corner. */
export function withMargin(pieces: Pieces): Pieces {
  const [ground, ...others] = listPieces(pieces).map(({ box: [x, y, width, height] }) => ({ right: x + width, bottom: y + height }));
  const isScreen = ground && others.every(({ right, bottom }) => right <= ground.right && bottom <= ground.bottom);
  return isScreen ? pieces : at(40, 40, pieces);
}

/** The XML of a library. */
export function writePieces(pieces: Pieces, { isGroup = false } = {}): string {
  const all = listPieces(pieces);
  const group = isGroup && all.length > 1 ? 'whole' : '';
  const components = all.map(({ kind, box, values, isLine, id }, index) => {
    const [x, y, width, height] = box.map(Math.round) as unknown as Box;
    const ends = isLine ? ` startx="${x}" starty="${y}" endx="${x + width}" endy="${y + height}"` : '';
    const place = `x="${Math.min(x, x + width)}" y="${Math.min(y, y + height)}" w="${Math.abs(width)}" h="${Math.abs(height)}"${ends}`;
    const settings = Object.entries(values)
      .map((entry) => writeProperty(...entry))
      .join('');
    return `<component type="${kind}" eid="p${index}" cid="${id ?? `p${index}`}" ${place} groupid="${group}"><settings>${settings}</settings></component>`;
  });
  const groups = group && `<qzgroup id="${group}" parent=""></qzgroup>`;
  return `<library version="1.0">${components.join('')}<qzGroupList>${groups}</qzGroupList></library>`;
}
