/** The document of a floor plan: what it holds, how it is read, where things lie in it, and what can be done to it. Nothing here needs a window. */
export { middleOfRect, type PlanPoint, type PlanRect, rectAround, rectHolds } from './floor-plan/boxes.ts';
export { floorPlanChanges } from './floor-plan/changes.ts';
export { fullOf, fullWith, type PlanCopies, planCopiesOf } from './floor-plan/copies.ts';
export {
  type FloorPlan,
  floorPlanForm,
  isBlank,
  isSelfContained,
  type PlanItem,
  type PlanLabel,
  type Room,
  readFloorPlan,
  storedFloorPlan,
  UNIT,
  withEdges,
  withoutEdges,
} from './floor-plan/document.ts';
export { blankFrame, GUTTER, MIN_FRAME_H, MIN_FRAME_W, settleFrame, U } from './floor-plan/frame.ts';
export {
  belongings,
  bounds,
  itemBox,
  MAGNET,
  magnet,
  nearestWall,
  openingEdge,
  openingOnWall,
  PLAN_GRID,
  planLabelBox,
  roomAt,
  roomContents,
  roomLabels,
  snap,
  stampPlace,
  type Wall,
  walls,
} from './floor-plan/geometry.ts';
export { type GivenPlan, keepPlanStyles, readGivenPlan, unknownStamps } from './floor-plan/given.ts';
export { MAX_ITEMS, MAX_LABELS, MAX_ROOMS, MIN_ROOM } from './floor-plan/limits.ts';
export { ROOM_TYPES, type RoomType, roomType } from './floor-plan/rooms.ts';
export { isCentred, isHinged, isOpening, itemSize, registerStamps, type Stamp, stampOf } from './floor-plan/stamps.ts';
