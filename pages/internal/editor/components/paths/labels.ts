import type { Point } from '#common/utils/geometry.ts';
import { distance } from '#common/utils/points.ts';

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

/** A CSS clip path that leaves out what lies behind the labels, written in this CSS `font`. */
export function aroundLabels(pathData: string, labels: readonly PathLabel[], font: string, fontSize: number): string {
  const path = measured(pathData);
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  ruler.font = font;
  const holes = labels.map(({ text, percent }) => {
    const { x, y } = path.getPointAtLength((path.getTotalLength() * percent) / 100);
    const lines = text.split('\n');
    const width = Math.max(...lines.map((line) => ruler?.measureText(line).width ?? 0)) + 12;
    const height = lines.length * fontSize * 1.3 + 4;
    return `M${x - width / 2} ${y - height / 2}h${width}v${height}h${-width}z`;
  });
  return `path(evenodd, "M-1e5 -1e5h2e5v2e5h-2e5z${holes.join('')}")`;
}

let ruler: OffscreenCanvasRenderingContext2D | undefined;

function measured(pathData: string): SVGPathElement {
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', pathData);
  return path;
}
