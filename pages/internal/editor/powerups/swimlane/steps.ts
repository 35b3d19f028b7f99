import { type Box, holds } from '#common/utils/geometry.ts';
import { heightsIn, type Lane } from '#contract/powerups/swimlane.ts';
import { outerBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { carriedWith, itemsOver, liesMostlyIn, markedOn } from '../../model/riding.ts';
import type { QZ_Swimlane_ID } from './QZ_Swimlane_ID.ts';

interface LaneSteps {
  /** Where the lane began. */
  readonly y: number;
  readonly steps: readonly QZ_Component[];
}

/** What goes with each lane, by the id of that. What reaches over several lanes lies on none. */
export function stepsByLane(swimlane: QZ_Swimlane_ID, rows: readonly Lane[]): Map<string, LaneSteps> {
  const { onPage: page } = swimlane;
  if (!page) return new Map();
  const items = itemsOver(swimlane);
  const marks = [...markedOn(page)].flatMap(([mark, ground]) => (ground === swimlane ? mark : []));
  const stepsOf = (lane: Box) => [
    ...carriedWith(
      page,
      items.filter((item) => liesMostlyIn(outerBox(item), lane)),
    ),
    ...marks.filter((mark) => holds(lane, { width: 0, height: 0, ...(mark.tip?.() ?? mark) })),
  ];
  return new Map(lanesOf(swimlane, rows).map(([id, lane]) => [id, { y: lane.y, steps: stepsOf(lane) }]));
}

/** Moves what lay on a lane as far as that has moved, and what lay on one that is gone below the others. Call it inside an edit. */
export function followLanes(swimlane: QZ_Swimlane_ID, rows: readonly Lane[], before: ReadonlyMap<string, LaneSteps>): void {
  const now = new Map(lanesOf(swimlane, rows));
  const foot = swimlane.y + swimlane.height;
  for (const [id, { y, steps }] of before) {
    const by = (now.get(id)?.y ?? foot) - y;
    if (by !== 0) for (const step of steps) step.moveBy(0, by);
  }
}

function lanesOf(swimlane: QZ_Swimlane_ID, rows: readonly Lane[]): [id: string, Box][] {
  const { x, width, height } = swimlane;
  let foot = swimlane.y;
  const heights = heightsIn(rows, height);
  return rows.map(({ id }, index) => {
    const lane = { x, y: foot, width, height: heights[index] ?? 0 };
    foot += lane.height;
    return [id, lane];
  });
}
