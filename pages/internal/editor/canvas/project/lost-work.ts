import { holdsWords } from '#common/kept/holds-words.ts';
import { leaveWords, throwAway, writtenIn } from '#common/kept/typing.ts';
import { deletedByOthers } from '#common/widgets/lost-words.ts';
import { notice } from '#common/widgets/notice.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { readCopy } from '../../model/saved/copy-document.ts';
import { writeCopied } from '../../model/saved/copy-offset.ts';
import type { EditorController } from '../EditorController.ts';

/** Something that its user has written or drawn on a page, and that has lost its place there, or the right to it. */
export interface Loss {
  /** Missing for words of the project itself. */
  readonly page?: QZ_Page;
  /** What is lost as a whole; nothing where words are missing in something that is still there. */
  readonly component?: QZ_Component;
  readonly words: string;
  /** Whether it has a place by now, as when a colleague has taken the deletion back. */
  readonly isThere?: () => boolean;
}

export const writtenMeanwhile = 'Somebody else has written in what you have deleted';

/** What the user reads where the thing itself is still there, as when two have written in one cell while one of them was offline. */
const reasonsWhereItStays = new Map([
  [deletedByOthers, 'Somebody else has replaced or deleted what you wrote'],
  [writtenMeanwhile, 'You have replaced or deleted what somebody else has just written'],
]);

/** What comes together is one thing in the drawer and one notice. What takes the place of something follows it that soon, in milliseconds. */
const togetherTime = 600;

/** What is lost now, by its editor and the reason, until its user is told. */
const gathering = new WeakMap<EditorController, Map<string, LostWork>>();

/** What its user was told of last. */
const told = new WeakMap<EditorController, LostWork>();

/**
 * The one way of whatever meets the end of its place or of its right, whoever ends it: it lies in the drawer at once, with all its words,
 * and is offered. `isOfOthers` says whether others have written it, or may have. Answers the id that it has in the drawer.
 */
export function loseWork(editor: EditorController, reason: string, losses: readonly Loss[], isOfOthers = false): string | undefined {
  if (losses.length === 0) return undefined;
  const all = gathering.get(editor) ?? new Map<string, LostWork>();
  gathering.set(editor, all);
  const lost = all.get(reason) ?? new LostWork(editor, reason, isOfOthers, () => all.delete(reason));
  all.set(reason, lost);
  lost.add(losses);
  return lost.id;
}

class LostWork {
  readonly id = crypto.randomUUID();
  private losses: readonly Loss[] = [];
  private timer = 0;

  constructor(
    private readonly editor: EditorController,
    private readonly reason: string,
    private readonly isOfOthers: boolean,
    private readonly end: () => void,
  ) {}

  private get name(): string {
    const stays = this.losses.every(({ component }) => !component);
    return (stays && reasonsWhereItStays.get(this.reason)) || this.reason;
  }

  add(losses: readonly Loss[]): void {
    for (const loss of losses) {
      const known = this.losses.filter(({ component }) => component && component.cid === loss.component?.cid);
      // The same may be told twice. It may also have come back meanwhile, and gone again with other words.
      if (known.some(({ words }) => holdsWords(words, loss.words))) continue;
      const isOutdated = (each: Loss) => known.includes(each) && holdsWords(loss.words, each.words);
      this.losses = [...this.losses.filter((each) => !isOutdated(each)), loss];
    }
    void this.keep();
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.tell(), togetherTime);
  }

  private keep(): Promise<void> {
    const words = this.losses.map((loss) => loss.words.trim()).filter(Boolean);
    const copied = this.copied;
    return leaveWords(this.name, words.join('\n\n'), {
      id: this.id,
      ...(copied && { copied }),
      isOfOthers: this.isOfOthers,
    });
  }

  private tell(): void {
    const isComing = this.losses.some(({ page }) => page && qz_main.rtc?.isUnsettled?.(page));
    // Whoever goes on in the same field brings its first letters again.
    const written = writtenIn(document.documentElement);
    const isGoingOn = written && this.losses.some((loss) => !loss.component && written.startsWith(loss.words.trim()));
    if (isComing || isGoingOn) {
      this.timer = window.setTimeout(() => this.tell(), togetherTime);
      return;
    }
    this.end();
    const lost = this.losses.filter(({ isThere }) => !isThere?.());
    if (lost.length === 0) {
      void throwAway(this.id);
      return;
    }
    if (lost.length < this.losses.length) {
      this.losses = lost;
      void this.keep();
    }
    // Whoever typed on has the whole of it here.
    const before = told.get(this.editor);
    if (before?.losses.every((old) => lost.some((loss) => isLater(loss, old)))) void throwAway(before.id);
    told.set(this.editor, this);
    const canReturn = this.isOfOthers || this.reason === deletedByOthers;
    if (canReturn && this.editor.EDITOR && lost.some(({ component }) => component))
      notice(this.name, { action: 'Bring it back', run: () => void this.bringBack(), time: 20_000 });
    else notice(this.name, { action: 'Show', run: () => void this.show(), time: 20_000 });
  }

  private async show(): Promise<void> {
    const { showAllKept } = await import('#common/kept/offer.ts');
    await showAllKept(this.id);
  }

  /** Puts back what has gone, each thing where it was. Where another state of it stands there by now, both stay. */
  private async bringBack(): Promise<void> {
    // A colleague may have done so already.
    const losses = this.losses.filter(({ isThere }) => !isThere?.());
    const pages = new Set(losses.flatMap(({ page }) => (page && QZ_PagePool.getPage(page.eid)) ?? []));
    for (const page of pages)
      await this.bringBackTo(
        page,
        losses.filter((loss) => loss.page === page),
      );
    this.losses = losses.filter(({ component, page }) => !component || !page || !pages.has(page));
    await (this.losses.length === 0 ? throwAway(this.id) : this.keep());
    // The notice may have taken the place of another.
    await (await import('#common/kept/offer.ts')).offerKept();
  }

  private async bringBackTo(page: QZ_Page, losses: readonly Loss[]): Promise<void> {
    const { editor } = this;
    await editor.viewPage(page);
    const components = componentsOf(losses);
    const isFree = ({ cid, eid, onPage }: QZ_Component) => !onPage && !page.getComponentByCID(cid) && !page.getComponentByID(eid);
    // The last state of something that has gone twice takes its place.
    const isLast = ({ cid }: QZ_Component, index: number) => components.findLastIndex((each) => each.cid === cid) === index;
    const others = components.filter((component, index) => !isLast(component, index) || !isFree(component));
    const copy = others.length > 0 ? await readCopy(copyOf(editor, others)) : null;
    QZ_ChangeManager.edit([page], () => {
      for (const component of components) {
        if (others.includes(component)) continue;
        // An earlier state of it, as from a revision, may lie there.
        const isCovering = page.childComponents.data.some(
          ({ NAME, x, y }) => NAME === component.NAME && x === component.x && y === component.y,
        );
        page.addComponent(component);
        if (isCovering) component.moveBy(beside, beside);
      }
      copy?.addTo(page, { dx: beside, dy: beside });
    });
  }

  private get copied(): string {
    const components = componentsOf(this.losses);
    return components.length > 0 ? copyOf(this.editor, components) : '';
  }
}

/** Whether one is a later state of the same component. */
const isLater = ({ component, words }: Loss, old: Loss) =>
  component !== undefined && component.cid === old.component?.cid && holdsWords(words, old.words);

const componentsOf = (losses: readonly Loss[]) => [...new Set(losses.flatMap(({ component }) => component ?? []))];

/** How far a second state of something lies from the first, in page units. */
export const beside = 20;

/** What is on no page any more has no group there either. */
const copyOf = ({ copyRoot }: EditorController, components: readonly QZ_Component[]) =>
  `<${copyRoot}>${components.map((component) => writeCopied(component, false)).join('')}<qzGroupList></qzGroupList></${copyRoot}>`;
