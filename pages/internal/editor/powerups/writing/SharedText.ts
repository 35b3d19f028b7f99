import { mergePlainWords } from '#common/utils/merge-words.ts';
import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { WordGap } from '#common/utils/WordGap.ts';
import { WordInHand } from '#common/utils/WordInHand.ts';
import { caretSigns } from '#common/utils/word-hunks.ts';
import { isPresent } from '#editor/model/PropertyStore.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { withPageOpen } from '#editor/model/services.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { QZ_MetaUndo } from '#editor/model/undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from '#editor/model/undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';

/** The editor in which the user writes. */
export interface WritingSurface {
  /** The text. With `hasSigns` it has one of the `caretSigns` at each end of the selection. */
  read(hasSigns?: boolean): string;
  /** Shows another text with the smallest change, which is no step of the user's to take back. Signs in it say what is selected. */
  follow(text: string): void;
  /** An input method is at work, and would lose its letters. */
  readonly isComposing: boolean;
}

const signs = new RegExp(`[${caretSigns}]`, 'g');
export const withoutSigns = (text: string): string => text.replace(signs, '');

/** What was last stored, and what stands in the editor now, with the signs of the caret. */
export interface WrittenState {
  readonly stored: string;
  readonly written: string;
}

/** A step that the user has taken back or done again, while others have written since the last own one. */
export interface Replayed {
  /** The text as that last one had left it. */
  readonly before: string;
  /** What the replay makes of this. */
  readonly after: string;
  /** The text with what others have written since. */
  readonly current: string;
}

/** A component that holds one text. */
export interface WrittenComponent extends QZ_Component {
  readonly mergedTexts: readonly [string, ...string[]];
  /** The user may write in it, also while another page is open. */
  readonly isWritable: boolean;
  /** What one writes; the stored property may hold more. */
  source: string;
  /** It has all that the user has written by now. */
  noteStored?(): void;
  redraw(): void;
  /** Merges two versions of a source that is no plain text; `cleanSource` takes out the signs of the caret. */
  mergeSource?(base: string, mine: string, theirs: string, yields?: boolean): string;
  cleanSource?(source: string): string;
}

/** What the user has written, joined with the source as others have left it. */
interface Joined extends WrittenState {
  readonly source: string;
  readonly joined: string;
  readonly isAsStored: boolean;
}

/** From so many letters on, a text takes a noticeable time to join. */
const longText = 30_000;

/** Joins what the user writes with what others write in the same text. All that is written in one visit is one undo step. */
export class SharedText {
  /** What was written when it was last stored or shown. */
  private stored: string;
  /** The property without what the user has written, and as this window last knew it. */
  private before: string;
  private known: string;
  /** The property up to which `before` has what others have written, where that is less than all. */
  private lastJoined: string | undefined;
  private joinedAhead: Joined | undefined;
  /** Whether the user has written: one who only opens a text changes nothing. */
  private hasWritten = false;
  private step: QZ_UndoDAO | undefined;
  /** What the step has done besides: as the text grows, its neighbours make room. */
  private followed: QZ_UndoDAO[] = [];
  private readonly gap = new WordGap();
  private readonly end = new AbortController();
  private readonly hand = new WordInHand(() => {
    this.component.redraw();
    this.storeSoon();
  }, this.end.signal);
  private readonly storeSoon = storingWhileWritten(
    () => setTimeout(() => this.storeInTurn()),
    this.end.signal,
    () => this.storeAll(),
  );

  constructor(
    private readonly component: WrittenComponent,
    private readonly surface: WritingSurface,
  ) {
    this.stored = component.source;
    this.before = this.known = this.property;
  }

  /** The user has written something. What others have written stays as with any undo: an editor puts whole lines back, and words beside words. */
  note(replayed?: Replayed): void {
    this.hasWritten = true;
    if (replayed) this.surface.follow(this.merge(replayed.before, replayed.after, replayed.current, true));
    this.hand.note();
    this.keepApart();
    this.storeSoon();
  }

  /** What the user writes beside a word of somebody else becomes no part of that. */
  private keepApart(): void {
    if (!this.gap.isWatched || this.surface.isComposing) return;
    const parted = this.gap.part(this.surface.read(true));
    if (parted !== undefined) this.surface.follow(parted);
  }

  /** Somebody else may have written, or the board has taken something back. Whether it now shows another text. */
  follow(isLast = false): boolean {
    const { surface, known, property } = this;
    if (property === known || (!isLast && this.isBusy)) return false;
    const { written, source, joined, isAsStored } = this.joinOthers();
    this.joinedAhead = undefined;
    this.lastJoined ??= known;
    this.known = property;
    // Two long texts are compared for it, which the frame that shows the change need not wait for.
    setTimeout(() => this.joinBefore());
    // Whoever has only read sees what is stored, to the letter.
    const merged = this.hasWritten || isAsStored ? joined : source;
    this.gap.follow(written, merged);
    this.stored = source;
    if (merged !== written) surface.follow(merged);
    if (this.hasWritten && !isAsStored) this.storeSoon();
    return merged !== written;
  }

  /** Joins a long text with what others have written, and leaves it to `follow` to show that: both at once would hold up the window. */
  joinAhead(): boolean {
    const { property, known } = this;
    if (property === known || property.length < longText || this.isBusy) return false;
    this.joinedAhead = this.joinOthers();
    return true;
  }

  /** The user is in the middle of a word. */
  private get isBusy(): boolean {
    const { surface, hand } = this;
    return surface.isComposing || hand.holds(surface.read(true));
  }

  private joinOthers(): Joined {
    const { component, surface, joinedAhead } = this;
    // The caret goes along with the words around it, which a co-editor may have written at the same place.
    const [stored, written] = [this.hasWritten ? this.stored : surface.read(), surface.read(true)];
    const { source } = component;
    if (joinedAhead?.stored === stored && joinedAhead.written === written && joinedAhead.source === source) return joinedAhead;
    const joined = this.join({ stored, written });
    const isAsStored = (component.cleanSource?.(joined) ?? withoutSigns(joined)) === source;
    return { stored, written, source, joined, isAsStored };
  }

  /** The property without what the user has written. */
  private joinBefore(): string {
    const { component, name, lastJoined: base, before, known } = this;
    this.lastJoined = undefined;
    if (base !== undefined) this.before = before === base ? known : mergeProperty(component, name, base, before, known);
    return this.before;
  }

  /** Stores what is written, and hands it over to the editor that comes after this one. */
  handOver(): WrittenState {
    this.store(true);
    return { stored: this.stored, written: this.surface.read(true) };
  }

  /** Goes on where the user wrote in another editor. */
  take(writing: WrittenState): void {
    this.surface.follow(this.join(writing));
  }

  close(): void {
    this.store(true);
    this.end.abort();
  }

  /** What the user has written, and what the component has by now. */
  private join({ stored, written }: WrittenState): string {
    return this.merge(stored, written, this.component.source);
  }

  private merge(base: string, mine: string, theirs: string, yields = false): string {
    return this.component.mergeSource?.(base, mine, theirs, yields) ?? mergePlainWords(base, mine, theirs, yields);
  }

  private get name(): string {
    return this.component.mergedTexts[0];
  }

  private get property(): string {
    return String(Reflect.get(this.component, this.name));
  }

  /** Stores the word that is being written, too. */
  storeAll(): void {
    this.hand.leave();
    this.store();
  }

  store(isLast = false): void {
    const { onPage } = this.component;
    // The user may have gone to another page, whose steps are none of this text.
    if (onPage) withPageOpen(onPage, () => this.storeOn(onPage, isLast));
  }

  /**
   * To store a long text takes as long as to show it, and so does to follow others: each has a task of its own. The next key must not bring it
   * forward: where words of others come in while the browser inserts a letter, as from an emoji panel, it puts the caret into one of them.
   */
  private storeInTurn(): void {
    if (this.end.signal.aborted) return;
    if (!this.joinAhead()) {
      this.store();
      return;
    }
    this.follow();
    setTimeout(() => this.end.signal.aborted || this.store());
  }

  private storeOn({ undo }: QZ_Page, isLast: boolean): void {
    const { component, name } = this;
    if (!this.hasWritten || !isPresent(component) || !component.isWritable) return;
    // What an input method has written is done only now.
    this.keepApart();
    // What came in the same moment is joined first, so that nothing of it is written over.
    if (this.property !== this.known) this.follow(isLast);
    // An input method is at work: what it writes is stored with the next letters.
    if (this.property !== this.known) return;
    const written = this.surface.read();
    if (written === this.stored) return;
    // To look for the caret in a long text would hold up the window.
    if (!isLast && written.length < longText && this.hand.keeps(this.surface.read(true))) return;
    this.stored = written;
    const before = this.joinBefore();
    const last = undo.at(-1);
    QZ_ChangeManager.edit([component], () => {
      component.source = written;
      component.noteStored?.();
    });
    this.known = this.property;
    const made = undo.at(-1);
    if (made === last) return;
    QZ_ChangeManager.delLastUndo();
    if (this.step && this.step === last) QZ_ChangeManager.delLastUndo();
    else this.followed = [];
    const others = made instanceof QZ_MetaUndo ? made.metaObj.filter(({ obj }) => obj !== component) : [];
    this.followed.push(...others);
    const { followed } = this;
    const text = this.known === before ? [] : [new QZ_PropUndo(component, name, before, this.known)];
    this.step = followed.length > 0 ? new QZ_MetaUndo([...text, ...followed]) : text[0];
    if (this.step) QZ_ChangeManager.addUndo(this.step);
  }
}
