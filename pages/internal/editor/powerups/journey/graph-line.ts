import { type JourneySection, type JourneyStage, levelOf } from '#contract/powerups/journey.ts';

/** The side of a face, the room of a level, and the room above the first one, in pixels. */
const faces = { small: 20, medium: 28, large: 40 } as const;
const between = 12;
export const graphEdge = 10;

export const faceSize = ({ graphsize }: JourneySection): number => faces[graphsize ?? 'medium'] ?? faces.medium;
export const levelHeight = (section: JourneySection): number => faceSize(section) + between;

export interface GraphPoint {
  readonly x: number;
  readonly y: number;
}

/** The middle of the chosen face of each stage, from the corner of the first cell. */
export function graphPoints(section: JourneySection, stages: readonly JourneyStage[], width: number): GraphPoint[] {
  if (!section.graphs?.length) return [];
  const height = levelHeight(section);
  return stages.map(({ id }, index) => ({
    x: (index + 0.5) * width,
    y: graphEdge + (levelOf(section, section.items[id]) + 0.5) * height,
  }));
}

/** The path of a graph through all points from left to right. */
export function graphPath(points: readonly GraphPoint[], line: JourneySection['graphline']): string {
  const segments = points.slice(1).map((end, index) => {
    const start = points[index] as GraphPoint;
    return line === 'curve' ? drawCurve(start.x, start.y, end.x, end.y) : `M${start.x},${start.y} L${end.x},${end.y}`;
  });
  // One path, so that its dashes go on over the points.
  return segments.map((segment, index) => (index === 0 ? segment : segment.replace(/^M\S+ /, ''))).join(' ');
}

/** A curve that is steep between the levels, and level for a short way at both ends. */
export function drawCurve(startX: number, startY: number, endX: number, endY: number): string {
  const across = endX - startX;
  const lead = 0.05 * Math.abs(across);
  const controls = `C${startX + 0.66 * across},${startY} ${startX + 0.33 * across},${endY} ${endX - lead},${endY}`;
  return `M${startX},${startY} L${startX + lead},${startY} ${controls} L${endX},${endY}`;
}
