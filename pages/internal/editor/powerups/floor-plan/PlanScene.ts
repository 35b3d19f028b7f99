/*
 * Answers what a stage asks about a floor plan: what lies at a point, which box and elements a
 * thing has, and which words can be written. `show` comes first: it stores the plan, empties the
 * cache of things and has the view draw, which hands back the plates of the room names. Picking,
 * writing and the name handle then work from that plan and those plates, so a changed plan has to
 * be shown again. Plans and plates are in grid units, the stage's points and boxes in pixels, and
 * `U` converts between them.
 */
import { nothing, svg } from 'lit';
import type { Box, Point } from '#common/utils/geometry.ts';
import {
  belongings,
  type FloorPlan,
  floorPlanChanges,
  isOpening,
  itemBox,
  itemSize,
  type PlanItem,
  type PlanLabel,
  type PlanRect,
  planCopiesOf,
  planLabelBox,
  type Room,
  rectHolds,
  roomType,
  stampOf,
  U,
} from '#contract/powerups/floor-plan.ts';
import { clipTags } from '#stage/clip-tags.ts';
import { handleSize } from '#stage/handles.ts';
import type { Gesture, ScreenPoint } from '#stage/run-gesture.ts';
import type { Press, Scene, Thing, Words } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import type { Side } from '#stage/sides.ts';
import type { Plate } from './drawing/labels.ts';
import { type FloorPlanLook, fontSizeOf, themeOf, wallWidth } from './drawing/look.ts';
import { dragName, dragPlan, pullPlan } from './gestures.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

/** The component, which draws the plan. */
export type PlanView = Pick<QZ_FloorPlan_ID, 'drawPlan' | 'canvas' | 'frame' | 'look'>;

const inPixels = ({ x, y, w, h }: Readonly<PlanRect>): Box => ({ x: x * U, y: y * U, width: w * U, height: h * U });

/** A plan as a stage sees it. Its places are pixels, `U` to a grid unit; all boxes are upright, also those of furniture that was turned. */
export class PlanScene implements Scene<FloorPlan> {
  readonly edits = floorPlanChanges;
  readonly clipTag = clipTags.QZ_FloorPlan_ID;
  readonly isUpright = true;
  readonly keepsSizes = true;
  readonly needsDoubleClick = true;
  readonly pastesAtPointer = true;
  /** Half a grid unit. */
  readonly stride = U / 2;
  /**
   * Handed to the view by `show`, so a new value takes effect with the next drawing.
   */
  written: string | undefined;
  plan: FloorPlan | undefined;
  /**
   * A plate's `x` and `y` are its middle and `w` and `h` its full size, in grid units. The list is
   * replaced with each `show`.
   */
  private plates: readonly Plate[] = [];
  private readonly things = new Map<string, Thing | undefined>();

  constructor(
    private readonly view: PlanView,
    readonly keys: NonNullable<Scene<FloorPlan>['keys']> = {},
  ) {}

  get ground(): Box {
    return inPixels(this.view.frame);
  }

  show(plan: FloorPlan): void {
    this.plan = plan;
    this.things.clear();
    this.plates = this.view.drawPlan(plan, this.written);
  }

  get units(): string {
    return this.view.look.units;
  }

  find(id: string): Thing | undefined {
    // `has` is asked because `undefined` is stored too: an id that names nothing is looked up once
    // per shown plan.
    if (!this.things.has(id)) this.things.set(id, this.thingOf(id));
    return this.things.get(id);
  }

  roomOf = (id: string): Room | undefined => this.plan?.rooms.find((room) => room.id === id);
  itemOf = (id: string): PlanItem | undefined => this.plan?.items.find((item) => item.id === id);
  labelOf = (id: string): PlanLabel | undefined => this.plan?.labels.find((label) => label.id === id);

  childrenOf(id?: string): readonly Thing[] {
    // Nothing is nested: with an id, or before the first `show`, the lists fall back to empty. The
    // order is the reverse of the preference in `pick`, with labels last.
    const { rooms = [], items = [], labels = [] } = (id === undefined && this.plan) || {};
    return [...rooms, ...items.filter(isInWall), ...items.filter((item) => !isInWall(item)), ...labels].flatMap(
      (each) => this.find(each.id) ?? [],
    );
  }

  /** The name of a room counts as the room, also where it stands beside it. */
  pick({ x, y }: Point, tolerance: number): readonly Thing[] {
    const { plan, plates } = this;
    if (!plan) return [];
    const [at, slack] = [{ x: x / U, y: y / U }, tolerance / U];
    // The box grows by the slack on every side: 4 units wide with a slack of 0.5 becomes 5 wide.
    const isHit = (box: PlanRect) => rectHolds({ x: box.x - slack, y: box.y - slack, w: box.w + 2 * slack, h: box.h + 2 * slack }, at);
    const isItemHit = (item: PlanItem) => isHit(itemBox(plan, item)) || (isInWall(item) && isHit(this.gapOf(plan, item)));
    // Smaller things win over what they lie on, and within a kind the later entry wins. Rooms are
    // tried exactly first and with slack only afterwards; otherwise a point just inside one room
    // could go to its neighbour, whose widened box also holds it.
    const hit =
      plan.labels.findLast((label) => isHit(planLabelBox(label))) ??
      plates.findLast(({ x, y, w, h, isOutside }) => isOutside && isHit({ x: x - w / 2, y: y - h / 2, w, h })) ??
      plan.items.findLast((item) => !isInWall(item) && isItemHit(item)) ??
      plan.items.findLast((item) => isInWall(item) && isItemHit(item)) ??
      plan.rooms.findLast((room) => rectHolds(room, at)) ??
      plan.rooms.findLast(isHit);
    const thing = hit && this.find(hit.id);
    return thing ? [thing] : [];
  }

  /** A door is taken by the whole thickness of its wall, also on the side to which it does not open. */
  private gapOf(plan: FloorPlan, item: PlanItem): PlanRect {
    const [{ w }, thick] = [itemSize(plan, item), wallWidth(this.view.look) / U];
    // `w` runs along the wall, and the thickness is split evenly over the wall's line. With `r` 90
    // the wall is upright: at `x` 3 and a thickness of 0.4 the box reaches from 2.8 to 3.2.
    return item.r === 90 ? { x: item.x - thick / 2, y: item.y, w: thick, h: w } : { x: item.x, y: item.y - thick / 2, w, h: thick };
  }

  /** A room moves with all that belongs to it. */
  elementOf(id: string): readonly SVGElement[] {
    const { plan, view } = this;
    const room = this.roomOf(id);
    // An item or a label has just its own elements; only a room gathers those of others.
    if (!plan || !room) return view.canvas.elementsOf(id);
    const { items, labels } = belongings(
      plan,
      room,
      plan.rooms.filter((other) => other !== room),
    );
    return [room, ...items, ...labels].flatMap((each) => view.canvas.elementsOf(each.id));
  }

  /** The name of the selected room has a handle of its own: anywhere else on it, the room is taken. */
  marks({ selection, view, writing }: Stage<FloorPlan>): unknown {
    const [id = '', other] = selection.ids;
    // The handle needs exactly one selected thing, a room with a plate, and no writing in
    // progress.
    const plate = other === undefined && writing.id === undefined && this.roomOf(id) ? this.plateOf(id) : undefined;
    if (!plate) return nothing;
    const size = view.px(handleSize / 2);
    // The circle's centre lies one radius left of the plate, so it touches the plate's edge
    // without covering the name. `press` reads the id back from `data-name-of`.
    return svg`<circle class="stage-handle plan-grip" data-name-of=${id} cx=${(plate.x - plate.w / 2) * U - size} cy=${plate.y * U} r=${size}><title>Move the name</title></circle>`;
  }

  press({ target }: PointerEvent, at: Point, stage: Stage<FloorPlan>): Press | undefined {
    const id = target instanceof SVGElement ? target.dataset.nameOf : undefined;
    const plate = id === undefined ? undefined : this.plateOf(id);
    // Without a plate the answer is `undefined`. The drag itself is created only when `start` is
    // called.
    return plate && { start: () => dragName(stage, plate, at) };
  }

  private plateOf(id: string): Plate | undefined {
    return this.plates.find((plate) => plate.id === id);
  }

  /** A room is selected alone. */
  together(ids: readonly string[]): readonly string[] {
    // Rooms drop out as soon as something else is among the ids: a room and two chairs give the
    // two chairs, while two rooms give the first. An empty list stays empty.
    const others = ids.filter((id) => !this.roomOf(id));
    return others.length > 0 ? others : ids.slice(0, 1);
  }

  drag(from: ScreenPoint, stage: Stage<FloorPlan>): Gesture {
    return dragPlan(stage, this, from);
  }

  pull(from: ScreenPoint, side: Side, stage: Stage<FloorPlan>): Gesture | undefined {
    return pullPlan(stage, this, from, side);
  }

  /** A door keeps to its wall: only the arrows along that move it. */
  step([id = '', other]: readonly string[], x: number): boolean {
    const item = other === undefined ? this.itemOf(id) : undefined;
    // True for an arrow across the wall: with `r` 90 the wall is upright, so a sideways step (`x`
    // not 0) gives true and an up or down step false. Otherwise it is the other way round.
    // Furniture, rooms and several ids give false.
    return item !== undefined && isInWall(item) && (item.r === 90) === (x !== 0);
  }

  wordsOf(id: string): Words | undefined {
    const [label, room] = [this.labelOf(id), this.roomOf(id)];
    const lettering = letteringOf(this.view.look);
    if (label)
      return {
        text: label.text,
        isLine: true,
        isTakenBack: true,
        style: `${lettering}; width: max-content; min-width: 100%; height: 100%`,
      };
    const plate = this.plateOf(id);
    if (!room || !plate) return undefined;
    // Between 90 and 220 pixels: a room 80 wide gives 90, one 200 wide gives 184, one 300 wide
    // gives 220.
    const width = Math.max(90, Math.min(room.w * U - 16, 220));
    // Measured from the room's corner and centred on the plate. The 12 is half the line height of
    // 24 in `letteringOf`, so the two must change together.
    const place = `position: absolute; left: ${(plate.x - room.x) * U - width / 2}px; top: ${(plate.y - room.y) * U - 12}px; width: ${width}px`;
    return { text: room.label, isLine: true, isTakenBack: true, style: `${lettering}; ${place}; font-weight: 600; text-align: center` };
  }

  isOnWords(id: string, { x, y }: Point): boolean {
    const plate = this.plateOf(id);
    // Without a plate, as for a label, every point counts as on the words.
    return !plate || (Math.abs(x / U - plate.x) <= plate.w / 2 && Math.abs(y / U - plate.y) <= plate.h / 2);
  }

  /** All of it: what stands in a room goes along with that, and doors with its walls. */
  recordOf(plan: FloorPlan): object {
    return plan;
  }

  copy(plan: FloorPlan, ids: readonly string[]): object {
    // When there is nothing to copy the result is an empty object, never `undefined`.
    return planCopiesOf(plan, ids) ?? {};
  }

  private thingOf(id: string): Thing | undefined {
    const { plan } = this;
    const [room, item, label] = [this.roomOf(id), this.itemOf(id), this.labelOf(id)];
    if (room) return { ...upright(room), id, label: roomType(room.type).label, name: room.label, icon: 'square' };
    if (label)
      return { ...upright(planLabelBox(label)), id, label: 'Label', words: label.text, icon: 'letter-t', isNameless: true, sides: [] };
    if (!plan || !item) return undefined;
    // An asset without a stamp entry shows its raw key as its label.
    const thing = { ...upright(itemBox(plan, item)), id, label: stampOf(plan, item.asset)?.label ?? item.asset, isNameless: true };
    if (!isInWall(item)) return { ...thing, icon: 'armchair' };
    // The sides are the two ends along the wall, so pulling concerns an opening's length and not
    // its depth.
    return {
      ...thing,
      icon: item.asset.startsWith('door') ? 'door-exit' : 'app-window',
      sides: item.r === 90 ? ['NN', 'SS'] : ['WW', 'EE'],
    };
  }
}

const isInWall = ({ asset }: PlanItem) => isOpening(asset);
const upright = (box: Readonly<PlanRect>) => ({ ...inPixels(box), angle: 0 });

const letteringOf = (look: FloorPlanLook) =>
  `font-size: ${fontSizeOf(look)}px; line-height: 24px; color: ${themeOf(look.theme).label}; background: ${themeOf(look.theme).bg}`;
