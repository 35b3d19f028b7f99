import type { Point } from '#common/utils/geometry.ts';
import type { FieldsOf } from '#contract/powerups/document.ts';
import { carryBox, carryLine, growth, type TurnedBox } from './boxes.ts';
import type { Host, Placement, Scene, SceneEdits, Thing } from './Scene.ts';
import type { Work } from './Work.ts';

interface Step {
  readonly name: string;
  /** The fields of the change, made from the things as they are stored now: somebody else may have changed them. */
  readonly fields: () => readonly unknown[];
  /** A move, which draws nothing anew but what is attached to the things. */
  readonly way?: Point;
}

/**
 * Things that a gesture holds. Each step shows what it comes to, and the end does the last one to the document as that is by then:
 * whatever others have changed meanwhile stays.
 */
export class Held<Document> {
  /** The container that the things would be dropped into now. */
  host: Host | undefined;
  private step: Step | undefined;
  private draft: Document | undefined;
  private things: readonly Thing[] = [];
  private elements: readonly (SVGElement | HTMLElement)[] = [];
  private readonly attached: readonly string[];
  /** The only thing, as it was when the gesture began. */
  private readonly only: Thing | undefined;
  private readonly records = new Map<object, object>();

  constructor(
    private readonly scene: Scene<Document>,
    private readonly work: Work<Document>,
    readonly ids: readonly string[],
  ) {
    this.attached = scene.attachedTo?.(ids) ?? [];
    this.find();
    this.only = ids.length === 1 ? this.things[0] : undefined;
  }

  /** The things go along as the box around them goes from one place to another. */
  carry(from: TurnedBox, to: TurnedBox): void {
    this.show<SceneEdits<Document>, 'reshape'>('reshape', () => [{ things: this.carried(from, to) }]);
  }

  /** The things move as they are; places come to lie on multiples of `grain`, unless that is 0. */
  shift(way: Point, grain = 0): void {
    const at = (place: number) => (grain ? Math.round(place / grain) * grain : place);
    const moved = (thing: Thing) => placement(thing.id, { ...thing, x: at(thing.x + way.x), y: at(thing.y + way.y) });
    const fields = () => [{ things: this.things.map(moved), ...(this.host && { host: this.host }) }];
    if (!this.step?.way) this.lift();
    this.step = { name: 'reshape', fields, way };
    this.draw();
  }

  private lift(): void {
    if (!this.scene.lift) return;
    this.scene.lift(this.ids);
    this.find();
  }

  /** Any other change that the drawing has. */
  show<Table extends object = SceneEdits<Document>, Name extends keyof Table & string = keyof Table & string>(
    name: Name,
    fields: () => FieldsOf<Table[Name]>,
  ): void {
    this.step = { name, fields };
    this.draw();
  }

  /** The stored document has changed, and is drawn. */
  follow(): void {
    this.draft = undefined;
    this.records.clear();
    this.find();
    this.draw();
  }

  /** Ends the drag. With `isKept` it is one undo step, unless somebody has deleted the things. */
  end(isKept: boolean): void {
    const { step, work, scene } = this;
    for (const element of this.elements) element.style.removeProperty('translate');
    scene.lift?.([]);
    if (isKept && step && this.things.length > 0) work.change(step.name as never, ...(step.fields() as never));
    scene.show(work.document);
  }

  private carried(start: TurnedBox, end: TurnedBox): Placement[] {
    const [from, to] = [this.moved(start), this.moved(end)];
    const [across, down] = growth(from, to);
    const scale = Math.abs(across - down) < 1e-9 ? across : 1;
    return this.things.map((thing) => {
      const next = placement(thing.id, thing.isLine ? carryLine(thing, from, to) : carryBox(thing, from, to), scale);
      return this.scene.settle?.(next, this.ids.length === 1) ?? next;
    });
  }

  /** A single thing is turned and stretched where it is now: somebody else may have moved it. */
  private moved(box: TurnedBox): TurnedBox {
    const { only, things } = this;
    const [now] = things;
    return only && now ? { ...box, x: box.x + (now.x - only.x), y: box.y + (now.y - only.y) } : box;
  }

  private find(): void {
    this.things = this.ids.flatMap((id) => this.scene.find(id) ?? []);
    const shifted = this.things.filter(({ id }) => !this.attached.includes(id));
    this.elements = shifted.flatMap(({ id }) => this.scene.elementOf(id) ?? []);
  }

  private draw(): void {
    const { step, scene, attached } = this;
    if (!step) return;
    if (!step.way) {
      scene.show(this.changed(step), [...this.ids, ...attached]);
      return;
    }
    const translate = `${step.way.x}px ${step.way.y}px`;
    for (const element of this.elements) element.style.translate = translate;
    if (attached.length > 0) scene.show(this.changed(step), attached);
  }

  /** The draft with the held records as they are stored, and then this step. */
  private changed({ name, fields }: Step): Document {
    const { scene } = this;
    if (!this.draft) {
      this.draft = this.work.draft();
      for (const id of [...this.ids, ...this.attached]) {
        const record = scene.recordOf(this.draft, id);
        if (record && !this.records.has(record)) this.records.set(record, structuredClone(record));
      }
    }
    for (const [record, stored] of this.records) {
      for (const key of Object.keys(record)) if (!(key in stored)) Reflect.deleteProperty(record, key);
      Object.assign(record, structuredClone(stored));
    }
    const change: (document: Document, ...fields: readonly unknown[]) => unknown = Reflect.get(scene.edits, name);
    change(this.draft, ...fields());
    return this.draft;
  }
}

/** The placement of a box without the further fields that a thing has. */
export const placement = (id: string, { x, y, width, height, angle }: TurnedBox, scale = 1): Placement => ({
  id,
  x,
  y,
  width,
  height,
  angle,
  scale,
});
