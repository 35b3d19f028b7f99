import type { Box } from '#common/utils/geometry.ts';
import { type AlignmentLine, alignedPlace, alignmentLines, sizes, spread } from './aligning.ts';
import { boxAround, uprightBox } from './boxes.ts';
import { placement } from './Held.ts';
import { grain } from './moving.ts';
import type { Flag, OrderStep, SceneEdits, Thing } from './Scene.ts';
import { isMovable } from './Selection.ts';
import type { Stage } from './Stage.ts';
import { withNext } from './with-next.ts';

/** Things that move as one, and the box around them. */
interface Block {
  readonly things: readonly Thing[];
  readonly box: Box;
}

/** The commands of keys, menus and bars for the selection. Each is one undo step, and leaves alone what is locked. */
export class Commands<Document> {
  constructor(private readonly stage: Stage<Document>) {}

  /** One thing, or one group, is put in line with the ground; several with the box around them. */
  align(line: AlignmentLine): void {
    this.stage.catchUp();
    const { scene, selection } = this.stage;
    // All members of the open group are that group.
    const blocks = this.blocksOf(selection.wholeGroup ?? selection.ids);
    const whole = blocks.length === 1 ? (scene.alignedTo ?? scene.ground) : boxAround(blocks.map(({ box }) => box));
    this.arrange(
      blocks,
      alignmentLines[line].axis,
      blocks.map(({ box }) => alignedPlace(line, box, whole)),
      grain,
    );
  }

  /** Whether there are more than two things: between two there is nothing to distribute. */
  get canDistribute(): boolean {
    return this.blocksOf(this.stage.selection.ids).length > 2;
  }

  /** Leaves the same gap between neighbours; the outer two stay. */
  distribute(axis: 'x' | 'y'): void {
    this.stage.catchUp();
    const blocks = this.blocksOf(this.stage.selection.ids).sort((one, other) => one.box[axis] - other.box[axis]);
    const [first, last] = [blocks[0]?.box, blocks.at(-1)?.box];
    if (!first || !last || blocks.length < 3) return;
    const boxes = blocks.map(({ box }) => box);
    this.arrange(blocks, axis, spread(boxes, axis, first[axis], last[axis] + last[sizes[axis]]));
  }

  /** The place and size of all that is selected; what is left out or makes no sense stays. */
  setBox(box: Partial<Box>): void {
    const { stage } = this;
    stage.catchUp();
    const { parts, box: present } = stage.selection;
    if (!present || !this.canPlace) return;
    const length = (given: number | undefined, old: number) => (given !== undefined && given > 0 ? given : old);
    const place = (given: number | undefined, old: number) => (Number.isFinite(given) ? (given as number) : old);
    stage.hold(parts.map(({ id }) => id)).carry(present, {
      x: place(box.x, present.x),
      y: place(box.y, present.y),
      angle: present.angle,
      width: length(box.width, present.width),
      height: length(box.height, present.height),
    });
    stage.letGo(true);
  }

  /** Whether the place and size of the selection can be typed. */
  get canPlace(): boolean {
    const { parts, movable } = this.stage.selection;
    return movable.length > 0 && !parts.some(({ isLocked }) => isLocked);
  }

  setAngle(angle: number): void {
    const { stage } = this;
    stage.catchUp();
    const { parts, box } = stage.selection;
    if (!box || parts.length !== 1 || !this.canPlace) return;
    stage.hold(parts.map(({ id }) => id)).carry(box, { ...box, angle });
    stage.letGo(true);
  }

  group(): void {
    const { selection, scene } = this.stage;
    const { parts } = selection;
    if (!scene.edits.group || parts.length < 2) return;
    this.stage.change('group', { ids: selection.ids });
    selection.openGroup = undefined;
    selection.select(parts.map(({ id }) => id));
  }

  /** The members are free, and nothing is selected: a frame around them would look like the group's. */
  ungroup(): void {
    const { selection, scene } = this.stage;
    if (!scene.edits.ungroup || !this.hasGroups) return;
    this.stage.change('ungroup', { ids: selection.ids });
    selection.openGroup = undefined;
    selection.select([]);
  }

  get hasGroups(): boolean {
    const { selection, scene } = this.stage;
    const isMember = ({ parent }: Thing) => parent !== undefined && scene.find(parent)?.isGroup === true;
    return selection.things.some((thing) => thing.isGroup || isMember(thing));
  }

  order(how: OrderStep): void {
    const { ids } = this.stage.selection;
    if (ids.length > 0) this.stage.change('order', { ids, how });
  }

  delete(ids = this.stage.selection.ids): void {
    if (ids.length > 0) this.stage.change('delete', { ids });
  }

  /** The copies lie beside their originals, and are selected. */
  duplicate(): void {
    const { clipboard } = this.stage;
    const copies = clipboard.copies;
    if (copies) clipboard.insert(copies);
  }

  /** What is hidden is not selected any more. */
  setFlag(flag: Flag, on: boolean, ids = this.stage.selection.ids): void {
    const { selection, writing } = this.stage;
    if (ids.length === 0 || !this.stage.scene.edits.flag) return;
    // What is locked then takes no other words.
    writing.end();
    this.stage.change<Required<SceneEdits<Document>>, 'flag'>('flag', { ids, flag, on });
    const isHidden = (id: string) => flag === 'hidden' && on && ids.includes(id);
    if (selection.ids.some(isHidden)) selection.select(selection.ids.filter((id) => !isHidden(id)));
  }

  /** Whether all of these have it: then it is taken away, and otherwise given to all. */
  toggleFlag(flag: Flag, ids = this.stage.selection.ids): void {
    this.setFlag(flag, !this.haveFlag(flag, ids), ids);
  }

  haveFlag(flag: Flag, ids = this.stage.selection.ids): boolean {
    const things = ids.flatMap((id) => this.stage.scene.find(id) ?? []);
    return things.length > 0 && things.every(({ isHidden, isLocked }) => (flag === 'hidden' ? isHidden : isLocked));
  }

  selectAll(): void {
    const { selection } = this.stage;
    selection.select(selection.reachable.filter(({ isLocked }) => !isLocked).map(({ id }) => id));
  }

  /** The next thing of the drawing, or the one before. */
  selectNext(step: 1 | -1): void {
    const { selection } = this.stage;
    const all = selection.reachable;
    const at = all.findIndex(({ id }) => id === selection.ids[0]);
    const next = all.at(at < 0 ? (step > 0 ? 0 : -1) : (at + step) % all.length);
    if (next) selection.select([next.id]);
  }

  selectNextToo(step: 1 | -1): void {
    const { selection } = this.stage;
    const free = selection.reachable.filter(({ isLocked }) => !isLocked).map(({ id }) => id);
    selection.select(withNext(free, selection.ids, step));
  }

  /** A group moves as one. */
  private blocksOf(ids: readonly string[]): Block[] {
    const { selection, scene } = this.stage;
    return ids.flatMap((id) => {
      const things = scene.find(id)?.isPlaced ? [] : selection.partsOf([id]).filter(isMovable);
      return things.length > 0 ? { things, box: boxAround(things.map(uprightBox)) } : [];
    });
  }

  private arrange(blocks: readonly Block[], axis: 'x' | 'y', places: readonly number[], grain = 0): void {
    if (blocks.length === 0) return;
    const at = (place: number) => (grain ? Math.round(place / grain) * grain : place);
    const things = blocks.flatMap(({ things, box }, index) => {
      const way = (places[index] as number) - box[axis];
      return things.map((thing) => placement(thing.id, { ...thing, x: at(thing.x), y: at(thing.y), [axis]: at(thing[axis] + way) }));
    });
    this.stage.change('reshape', { things });
  }
}
