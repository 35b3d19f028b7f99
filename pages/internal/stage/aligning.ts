import type { Box } from '#common/utils/geometry.ts';

/** The lines of a box: along which axis each lies, and at which share of the box. */
export const alignmentLines = {
  left: { axis: 'x', share: 0 },
  center: { axis: 'x', share: 0.5 },
  right: { axis: 'x', share: 1 },
  top: { axis: 'y', share: 0 },
  middle: { axis: 'y', share: 0.5 },
  bottom: { axis: 'y', share: 1 },
} as const;
export type AlignmentLine = keyof typeof alignmentLines;

export const sizes = { x: 'width', y: 'height' } as const;

/** The place on its axis at which a box has this line in common with another one. */
export function alignedPlace(line: AlignmentLine, box: Readonly<Box>, within: Readonly<Box>): number {
  const { axis, share } = alignmentLines[line];
  return within[axis] + (within[sizes[axis]] - box[sizes[axis]]) * share;
}

/** The places at which the boxes, in this order, have the same gap between neighbours, from the start of a stretch to its end. */
export function spread(boxes: readonly Readonly<Box>[], axis: 'x' | 'y', from: number, to: number): number[] {
  const size = sizes[axis];
  const gap = (to - from - boxes.reduce((sum, box) => sum + box[size], 0)) / (boxes.length - 1);
  let next = from;
  return boxes.map((box) => {
    const place = next;
    next += box[size] + gap;
    return place;
  });
}
