import type { Box, Point } from '#common/utils/geometry.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';

type Picture = Pick<HTMLVideoElement, 'videoWidth' | 'videoHeight' | 'clientWidth' | 'clientHeight'>;

/** A drag that is smaller is a slip. In screen pixels. */
const leastDrag = 8;

/** Converts a drag over a shared screen into the region that it covers, in the picture's own pixels. */
export function draggedRegion(drag: Box, { videoWidth, videoHeight, clientWidth, clientHeight }: Picture): Box | undefined {
  const scale = Math.min(clientWidth / videoWidth, clientHeight / videoHeight);
  const [left, top] = [(clientWidth - videoWidth * scale) / 2, (clientHeight - videoHeight * scale) / 2];
  const [x, y] = [Math.max(drag.x, left), Math.max(drag.y, top)];
  const [width, height] = [Math.min(drag.x + drag.width, clientWidth - left) - x, Math.min(drag.y + drag.height, clientHeight - top) - y];
  if (!(width >= leastDrag && height >= leastDrag)) return undefined;
  const size = (length: number) => Math.max(1, Math.round(length / scale));
  return { x: Math.round((x - left) / scale), y: Math.round((y - top) / scale), width: size(width), height: size(height) };
}

/**
 * The places of new clips: beside what is in view, or in free space. On a page that is full they lie in the middle, each a little further.
 */
export class DropSpots {
  private dropCount = 0;

  constructor(private readonly editor: EditorController) {}

  async next(width: number, height: number): Promise<Point> {
    const list = await this.editor.use('componentList');
    const find = () =>
      qz_main.IDEAMODE ? list?.getFinalOffsets(width, height) : list?.findAvailableViewportSpace(list.getInitOffsets(), width, height);
    const free = list?.findRightOfVisibleComponent(width, height) ?? find();
    if (free) return { x: Math.round(free.offsetXPos), y: Math.round(free.offsetYPos) };
    const seen = this.editor.areaAround(0);
    const step = 40 * (this.dropCount++ % 5);
    // Only a board goes on before its corner.
    const along = (start: number, free: number) => Math.round(Math.max(qz_main.IDEAMODE ? -Infinity : 0, start + free / 2) + step);
    return { x: along(seen.x, seen.width - width), y: along(seen.y, seen.height - height) };
  }
}
