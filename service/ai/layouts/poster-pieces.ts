/*
 * Turns a laid-out page into a flat list of board components that starts with the ground and keeps
 * the order of the elements. The type of an element decides its component, and an image also by
 * whether it is a logo of the brand; a table is split into one text per cell. Shapes, maps and
 * codes give no component. Words are HTML-encoded on the way.
 */
import { htmlEncode } from '#contract/markup.ts';
import { type DesignElement, type DesignPage, type ElementOf, fillColor } from '#contract/powerups/design.ts';
import type { Brand, BrandPicture } from './brand.ts';
import type { FramePiece } from './frame-lines.ts';

/** The page of a design as components of a board, with its ground as the lowest. */
export function piecesOfPoster({ w, h, bg, els }: DesignPage, brand?: Brand): FramePiece[] {
  const ground = { t: 'QZ_Rectangle2', x: 0, y: 0, w, h, text: '', fc: [fillColor(bg)], bw: [0], br: [0] };
  return [ground, ...els.flatMap((element) => pieceOf(element, brand))];
}

function pieceOf(element: DesignElement, brand: Brand | undefined): FramePiece[] {
  const { x, y, w, h } = element;
  // An image counts as a logo when its src equals the url of one of the brand's two logos. It is
  // then drawn by the id of that picture; other images become empty slots that show their prompt.
  const logo = element.type === 'image' && [brand?.logo, brand?.logoDark].find((each) => each && each.url === element.src);
  if (logo) return [logoPiece(logo, { x, y, w, h })];
  if (element.type === 'image') return [pictureSlot({ x, y, w, h }, element.prompt ?? '')];
  if (element.type === 'table') return tablePieces(element, brand);
  if (element.type !== 'text') return [];
  const { text, size, weight = 400, color, align = 'left', lh, bg } = element;
  const look = {
    text: htmlEncode(text),
    fontSize: size,
    fontColor: color,
    fw: weight >= 600 ? 'bold' : 'normal',
    ...fontOf(element, brand),
  };
  if (!bg) return [{ t: 'QZ_Text', x, y, w, h, ...look, textAlign: align, lh }];
  const { pad = 0, radius = 0 } = bg;
  // The box of the words grows into that of the plate: with a pad of 10, x 100 and w 200 become 90
  // and 220, while y 50 and h 40 become 44 and 52.
  const plate = { x: x - pad, y: y - pad * 0.6, w: w + 2 * pad, h: h + 1.2 * pad };
  return [{ t: 'QZ_Button2', ...plate, ...look, fc: [fillColor(bg.color)], bw: [0], br: [radius] }];
}

/** Each cell of two columns by itself, the last ones against the right edge. */
function tablePieces({ x, y, w, h, rows, widths: [first = 0.5] = [], size, color, font }: ElementOf<'table'>, brand?: Brand): FramePiece[] {
  // Rows share the height evenly, so 3 rows in a table 120 high are 40 each. Without rows the
  // result of the division is not used, as there is no cell to place.
  const row = h / rows.length;
  return rows.flatMap((cells, index) =>
    cells.map((text, column): FramePiece => {
      // A lone cell is both first and last, and stays at the left.
      const isLast = column > 0 && column === cells.length - 1;
      const look = { fontSize: size, fontColor: color, textAlign: isLast ? 'right' : 'left', lh: 1.25, ...fontOf({ font }, brand) };
      const [left, width] = column === 0 ? [x, w * first] : [x + w * first, w * (1 - first)];
      return { t: 'QZ_Text', x: left, y: y + index * row, w: width, h: row, text: htmlEncode(text), ...look };
    }),
  );
}

/** The usual font of a board is another than that of a design. */
const fontOf = ({ font }: { font?: string }, brand: Brand | undefined) => (brand?.headingFont || brand?.bodyFont ? { fontType: font } : {});

export const logoPiece = ({ id }: BrandPicture, box: { x: number; y: number; w: number; h: number }): FramePiece => ({
  t: 'QZ_ImageComp',
  ...box,
  iid: id,
});

/** A box for a picture that says what it would show. */
export const pictureSlot = (box: { x: number; y: number; w: number; h: number }, shows: string): FramePiece => ({
  t: 'QZ_ImageComp',
  ...box,
  iid: '',
  text: htmlEncode(shows),
  showAltText: true,
});
