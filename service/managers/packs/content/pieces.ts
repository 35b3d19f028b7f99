import { type ScreenRecord, screenId } from '#contract/records/SavedComponentRecord.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { linksBetween, type ScreenPart } from '#contract/screen-links.ts';

type Plain = string | number | boolean;
type Value = Plain | readonly (string | number)[] | Readonly<Record<string, Plain>>;

/** Left, top, width and height. */
export type PieceBox = readonly [x: number, y: number, width: number, height: number];

/** One component of the starting content: its kind, its box, and the properties in which it differs from a new one. */
export interface Piece {
  readonly kind: string;
  readonly box: PieceBox;
  readonly values: Readonly<Record<string, Value>>;
  /** The piece is a line from the corner of its box, by width and height, which may be negative. */
  readonly isLine?: boolean;
  /** What a connector calls it. */
  readonly id?: string;
  /** The name of the screen that it belongs to, where there are several. */
  readonly screen?: string;
}

export type Pieces = Piece | readonly Pieces[];

export const piece = (kind: string, box: PieceBox, values: Piece['values'] = {}): Piece => ({ kind, box, values });

export const listPieces = (pieces: Pieces): Piece[] => ('kind' in pieces ? [pieces] : pieces.flatMap(listPieces));

/** Moves pieces that were described at the origin. */
export const at = (dx: number, dy: number, ...pieces: Pieces[]): Piece[] =>
  listPieces(pieces).map((each) => {
    const [x, y, width, height] = each.box;
    return { ...each, box: [x + dx, y + dy, width, height] };
  });

/** One after the other, `step` apart. */
export const spreadAcross = <Item>(step: number, items: readonly Item[], draw: (item: Item, index: number) => Pieces): Piece[] =>
  items.flatMap((item, index) => at(index * step, 0, draw(item, index)));

export const spreadDown = <Item>(step: number, items: readonly Item[], draw: (item: Item, index: number) => Pieces): Piece[] =>
  items.flatMap((item, index) => at(0, index * step, draw(item, index)));

/** The screens of one flow side by side, by their names. */
export const screenFlow = (step: number, screens: Readonly<Record<string, Pieces>>): Piece[] =>
  spreadAcross(step, Object.entries(screens), ([screen, pieces]) => listPieces(pieces).map((each) => ({ ...each, screen })));

/** The screens of a flow, each from its own corner, and linked with the others. What stands between them is left out. */
export function screensOf(pieces: Pieces): ScreenRecord[] {
  const pieced = listPieces(pieces);
  const names = new Set(pieced.flatMap(({ screen }) => screen ?? []));
  const screens = Array.from(names, (name) => {
    const all = pieced.filter(({ screen }) => screen === name);
    const side = (axis: 0 | 1) => Math.min(...all.map(({ box }) => box[axis]));
    const [x, y] = [side(0), side(1)];
    const placed = at(-x, -y, all);
    const length = (axis: 0 | 1) => Math.max(...placed.map(({ box }) => box[axis] + box[axis === 0 ? 2 : 3]));
    return { name, pieces: placed, width: length(0), height: length(1) };
  });
  const links = linksBetween(screens.map(({ name, pieces }) => ({ name, parts: pieces.map(partOf) })));
  return screens.map(({ pieces, ...screen }, index) => {
    const linked = pieces.map((each, at) => {
      const to = links.find((link) => link.screen === index && link.part === at)?.to;
      return to === undefined ? each : { ...each, values: { ...each.values, link: `onclick:--:page:--:${screenId(to)}` } };
    });
    return { ...screen, data: writePieces(linked) };
  });
}

function partOf({ kind, box: [x, y, width, height], values: { text = '', fontClass = '' } }: Piece): ScreenPart {
  return { kind, x, y, width, height, text: String(text).replaceAll(/<[^>]*>/g, ' '), icon: String(fontClass) };
}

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
    const [x, y, width, height] = box.map(Math.round) as unknown as PieceBox;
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
