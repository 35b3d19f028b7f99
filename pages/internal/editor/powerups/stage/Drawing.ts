import type { Box, Point } from '#common/utils/geometry.ts';
import { type ListedKey, listKeys } from '#common/widgets/command.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import type { DocumentChanges } from '#contract/powerups/document.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { LeftWriting } from '#editor/model/QZ_Component.ts';
import { boxAround } from '#stage/boxes.ts';
import { targetAt } from '#stage/pointer.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { Stage } from '#stage/Stage.ts';
import { stageCommands } from '#stage/stage-commands.ts';
import type { LeftText } from '#stage/Writing.ts';
import { TitledPowerUp } from '../base/TitledPowerUp.ts';
import { pointIn, visibleMiddle, visiblePart } from './placing.ts';

/** A power-up whose things are moved about on a stage while the user works inside. The stage shows its document, or one with `Shown` besides. */
export abstract class Drawing<
  Document,
  Table extends DocumentChanges<never> = DocumentChanges<never>,
  Shown extends Document = Document,
> extends TitledPowerUp<Document, Table> {
  abstract readonly canvas: { readonly svg: SVGSVGElement };
  /** The stage, while the user works inside. */
  stage: Stage<Shown> | undefined;
  private chosen: readonly string[] = [];
  /** Where the double click was that has led inside, until there is a stage. */
  private opened: ScreenPoint | undefined;

  override get told(): Told | undefined {
    return this.stage?.told;
  }

  override listKeys(): readonly ListedKey[] {
    return this.stage ? listKeys<Stage>(Object.values(stageCommands), this.stage as unknown as Stage) : [];
  }

  protected takeStage(stage: Stage<Shown>): void {
    this.stage = stage;
    this.select(this.chosen);
    this.redraw();
    // Drawn at once, so that a text which the user begins now finds its tools.
    this.redrawNow();
    if (this.opened) this.writeAt(stage, this.opened);
    this.opened = undefined;
  }

  /** Loads the stage for a user who has come in, if there is none yet. */
  protected abstract openStage(): Promise<void>;

  override handOver(): LeftWriting | undefined {
    return this.stage?.writing.handOver() ?? super.handOver();
  }

  override async continueWriting(left: LeftWriting): Promise<void> {
    if (!('letters' in left)) return void super.continueWriting(left);
    this.presence.enter();
    if (!this.isReadonly) await this.openStage();
    if (this.stage) this.stage.writing.take(left as LeftText<Shown>);
    else keepLostWords('You can only look at this now.', left.words);
  }

  /** A double click on words begins to write them, as soon as there is a stage. */
  override openEditor(editor?: EditorController, at?: ScreenPoint): void {
    this.opened = at;
    super.openEditor(editor, at);
    if (!this.presence.isEntered) this.opened = undefined;
  }

  private writeAt(stage: Stage<Shown>, at: ScreenPoint): void {
    const place = stage.view.toDrawing(at);
    const thing = stage.selection.ids.length > 0 || stage.mode ? undefined : targetAt(stage, place);
    if (!thing || thing.isLocked || !stage.scene.wordsOf?.(thing.id, place) || stage.scene.isOnWords?.(thing.id, place) === false) return;
    stage.selection.select([thing.id]);
    stage.writing.start(thing.id, place);
  }

  protected closeStage(): void {
    this.stage?.end();
    this.stage = undefined;
  }

  /** What came just now, as soon as there is a stage to select it on. */
  select(ids: readonly string[]): void {
    this.chosen = ids;
    if (!this.stage || !this.document) return;
    this.stage.show(this.document as Shown);
    this.stage.selection.select(ids);
    this.chosen = [];
  }

  /** A point of the board, as the things of the drawing see it. Nothing while that does not show. */
  protected toDrawing({ x, y }: Readonly<Point>): Point | undefined {
    const { canvas, SCALE } = this.editor;
    return pointIn(this.canvas.svg, canvas.toWindow({ x, y }, SCALE));
  }

  /** The middle of what the user sees of the drawing. Nothing where its own middle will do. */
  get middleInSight(): Point | undefined {
    const { svg } = this.canvas;
    const middle = visibleMiddle(svg.getBoundingClientRect(), this.editor.canvas.holder.getBoundingClientRect());
    return middle && pointIn(svg, middle);
  }

  /** What the user sees of the drawing, in its units; nothing for all of it. */
  get partInSight(): Box | undefined {
    const { svg } = this.canvas;
    const part = visiblePart(svg.getBoundingClientRect(), this.editor.canvas.holder.getBoundingClientRect());
    if (!part) return undefined;
    const { x, y, width, height } = part;
    const ends = [pointIn(svg, { clientX: x, clientY: y }), pointIn(svg, { clientX: x + width, clientY: y + height })];
    return boxAround(ends.flatMap((end) => (end ? { ...end, width: 0, height: 0 } : [])));
  }
}
