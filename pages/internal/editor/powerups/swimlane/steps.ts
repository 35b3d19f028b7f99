import type { Box } from '#common/utils/geometry.ts';
import { heightsIn, type Lane } from '#contract/powerups/swimlane.ts';
import { liesMostlyIn, rootGroupOf } from '../../components/sections/holding.ts';
import { moveWithContents } from '../../components/sections/make-room.ts';
import { outerBox } from '../../model/box-around.ts';
import { isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Swimlane_ID } from './QZ_Swimlane_ID.ts';

interface LaneSteps {
  /** Where the lane began. */
  readonly y: number;
  readonly steps: readonly Owner[];
}

/** What lies on each lane, by the id of that. What reaches over several lanes lies on none. */
export function stepsByLane(swimlane: QZ_Swimlane_ID, rows: readonly Lane[]): Map<string, LaneSteps> {
  const { onPage } = swimlane;
  const all = onPage?.childComponents.data ?? [];
  const own = rootGroupOf(swimlane);
  const above = all.slice(all.indexOf(swimlane) + 1).filter(({ CONNECTOR }) => !CONNECTOR);
  const items = [...new Set(above.map((each) => (rootGroupOf(each) === own ? each : (rootGroupOf(each) ?? each))))];
  const free = (onPage?.frames?.withoutContents(items) ?? items).filter((item) => !isLocked(item));
  const lieIn = (lane: Box) => free.filter((item) => liesMostlyIn(outerBox(item), lane));
  return new Map(lanesOf(swimlane, rows).map(([id, lane]) => [id, { y: lane.y, steps: lieIn(lane) }]));
}

/** Moves what lay on a lane as far as that has moved. Call it inside an edit. */
export function followLanes(swimlane: QZ_Swimlane_ID, rows: readonly Lane[], before: ReadonlyMap<string, LaneSteps>): void {
  const { onPage } = swimlane;
  for (const [id, { y }] of lanesOf(swimlane, rows)) {
    const old = before.get(id);
    if (onPage && old && old.y !== y) moveWithContents(onPage, old.steps, 'y', y - old.y);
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
