import type { Box, Point } from '#common/utils/geometry.ts';
import { inNextFrame, notInNextFrame } from '#common/utils/next-frame.ts';
import { isMenuKey } from '#common/widgets/menu.ts';
import { type Told, tellSelected } from '#common/widgets/tell-selected.ts';
import type { AnswerOf, FieldsOf } from '#contract/powerups/document.ts';
import { Chip } from './Chip.ts';
import { Clipboard } from './Clipboard.ts';
import { Commands } from './Commands.ts';
import { GuideLines } from './GuideLines.ts';
import { Held } from './Held.ts';
import { followKeys } from './keys.ts';
import { holdForKeys } from './moving.ts';
import { Nudge } from './Nudge.ts';
import { outlineAnew, overlay } from './overlay.ts';
import { followStagePointer, targetAt } from './pointer.ts';
import { renderSVG } from './render-svg.ts';
import type { ScreenPoint } from './run-gesture.ts';
import type { Host, Scene, SceneEdits, SceneMode } from './Scene.ts';
import { Selection } from './Selection.ts';
import { View } from './View.ts';
import type { Work } from './Work.ts';
import { Writing } from './Writing.ts';

/** An editable drawing. What the window shows around it hears "drawn" from its `events`. */
export class Stage<Document = unknown> {
  readonly events = new EventTarget();
  /** Lies over the drawing, in its units. */
  readonly tools: SVGSVGElement = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  readonly selection: Selection;
  readonly view: View;
  readonly writing: Writing<Document>;
  readonly clipboard: Clipboard<Document>;
  readonly commands: Commands<Document>;
  readonly guides = new GuideLines();
  readonly nudge = new Nudge(() => holdForKeys(this));
  /** What a gesture holds; nothing has moved before there is one. */
  held: Held<Document> | undefined;
  /** How far all that is held was moved, while nothing else happens to it. */
  way: Point | undefined;
  /** The container that the dragged things would be dropped into. */
  host: Host | undefined;
  /** The marquee. */
  band: Readonly<Box> | undefined;
  /** Outlined, though not selected: its row in the layers is under the pointer. */
  hovered: string | undefined;
  /** How the selected thing is worked on now, if not as any other. */
  mode: SceneMode | undefined;
  /** The position of the pointer, while it is over the drawing. */
  pointer: ScreenPoint | undefined;
  /** The document that `show` has drawn last. */
  private shown: Document | undefined;
  private readonly over = new AbortController();
  private readonly drawDue = () => this.drawNow();
  private readonly chip = new Chip();

  constructor(
    /** Takes the pointer and the keys; it holds the drawing and `tools`. */
    readonly element: HTMLElement,
    readonly scene: Scene<Document>,
    readonly work: Work<Document>,
  ) {
    this.tools.classList.add('stage-tools');
    this.selection = new Selection(scene, () => this.followSelection());
    this.view = new View(this.tools, () => work.room);
    this.writing = new Writing(this);
    this.clipboard = new Clipboard(this);
    this.commands = new Commands(this);
    // Handles stand where they show.
    addEventListener('scroll', () => this.redraw(), { signal: this.lifetime, capture: true, passive: true });
    followStagePointer(this);
    followKeys(this);
    this.show(work.document);
  }

  get lifetime(): AbortSignal {
    return this.over.signal;
  }

  /** The user leaves: what was typed stays, what was held goes back. */
  end(): void {
    this.writing.end();
    this.over.abort();
    notInNextFrame(this.drawDue);
    this.element.style.cursor = '';
    renderSVG('', this.tools);
    this.events.dispatchEvent(new Event('ended'));
  }

  /** One undo step; the drawing shows it at once. */
  change<Table extends object = SceneEdits<Document>, Name extends keyof Table & string = keyof Table & string>(
    name: Name,
    ...fields: FieldsOf<Table[Name]>
  ): AnswerOf<Table[Name]> | undefined {
    const answer = this.work.change<Table, Name>(name, ...fields);
    this.show(this.work.document);
    return answer;
  }

  /** Draws a document that was changed, by whomever. What is selected, held or written stays so. */
  show(document: Document): void {
    this.shown = document;
    this.scene.show(document);
    const { x, y, width, height } = this.scene.ground;
    this.tools.setAttribute('viewBox', `${x} ${y} ${width} ${height}`);
    this.selection.follow();
    if (this.mode?.isOver) this.mode = undefined;
    outlineAnew(this);
    this.held?.follow();
    this.writing.follow();
    this.redraw();
  }

  /**
   * Draws at once what others have done since the last frame. Whatever gives things a new place asks for it first: the scene answers what
   * is drawn, and the places that it still shows would take back theirs.
   */
  catchUp(): void {
    const { document } = this.work;
    if (document !== this.shown) this.show(document);
  }

  /** What a double click and Enter do to a thing. */
  open(id: string, at?: Point): void {
    const thing = this.scene.find(id);
    this.selection.select([id]);
    if (!thing || thing.isLocked || thing.isGroup || this.writing.start(id, at)) return;
    this.begin(this.scene.open?.(id, this));
  }

  begin(mode: SceneMode | undefined): void {
    this.mode = mode;
    this.redraw();
  }

  /** Shows the properties in the window's panel. */
  showProperties(): void {
    this.events.dispatchEvent(new Event('properties'));
  }

  /** Closes them where they are open. */
  toggleProperties(): void {
    this.events.dispatchEvent(new Event('toggle-properties'));
  }

  /** Back to what any thing can do; false when there was nothing else. */
  endMode(): boolean {
    const hadMode = this.mode !== undefined;
    this.mode = undefined;
    if (hadMode) this.redraw();
    return hadMode;
  }

  /** Shows the selection and its handles anew with the next frame, also when the zoom is another. */
  redraw(): void {
    inNextFrame(this.drawDue);
  }

  drawNow(): void {
    notInNextFrame(this.drawDue);
    this.draw();
  }

  /** Shows a text beside the pointer, until the things are let go. */
  say(text: string, at: ScreenPoint): void {
    this.chip.show(text, at);
  }

  /** A right click is about what lies under the pointer, and the menu key about what is selected. */
  pressForMenu(event: MouseEvent): void {
    const { selection, view } = this;
    this.writing.end();
    if (isMenuKey(event)) return;
    const target = targetAt(this, view.toDrawing(event));
    if (!target || !selection.ids.includes(target.id)) selection.select(target ? [target.id] : []);
  }

  focus(): void {
    this.element.focus({ preventScroll: true });
  }

  hover(id: string | undefined): void {
    if (id === this.hovered) return;
    this.hovered = id;
    this.redraw();
  }

  /** Takes hold of things for a gesture. */
  hold(ids: readonly string[]): Held<Document> {
    this.nudge.end();
    this.held = new Held(this.scene, this.work, ids);
    return this.held;
  }

  letGo(isKept: boolean): void {
    if (isKept) this.catchUp();
    const { held } = this;
    this.held = undefined;
    this.way = undefined;
    this.host = undefined;
    this.guides.clear();
    this.chip.hide();
    held?.end(isKept);
    this.redraw();
  }

  /** What is selected, for those who hear it. */
  get told(): Told | undefined {
    const { things } = this.selection;
    const named = things
      .slice(0, 10)
      .map((thing) => [thing.name ?? thing.words, thing.isLocked && 'locked'].filter(Boolean).join(', ') || thing.label);
    const [only, other] = things;
    if (!only) return undefined;
    const id = things.map((thing) => thing.id).join(' ');
    if (other) return { id, words: `${things.length} selected: ${named.join(', ')}`, kind: 'selection' };
    return { id, words: named.join(), kind: named[0]?.startsWith(only.label) ? 'element' : only.label };
  }

  private followSelection(): void {
    const { writing, selection } = this;
    if (writing.id !== undefined && !selection.ids.includes(writing.id)) writing.end();
    this.mode = undefined;
    this.redraw();
  }

  private draw(): void {
    const { matches, isComplete } = this.guides.shown;
    // The zoom of the canvas is no part of the drawing, so a line that keeps its width on the screen must be told.
    this.tools.style.setProperty('--stage-px', `${this.view.px(1)}px`);
    this.element.style.cursor = this.mode?.cursor ?? '';
    renderSVG(overlay(this, matches), this.tools);
    if (!this.held)
      tellSelected(this.element, this.told, this.tools.querySelector('.stage-outline:not(.is-ground, .is-open, .is-hovered)'));
    if (!isComplete) this.redraw();
    this.events.dispatchEvent(new Event('drawn'));
  }
}
