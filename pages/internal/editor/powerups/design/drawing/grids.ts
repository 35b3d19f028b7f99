import { rounded } from '#contract/powerups/design/fields.ts';
import { type DesignRect, type ElementOf, guid } from '#contract/powerups/design.ts';

/** A layout of pictures, whose cells are shares of its area. */
export interface PictureGrid {
  readonly cells: readonly (Readonly<DesignRect> & { readonly rot?: number })[];
  /** A factor on the gutter. */
  readonly gap?: number;
  readonly collage?: boolean;
  readonly comic?: boolean;
  /** The shape that cuts each picture. */
  readonly mask?: string;
  /** The radius of the corners, as a share of the area's shorter side. */
  readonly round?: number;
}

export type GridPicture = Omit<ElementOf<'image'>, 'id'>;

/** The empty places for pictures of a grid, in one group. */
export function gridEls(grid: PictureGrid, area: DesignRect, gutter: number): GridPicture[] {
  const [g, side, gap] = [guid(), Math.min(area.w, area.h), grid.collage ? 0 : gutter * (grid.gap ?? 1)];
  return grid.cells.map((cell) => {
    const inner = { left: cell.x > 0.001, top: cell.y > 0.001, right: cell.x + cell.w < 0.999, bottom: cell.y + cell.h < 0.999 };
    const half = (isInner: boolean) => (isInner ? gap / 2 : 0);
    const box = {
      x: rounded(area.x + cell.x * area.w + half(inner.left)),
      y: rounded(area.y + cell.y * area.h + half(inner.top)),
      w: rounded(cell.w * area.w - half(inner.left) - half(inner.right)),
      h: rounded(cell.h * area.h - half(inner.top) - half(inner.bottom)),
    };
    return { type: 'image', g, ...box, ...lookOf(grid, cell.rot, side, box) };
  });
}

function lookOf(
  { comic, collage, mask, round = 0.01 }: PictureGrid,
  rot: number | undefined,
  side: number,
  box: DesignRect,
): Partial<GridPicture> {
  if (comic) return { stroke: '#111111', sw: Math.max(2, Math.round(side * 0.006)) };
  if (collage) {
    const shadow = { x: 0, y: Math.round(side * 0.01), blur: Math.round(side * 0.03), color: '#000000', op: 0.22 };
    return { stroke: '#ffffff', sw: Math.max(3, Math.round(side * 0.014)), shadow, ...(rot && { rot }) };
  }
  if (mask) {
    const length = Math.min(box.w, box.h);
    return { mask, x: rounded(box.x + (box.w - length) / 2), y: rounded(box.y + (box.h - length) / 2), w: length, h: length };
  }
  return round === 0 ? {} : { radius: Math.round(side * round) };
}
