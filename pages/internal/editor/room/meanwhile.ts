import { holdsWords } from '#common/kept/holds-words.ts';
import type { Edit, NumberedEdit } from '#contract/rooms/edits.ts';
import { type Loss, loseWork, writtenMeanwhile } from '../canvas/project/lost-work.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { valueAfter } from '../model/sharing/merge.ts';
import { QZ_MetaUndo } from '../model/undo/QZ_MetaUndo.ts';
import { QZ_PositionUndo } from '../model/undo/QZ_PositionUndo.ts';
import type { QZ_UndoDAO } from '../model/undo/QZ_UndoDAO.ts';
import { type Brought, broughtBy } from './brought.ts';
import { fetchedTexts, hasMore, takenFrom } from './fetched-texts.ts';
import { lossOf, missingIn, textOf, withoutBegun } from './keeping.ts';
import type { RoomController } from './RoomController.ts';
import { isProperty, removedBy } from './writes.ts';

/** So much has happened since that the service does not know it one by one any more. */
const perhapsWritten = 'Others may have written in what you have deleted';

/** How long what is about to be sent waits for its pages, in milliseconds. */
const longestWait = 5000;

interface Written extends Brought {
  readonly document: string;
}

/**
 * What this window takes away goes for all, also with what others have written there since, and these may have closed their windows:
 * whoever has taken it is offered the new words.
 */
export const meanwhileOperations = {
  /** Somebody has written in what this window has deleted, though the service does not know that yet. An undo brings it with the new words. */
  offerDeleted(page: QZ_Page, edit: Edit<'changesync'>): void {
    const { changeobj: change } = edit;
    if (!isProperty(change) || !this.own.overwrites(page.eid, change.cid) || page.getComponentByCID(change.cid)) return;
    const component = deletedHere(page, change.cid);
    if (!component) return;
    const before = textOf(component);
    component.e2xml.setProperty(change.propName, valueAfter(component, change, component.e2xml.settings.properties[change.propName]));
    // A drawing may have no words.
    const isNews = wordsOf(edit).length > 0 || !holdsWords(before, textOf(component));
    if (isNews) loseWork(this.editor, writtenMeanwhile, [lossOf(page, component, [], false)], true);
  },

  /** Call it before edits that the service does not have are done again to a page that was fetched. */
  noteTaken(page: QZ_Page, edits: readonly Edit[]): void {
    const cids = edits.flatMap((edit) => (edit.cmd === 'changesync' ? removedBy(edit.changeobj) : []));
    this.taken.set(
      page,
      cids.flatMap((cid) => page.getComponentByCID(cid) ?? []),
    );
    this.fetched.set(page, fetchedTexts(page, edits, this.fetched.get(page)));
  },

  /**
   * Call it before the edits of this window go out that have waited, be it from an earlier one. `edits` are all since the first of them was
   * made, and missing when that were too many. Nothing waits when it answers nothing.
   */
  offerWritten(edits: readonly NumberedEdit[] | undefined): Promise<void> | undefined {
    const { changed } = this.own;
    const isUnseen = ({ document, seq }: NumberedEdit, cid: string) =>
      [`${document} ${cid}`, document].some((place) => seq > Math.max(this.heard, changed.get(place) ?? Number.POSITIVE_INFINITY));
    const written = edits && writtenIn(edits, (edit, cid) => !this.own.has(edit) && isUnseen(edit, cid));
    if (changed.size === 0 || written?.length === 0) return undefined;
    return this.offerAll(written).catch(reportError);
  },

  async offerAll(written: readonly Written[] | undefined): Promise<void> {
    const documents = new Set((written ?? this.own.all).map(({ document }) => document));
    const pages = [...documents].flatMap((eid) => QZ_PagePool.getPage(eid) ?? []);
    await this.whenFetched(pages, longestWait);
    if (written) {
      const losses = written.flatMap((each) => this.lossBy(each) ?? []);
      loseWork(this.editor, writtenMeanwhile, losses, true);
      return;
    }
    const isNews = (page: QZ_Page, component: QZ_Component) => {
      const known = deletedHere(page, component.cid);
      return !holdsWords(known ? textOf(known) : '', textOf(component)) || hasMore(component, known);
    };
    const losses = pages.flatMap((page) => {
      const components = (this.taken.get(page) ?? []).filter((component) => isNews(page, component));
      const texts = (this.fetched.get(page) ?? []).flatMap((text) => takenFrom(page, text) ?? []);
      return [
        ...components.map((component) => lossOf(page, component, [], false)),
        ...texts.flatMap((brought) => this.lossBy({ document: page.eid, ...brought }) ?? []),
      ];
    });
    loseWork(this.editor, perhapsWritten, losses, true);
  },

  /** Resolves when these pages are as the service has them, with the edits of this window that wait. */
  async whenFetched(pages: readonly QZ_Page[], patience = Number.POSITIVE_INFINITY): Promise<void> {
    await this.showing;
    const start = performance.now();
    while (pages.some((page) => this.renewing.has(page)) && performance.now() - start < patience)
      await new Promise((resolve) => setTimeout(resolve, 10));
    await Promise.all(pages.map((page) => this.editor.loadPage(page).catch(() => {})));
  },

  /** What has become of the words of others in one component. */
  lossBy({ document, cid, words }: Written): Loss | undefined {
    const page = QZ_PagePool.getPage(document);
    if (!page) return { words: words.join('\n') };
    const missing = () => missingIn(page, cid, words);
    const lost = missing();
    if (lost) return lost.length > 0 ? { page, words: lost.join('\n'), isThere: () => missing()?.length === 0 } : undefined;
    const component = this.taken.get(page)?.find((each) => each.cid === cid);
    return component && lossOf(page, component, words, false);
  },
} satisfies ThisType<RoomController>;

/** What is still there of all that these edits have brought: its writer may have thrown some of it away. */
function writtenIn(edits: readonly NumberedEdit[], isMeant: (edit: NumberedEdit, cid: string) => boolean): Written[] {
  const all = new Map<string, Written & { readonly whole: unknown }>();
  for (const edit of edits) {
    const change = edit.cmd === 'changesync' && edit.changeobj;
    if (!change || !isProperty(change) || !isMeant(edit, change.cid)) continue;
    const { document } = edit;
    const { cid, propName, propValue: whole } = change;
    const place = `${document} ${cid} ${propName}`;
    all.set(place, { document, cid, whole, words: [...(all.get(place)?.words ?? []), ...wordsOf(edit)] });
  }
  return [...all.values()].flatMap(({ whole, words, ...place }) => {
    const left = withoutBegun(words).filter((each) => typeof whole !== 'string' || holdsWords(whole, each));
    return left.length > 0 ? { ...place, words: left } : [];
  });
}

/** An edit of another version that cannot be read was passed over when it came. */
function wordsOf(edit: Edit): readonly string[] {
  try {
    return broughtBy(edit).flatMap(({ words }) => words);
  } catch {
    return [];
  }
}

const deletedHere = (page: QZ_Page, cid: string) => page.undo.flatMap(movedBy).find((component) => component.cid === cid);

const movedBy = (entry: QZ_UndoDAO): QZ_Component[] =>
  entry instanceof QZ_MetaUndo ? entry.metaObj.flatMap(movedBy) : entry instanceof QZ_PositionUndo ? [entry.obj] : [];
