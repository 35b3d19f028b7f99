import { html } from 'lit';
import { defaultFont } from '#common/fonts/local-fonts.ts';
import type { Answered, AnswerField } from '#contract/ai/answers.ts';
import { answerFieldOf } from '#contract/ai/things.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type AnswerOf, type DocumentChanges, type DocumentForm, encodedJSON, type FieldsOf } from '#contract/powerups/document.ts';
import { isOfLook } from '#editor/components/base/fitting-size.ts';
import { areOfPlace } from '#editor/components/base/rendering.ts';
import { followGrowth } from '#editor/components/sections/make-room.ts';
import { uprightBox } from '#editor/model/box-around.ts';
import { makeSoon } from '#editor/model/due-edits.ts';
import { keepingCorner } from '#editor/model/fit.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import { isStepUnderWay } from '#editor/model/undo/step.ts';
import { heldSize } from '#editor/model/values.ts';
import type { Gesture, ScreenPoint } from '#stage/run-gesture.ts';
import {
  closeToolbarOf,
  convertPrompt,
  type Generated,
  modifyPrompt,
  type Prompt,
  readGenerated,
} from '../../components/base/GeneratingToolbar.ts';
import type { Resizes } from '../../model/QZ_Component.ts';
import { carryItem, type Dragging } from './dragging.ts';
import { Enterable } from './Enterable.ts';
import { fitInTurns } from './fit-in-turns.ts';
import { fitSoon, withHidden } from './fitting.ts';
import { elementAt } from './places.ts';

/** The stored font of a power-up; it follows the kind's own properties. */
export const powerUpFont = (fontSize = 14) => ({ isGoogleFontUsed: false, fontType: defaultFont, fontSize });

/** What the base reads of the stored properties, where a kind has them. */
type Stored = { readonly autoSize?: boolean };

/** A change to all of a longer text is made in a task of its own. */
const longText = 300_000;

export interface ContentSize {
  readonly width?: number;
  readonly height?: number;
}

/**
 * A kind with a document of its own, in one stored text. It draws it in its element and is worked on there: `content()` is what
 * stands on the board, in pictures and in exports, and `change()` is the one way to alter it.
 */
export abstract class PowerUp<Document = unknown, Table extends DocumentChanges<never> = DocumentChanges<never>> extends Enterable {
  override readonly growsWithContent = true;
  /** The property that holds the document comes first. */
  abstract override readonly mergedTexts: readonly [string, ...string[]];
  /** What can be done to the document. The service's AI and automations use the same functions. */
  abstract readonly changes: Table;
  /** How the document is written in its property. */
  protected readonly form: DocumentForm = encodedJSON;

  /** How its cards are dragged: also by a user who has not gone in. */
  readonly cardDrag?: Dragging;

  /** Throws when the value is not such a document. */
  protected abstract read(value: unknown): Document;

  /** What stands in the component. It is drawn anew for every change, whoever made it. */
  protected abstract content(document: Document): unknown;

  /** What stands in place of a document that cannot be read. */
  protected unreadable(): string {
    return 'This content cannot be read.';
  }

  // What the AI makes of it, for a kind that says by `generating` that it does
  /** The field of an answer that has the whole content. A kind that takes it in another way has its own `sendGenText`. */
  protected get answered(): AnswerField | undefined {
    return answerFieldOf(this.NAME);
  }

  get generatedContent(): unknown {
    return this.answered && this.document;
  }

  /** What the AI is told that this is. */
  protected get subject(): string {
    return (this as Partial<Generated>).generating?.noun ?? '';
  }

  /** The content as a prompt tells it. */
  protected get toldContent(): string {
    return JSON.stringify(this.document ?? {});
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): Prompt {
    return convertPrompt(prompt, toCompName, this.subject, this.toldContent);
  }

  getModifyPrompt(prompt: string): Prompt {
    return modifyPrompt(prompt, this.subject, this.toldContent);
  }

  sendGenText({ data }: Answered): unknown {
    const content = this.answered && readGenerated(data?.[this.answered], this.subject);
    const isTaken = this.isReadonly || (isRecord(content) && this.takeGenerated(content));
    if (isTaken) closeToolbarOf(this);
    return isTaken;
  }

  /** False for an answer that is no such document, which changes nothing. */
  protected takeGenerated(content: Readonly<Record<string, unknown>>): boolean {
    const document = this.readText(this.form.write(content));
    if (document !== undefined) this.storeDocument(document);
    return document !== undefined;
  }

  // What a kind may add
  /** The size that shows everything, for a component that fits its content. */
  protected measure?(): ContentSize;
  /** What goes into the document along with whatever is changed next; alone it is no change. */
  protected bringUpToDate?(name: keyof Table, document: Document): void;
  /** What one of the changes does to the component besides, such as to its size. It is in the same undo step. */
  protected followChange?(name: keyof Table, document: Document, before: Document): void;
  /** The text after a change that answers nothing, where writing it takes less than writing the whole document. */
  protected changedText?(name: keyof Table, fields: readonly unknown[]): string | undefined;
  /** The document of the text `after`, made of that of `before`, which is gone then; nothing where it has to be read anew. */
  protected changedDocument?(document: Document, before: string, after: string): Document | undefined;
  /** Hears what a change has answered, also where it has changed nothing. */
  protected hearAnswer?(name: keyof Table, answer: unknown, fields: readonly unknown[], before: Document): void;

  /** The id of what the user drags within it. */
  heldId = '';
  private parsed: { readonly text: string; readonly isWatched: boolean; readonly document: Document | undefined } | undefined;
  private previewed: { readonly name: string; readonly fields: readonly unknown[] } | undefined;
  /** What it took before it grew with what is written or changed now: what lies beside it makes room in the same step. */
  private grownFrom: Readonly<ContentSize> | undefined;
  /** It gets its size after other things, and until then keeps the old one. */
  private awaitsSize = false;
  /** It takes its size, and no edit has to find that. */
  private isFitting = false;
  /** What its size was last right for. */
  private fitted: (Readonly<ContentSize> & { readonly data: string }) | undefined;

  /** The handles, of which there are none while the component fits its content. */
  override get resizes(): Resizes {
    return Reflect.get(this, 'autoSize') === true ? 'none' : 'both';
  }

  /** The stored text of the document. */
  get data(): string {
    return String(Reflect.get(this, this.mergedTexts[0]));
  }

  /** The document as it is stored now; nothing when it cannot be read. It is not to be changed. */
  get document(): Document | undefined {
    const { data: text, isWatched, parsed } = this;
    const isSameView = parsed?.isWatched === isWatched;
    if (isSameView && parsed.text === text) return parsed.document;
    const followed = isSameView && parsed.document !== undefined ? this.changedDocument?.(parsed.document, parsed.text, text) : undefined;
    this.parsed = { text, isWatched, document: followed ?? this.readText(text) };
    return this.parsed.document;
  }

  /** The document that was read last, with its text: others may have changed that since. */
  protected get lastRead(): { readonly text: string; readonly document: Document } | undefined {
    const { text = '', document } = this.parsed ?? {};
    return document && { text, document };
  }

  /** Whether the user only looks, for a kind that shows viewers something else than editors. */
  protected get isWatched(): boolean {
    return false;
  }

  override firstText(name: string, _after: string): string | undefined {
    return name === this.mergedTexts[0] ? this.form.write(this.read(this.form.read(''))) : undefined;
  }

  /** Reads the stored text once more, for a kind that understands it in another way now. */
  protected readAnew(): void {
    this.parsed = undefined;
    this.redraw();
  }

  /** A document of one's own. */
  readText(text: string): Document | undefined {
    try {
      return this.read(this.form.read(text));
    } catch {
      return undefined;
    }
  }

  /**
   * Does one of the `changes` to the document as it is now: one undo step, or a part of the edit under way. It works on a
   * component that is far from the view, too. Answers what the change answers; nothing where the document cannot be changed.
   */
  change<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): AnswerOf<Table[Name]> | undefined {
    this.endPreview();
    const part = this.isReadonly ? undefined : this.changedText?.(name, fields);
    if (part !== undefined) {
      if (part !== this.data) QZ_ChangeManager.edit([this], () => this.storeGrowing(part));
      return undefined;
    }
    const document = this.isReadonly ? undefined : this.documentFor(name, fields);
    if (document === undefined) return undefined;
    const [old, before] = [this.document as Document, this.form.write(document)];
    let answer: unknown;
    QZ_ChangeManager.edit([this], () => {
      answer = this.apply(name, document, fields);
      const after = this.form.write(document);
      if (after === before) return;
      this.storeGrowing(after);
      this.followChange?.(name, document, old);
    });
    this.hearAnswer?.(name, answer, fields, old);
    return answer as AnswerOf<Table[Name]>;
  }

  /** The same for a change that touches very much of a long document: it is worked out at once, and made when the window has answered. */
  changeSoon<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): AnswerOf<Table[Name]> | undefined {
    if (this.data.length <= longText || this.isReadonly) return this.change(name, ...fields);
    this.endPreview();
    const document = this.documentFor(name, fields);
    if (document === undefined) return undefined;
    const { data: base, document: old } = this;
    const [before, answer] = [this.form.write(document), this.apply(name, document, fields)];
    const after = this.form.write(document);
    makeSoon(() => {
      if (!this.onPage || after === before) return;
      QZ_ChangeManager.edit([this], () => {
        // Somebody else may have written in it meanwhile.
        this.storeGrowing(this.data === base ? after : mergeProperty(this, this.mergedTexts[0], base, after, this.data));
        this.followChange?.(name, document, old as Document);
      });
    });
    this.hearAnswer?.(name, answer, fields, old as Document);
    return answer as AnswerOf<Table[Name]>;
  }

  /** Shows what `change` would do, as during a drag. What others do meanwhile shows too. It lasts until `change` or `endPreview`. */
  preview<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): void {
    this.previewed = { name, fields };
    this.redraw();
  }

  endPreview(): void {
    if (!this.previewed) return;
    this.previewed = undefined;
    this.redraw();
  }

  /** Puts another document in its place, as one undo step. */
  storeDocument(document: Document): void {
    if (!this.isReadonly) QZ_ChangeManager.edit([this], () => this.store(this.form.write(document)));
  }

  /** The size follows the content now. In focus mode the component has the room of the window. */
  get isFitted(): boolean {
    return (this as Stored).autoSize === true && !this.presence.isFocused;
  }

  override dragInside(from: ScreenPoint): Gesture | undefined {
    const { cardDrag, presence } = this;
    const card = cardDrag && !this.isReadonly && elementAt(this, from, cardDrag.items);
    if (!card) return undefined;
    presence.enter();
    return carryItem(this, card, from, cardDrag);
  }

  /** The size that its content needs, where it follows that and is drawn. */
  get neededSize(): ContentSize | undefined {
    if (!this.isFitted || this.isDrawnAfar || this.awaitsSize || this.document === undefined) return undefined;
    return withHidden([this], () => (this.ground.offsetWidth > 0 ? this.measure?.() : undefined));
  }

  /** Takes the size of the content. Inside an edit this is a part of that step. Outside one, every window finds it for itself. */
  takeSize({ width = this.width, height = this.height }: ContentSize): void {
    if (this.isHeld || (width === this.width && height === this.height)) return;
    keepingCorner(this, () => {
      this.esize = heldSize({ width, height }, this) as typeof this.esize;
    });
  }

  /** Each line that somebody writes may need another size. */
  fitWhileWritten(): void {
    this.grownFrom ??= this.esize;
    this.takeSize(this.neededSize ?? {});
  }

  override followPrint(isPrinted: boolean): void {
    if (isPrinted && this.isDrawnAfar) this.redrawNow();
    if (isPrinted) this.takeSize(this.neededSize ?? {});
  }

  override followEdit(changed: ReadonlySet<string>): void {
    if (this.isFitting || [...changed].every((name) => name === 'lacksRoom' || isOfLook(name))) return;
    if (this.lacksRoom && this.measure && !this.mergedTexts.some((name) => changed.has(name))) {
      this.fitLater();
      return;
    }
    // A user who draws the component larger sees what it covers, so nothing makes room then.
    const isResized = changed.has('esize') && !this.mergedTexts.some((name) => changed.has(name));
    if (!areOfPlace(changed)) this.fitContent(!isResized);
  }

  override followReplay(): void {
    this.fitContent(true);
  }

  /** The letters of many things have changed at once. This one shows that, and gets its size after them, as a part of the same step. */
  private fitLater(): void {
    this.showAfar();
    this.awaitsSize = true;
    // The step is only recorded when it is over.
    queueMicrotask(() => fitInTurns(this, new OneStep(this.onPage?.undo.at(-1))));
  }

  fitNow(step?: OneStep): void {
    const { onPage: page } = this;
    this.awaitsSize = false;
    if (!page || !this.isFitted || (step && !step.stands(page.undo))) return;
    const before = { ...uprightBox(this) };
    this.fill();
    this.renderNow();
    const needed = this.neededSize ?? {};
    this.isFitting = true;
    const fit = () => {
      this.takeSize(needed);
      if (step && !this.angle) followGrowth(page, this, before);
    };
    try {
      if (step) step.addLate(page, () => QZ_ChangeManager.edit([this], fit), true);
      else fit();
    } finally {
      this.isFitting = false;
    }
    this.fitted = { data: this.data, width: this.width, height: this.height };
    this.showAfar();
  }

  /** It is so long that a step does not wait for its drawing where it keeps its size. */
  protected get isDrawnLater(): boolean {
    return false;
  }

  private fitContent(makesRoom: boolean): void {
    if (!this.measure) return;
    const before = { ...uprightBox(this), ...(this.grownFrom ?? this.esize) };
    this.grownFrom = undefined;
    if (this.isDrawnLater && !this.isFitted) {
      this.redraw();
      return;
    }
    this.fill();
    this.renderNow();
    this.takeSize(this.neededSize ?? {});
    if (makesRoom && this.onPage && isStepUnderWay() && !this.angle) followGrowth(this.onPage, this, before);
  }

  /** Two people who change it at once each find a size for their own text, and the merged one may need another: also out of sight. */
  override renderIfNear(): void {
    const { data, width, height, fitted } = this;
    const isRewritten = fitted !== undefined && fitted.data !== data;
    const isResized = fitted !== undefined && (fitted.width !== width || fitted.height !== height);
    const isChanged = isRewritten || (isResized && !this.isDrawnAfar);
    if (isChanged) this.fill();
    else if (isResized && this.measure && this.isFitted) fitInTurns(this);
    if (isChanged && this.measure && this.isFitted && !this.isNear) {
      this.renderNow();
      this.takeSize(this.neededSize ?? {});
    }
    this.fitted = { data, width: this.width, height: this.height };
    super.renderIfNear();
  }

  protected override get filling(): unknown {
    const { shownDocument } = this;
    const problem = () => html`<p class="powerup-problem" role="alert">${this.unreadable()}</p>`;
    return shownDocument === undefined ? problem() : this.content(shownDocument);
  }

  protected override wasDrawn(): void {
    if ((this.measure || this.laidOut) && !this.isDrawnAfar) fitSoon(this);
  }

  private get shownDocument(): Document | undefined {
    const { previewed } = this;
    const document = previewed ? this.draftFor(previewed.name, previewed.fields) : this.document;
    if (document !== undefined && previewed) this.apply(previewed.name, document, previewed.fields);
    return document;
  }

  /** A document on which a preview is done. */
  protected draftFor(name: string, fields: readonly unknown[]): Document | undefined {
    return this.documentFor(name, fields);
  }

  /** A document for this change to be done to. It may share with the one that is shown what the change leaves alone. */
  protected documentFor(name: string, _fields: readonly unknown[]): Document | undefined {
    const document = this.readText(this.data);
    if (document !== undefined) this.bringUpToDate?.(name as keyof Table, document);
    return document;
  }

  private apply(name: string, document: Document, fields: readonly unknown[]): unknown {
    const change: (document: Document, ...fields: readonly unknown[]) => unknown = Reflect.get(this.changes as object, name);
    return change(document, ...fields);
  }

  private storeGrowing(data: string): void {
    this.store(data);
    this.grownFrom ??= this.esize;
  }

  private store(data: string): void {
    Reflect.set(this, this.mergedTexts[0], data);
  }
}
