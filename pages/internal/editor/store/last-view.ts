import type { Box } from '#common/utils/geometry.ts';
import { readStored } from '#common/utils/storage.ts';

/** The zoom, and the place in the top left corner of the canvas; of a page with a size that in its middle, whatever stands beside it next time. */
export type ViewportPlace = [scale: number, x: number, y: number];

/** Under which name this machine remembers how a page was seen last. */
export const lastViewKey = (project = '', page = ''): string => `qzBoardView ${project} ${page}`;

export function lastViewOf(project?: string, page?: string): ViewportPlace | undefined {
  const numbers = readStored<ViewportPlace>(lastViewKey(project, page));
  return Array.isArray(numbers) && numbers.length === 3 && numbers.every(Number.isFinite) ? numbers : undefined;
}

/** All that the window could show of a page when it opens, before anything is laid out. One that was never seen here shows as a whole. */
export function firstViewport(project: string, page: string): Box {
  const [scale, x, y] = lastViewOf(project, page) ?? [Number.EPSILON, 0, 0];
  const [width, height] = [innerWidth / scale, innerHeight / scale];
  // The place may be that of the corner, or of the middle.
  return { x: x - width / 2, y: y - height / 2, width: 1.5 * width, height: 1.5 * height };
}
