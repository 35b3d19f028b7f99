import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { distance, halfway, towards } from '#common/utils/points.ts';

/** A plain text on a path. */
export interface PathLabel {
  readonly id: string;
  /** Lasts as long as the label: an id, "_", and the `eid` of its path. */
  readonly cid: string;
  readonly text: string;
  /** The position on the path, in per cent of its length. */
  readonly percent: number;
}

/** The entries of a stored JSON list that are objects; a broken text has none. */
export function storedRecords(json: string): Record<string, unknown>[] {
  try {
    return (JSON.parse(json) as unknown[]).filter((entry) => typeof entry === 'object' && entry !== null) as never;
  } catch {
    return [];
  }
}

export function readLabels(json: string, eid: string): PathLabel[] {
  return storedRecords(json).map((record, index) => {
    const cid = `${String(record.cid ?? `label${index}`).split('_')[0]}_${eid}`;
    return { ...record, id: cid, cid, text: String(record.text ?? ''), percent: Number(record.percent) || 0 };
  });
}

/** The position along a path, in per cent with two decimals, that is nearest to a point. Of equals the first counts. */
export function nearestPercent(pathData: string, point: Point): number {
  const path = measured(pathData);
  const whole = path.getTotalLength();
  // A very long path would hold up the pointer.
  const step = Math.max(1, whole / 2000);
  let best = { away: Number.POSITIVE_INFINITY, percent: 0 };
  for (let length = 0; length < whole; length += step) {
    const away = distance(path.getPointAtLength(length), point);
    if (away < best.away) best = { away, percent: (length / whole) * 100 };
  }
  return Number(best.percent.toFixed(2));
}

/** The boxes that the labels take, written in this CSS `font`. */
export function labelBoxes(pathData: string, labels: readonly PathLabel[], font: string, fontSize: number): Box[] {
  const path = measured(pathData);
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  ruler.font = font;
  return labels.map(({ text, percent }) => {
    const { x, y } = path.getPointAtLength((path.getTotalLength() * percent) / 100);
    const lines = text.split('\n');
    const width = Math.max(...lines.map((line) => ruler?.measureText(line).width ?? 0)) + 12;
    const height = lines.length * fontSize * 1.3 + 4;
    return { x: x - width / 2, y: y - height / 2, width, height };
  });
}

/** A CSS clip path that leaves out what lies behind the labels. */
export function aroundLabels(boxes: readonly Box[]): string {
  const holes = boxes.map(({ x, y, width, height }) => `M${x} ${y}h${width}v${height}h${-width}z`);
  return `path(evenodd, "M-1e5 -1e5h2e5v2e5h-2e5z${holes.join('')}")`;
}

/**
 * The place for the handle of a straight piece of a line: its middle, or the nearest place that leaves the words of the labels free. Where
 * they cover the whole piece, it lies beneath them.
 */
export function placeBeside(boxes: readonly Box[], start: Point, end: Point): Point {
  const middle = halfway(start, end);
  const coverOf = ({ x, y }: Point) =>
    boxes.find((box) => areOverlapping(box, { x: x - room, y: y - room, width: 2 * room, height: 2 * room }));
  const cover = coverOf(middle);
  if (!cover) return middle;
  for (let away = 1; away < distance(start, end) / 2 - 2 * room; away++) {
    const free = [end, start].map((to) => towards(middle, to, away)).find((place) => !coverOf(place));
    if (free) return free;
  }
  return { x: middle.x, y: cover.y + cover.height + room };
}

/** How far a handle reaches, in page units. */
const room = 7;

let ruler: OffscreenCanvasRenderingContext2D | undefined;

function measured(pathData: string): SVGPathElement {
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', pathData);
  return path;
}
