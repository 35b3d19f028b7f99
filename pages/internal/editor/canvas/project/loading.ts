import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { keepTypedKeys } from '#common/utils/keep-typed-keys.ts';
import { wordsOfKeys } from '#common/utils/keys.ts';
import { afterPaint, giveWay } from '#common/utils/next-frame.ts';
import { deletedByOthers, keepLostWords } from '#common/widgets/lost-words.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { cancelPresses } from '#stage/run-gesture.ts';
import { returnFromInside } from '#subjects/return-from-inside.ts';
import { makeDueEdits } from '../../model/due-edits.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PageData } from '../../model/QZ_PageData.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { pageLookOf } from '../../model/saved/copy-page.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { readProjectXML } from '../../model/saved/project-xml.ts';
import { keepForm } from '../../model/saved/written-page.ts';
import type { ProjectStore, StoredPage } from '../../store/ProjectStore.ts';
import type { EditorController } from '../EditorController.ts';
import { keepsAside } from '../modes/suggesting.ts';
import { leaveBehind, leaveDeleted, withRest, wordsOfText } from '../text-editing/taken-away.ts';
import { goOnWriting } from '../text-editing/text-editing.ts';
import { addressPart } from '../view/address.ts';
import { preparePanel } from '../view/panels.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { drawAhead, takePlace } from './draw-ahead.ts';
import { endGlimpse, followGlimpse, leavePicture, showGlimpse } from './glimpse.ts';
import { keepLastPage, lastPageOf } from './last-page.ts';
import { pageDraftOf, recoverPages, resumeEdits, takeDrafts } from './recovering.ts';
import { tellSection } from './sections.ts';

/** Requests under way, one for each page. */
const requests = new WeakMap<QZ_Page, Promise<void>>();
/** The same for what is read anew, until all of the page is back in its place. */
const renewals = new WeakMap<QZ_Page, Promise<void>>();

interface Asked {
  readonly answer: StoredPage | null | undefined | Promise<StoredPage | null | undefined>;
  /** What the page is to hold instead. */
  readonly content?: string | undefined;
}

/** What was asked ahead for a page that is about to be filled. */
const answers = new WeakMap<QZ_Page, Asked>();

/** Reading so many components takes a while, and so does drawing them. */
const many = 100;
/** The same for tables, long texts and the like, of which each takes the browser long. */
const manyLarge = 8;
/** A page that is read anew leaves its place empty. From so many components on, a picture shows there until it comes. */
const manyRenewed = 1000;
/** The length of a stored text that takes a while to read. */
const long = 100_000;

/** The project and its pages come to the canvas. */
export const loadingOperations = {
  async openProject(store: ProjectStore): Promise<void> {
    this.store = store;
    followGlimpse(this);
    this.projectObj = await store.open();
    const { permissionType, readonly, isdeleted } = this.projectObj;
    this.takeRole(readonly || isdeleted ? 'Reviewer' : permissionType);
    // No place is kept for a panel that floats, and the page finds its own beside it.
    this.hasShownPage ||= this.isSideFloating;
    const draftsTaken = takeDrafts(this, this.projectObj.id);
    this.loadProjectXML(this.projectObj.data ?? '');
    const first = this.findFirstPage();
    // The page is fetched while the drafts are read.
    if (first) answers.set(first, { answer: askForPage(store, first) });
    await draftsTaken;
    const { unsaved } = this.projectObj;
    // The list of pages comes first: it says which pages there are.
    if (unsaved) qz_main.rtc?.takeOverEdits(this.drafts?.takeEdits('') ?? []);
    qz_main.rtc?.followTree(unsaved);
    resumeEdits(this);
    const isEmpty = QZ_PagePool.getPages().size() === 0;
    if (isEmpty) await recoverPages(this);
    const page = this.get1stPage();
    // Co-editors have changed the list of pages.
    if (first && first !== page) answers.delete(first);
    await this.viewPage(page);
    if (this.EDITOR) this.renewPictures(this.projectObj.outdatedPictures ?? [], false);
    if (!isEmpty) void afterPaint().then(() => recoverPages(this));
  },

  /** Reviewers look at the project, as everybody does in a window that only shows. */
  takeRole(role: Role | ''): void {
    if (this.projectObj) this.projectObj.permissionType = role;
    qz_main.PERMISSION = role || 'Owner';
    this.RENDER = qz_main.RENDER ?? false;
    this.VIEWER = qz_main.VIEWER || role === 'Reviewer';
    this.EDITOR = !this.VIEWER;
    if (this.pageloaded) this.tellView();
  },

  /** Reads the settings and the pages of the project. */
  loadProjectXML(text: string): void {
    const before = [...this.projectSections.keys()];
    this.projectSections.clear();
    readProjectXML(text, this);
    for (const name of new Set([...before, ...this.projectSections.keys()])) tellSection(this, name);
  },

  /** The page named by the address; else, for editors, the one that they left last, and for viewers the first that is made for them. */
  findFirstPage(): QZ_Page | undefined {
    const named = QZ_PagePool.getPage(addressPart('page') ?? '');
    const other = this.VIEWER ? QZ_PagePool.getOffered()[0] : QZ_PagePool.getPage(lastPageOf(this.projectObj?.id ?? ''));
    return named ?? other ?? QZ_PagePool.getPages().data.find(({ folder }) => !folder);
  },

  /** The page with which the window begins. A new project gets one. */
  get1stPage(): QZ_Page {
    const first = this.findFirstPage();
    if (first) return first;
    const page = QZ_PagePool.addNewPage();
    // Viewers store nothing. Any Editor may give an empty project its first page, as a saved project.
    if (this.rights.mayChangeSiteMap) qz_main.rtc?.siteMapSync('addPage', page);
    void this.storeTree();
    return page;
  },

  /**
   * Shows a page above its masters. The one that is open is drawn again with `force`; with `reload` its content is fetched again.
   * When the user goes on to another page meanwhile, that one shows.
   */
  async viewPage(page: QZ_Page, force = false, reload = false): Promise<void> {
    if ((page === this.page && !force && !reload) || keepsAside(this, page)) return;
    makeDueEdits();
    cancelPresses();
    if (page !== this.page) endGlimpse(this);
    this.viewportStateController.save();
    this.disableSelectMode();
    this.closeGroupEditing();
    this.clearSelection();
    if (reload) page.remove();
    const pages = [page, ...this.mastersOf(page)];
    const isFirst = this.loadedPages.length === 0;
    this.page = page;
    this.loadedPages = pages;
    this.pageloaded = false;
    this.loadingProblem = undefined;
    // The browser has enough to do until the window shows.
    if (isFirst) void afterPaint().then(() => this.formAddressHash());
    else this.formAddressHash();
    if (this.EDITOR && !this.RENDER && QZ_PagePool.getPage(page.eid)) keepLastPage(this.projectObj?.id ?? '', page.eid);
    this.redraw();
    try {
      await Promise.all(pages.map((each) => this.loadPage(each)));
      const isLong = page.childComponents.size() > many || page.largeCount > manyLarge;
      if (isLong && !this.RENDER) await drawAhead(this, pages, isFirst && !this.glimpse);
      if (this.loadedPages === pages) showLoadedPages(this);
    } catch (error) {
      if (this.loadedPages === pages) {
        endGlimpse(this);
        this.loadingProblem = error as Error;
        if (this.hasShownPage) returnFromInside(error);
      }
    }
    this.redraw();
    if (!this.hasShownPage) void afterPaint().then(() => openPanels(this));
  },

  /** What has come is not for this user any more: the reason takes its place. Only what the user has not saved yet is kept. */
  takeAwayPages(reason: string): void {
    for (const page of this.loadedPages) if (!page.changed) page.remove();
    this.canvas.pages.replaceChildren();
    this.pageloaded = false;
    this.loadingProblem = new Error(reason);
    this.redraw();
  },

  /** Fetches a page that is not loaded, with the code of its components. Rejects when that fails; it can then be asked for again. */
  loadPage(page: QZ_Page): Promise<void> {
    const underWay = requests.get(page);
    // A page counts as loaded a moment before the changes of symbols and co-editors are in it: until then its request goes on.
    if (underWay || page.loaded) return underWay ?? Promise.resolve();
    const request = this.fetchPage(page).finally(() => requests.delete(page));
    requests.set(page, request);
    return request;
  },

  async fetchPage(page: QZ_Page): Promise<void> {
    const asked: Asked = answers.get(page) ?? { answer: this.store?.loadPage(page.eid) };
    answers.delete(page);
    const part = await this.store?.takePart?.(page.eid);
    if (part) await showGlimpse(this, page, part, false, 1);
    const answer = await asked.answer;
    if (answer && answer.eid !== page.eid) throw new Error(`Page ${answer.eid} came instead of ${page.eid}`);
    if (answer) page.pagedata = Object.assign(new QZ_PageData(), answer);
    else page.createPageData();
    for (const { id, data } of page.pagedata.symbols) this.UPDATESYMBOLS_DATA.set(id, data);
    const draft = asked.content ?? (await pageDraftOf(this, page, (answer?.unsaved?.edits.length ?? 0) > 0));
    // One that is at hand takes the place of what shows, which has gone already.
    const isRenewed = answer === asked.answer;
    if (!isRenewed && page.pagedata.data.length > long) await giveWay();
    const text = draft ?? page.pagedata.data;
    await showGlimpse(this, page, text, isRenewed, isRenewed ? manyRenewed : undefined);
    await loadPage(page, text);
    // A draft was written after the symbols of its page had been updated.
    if (!draft) await this.applySymbolUpdates(page);
    if (draft) page.changed = true;
    if (asked.content) keepForm(page, asked.content);
    if (draft) await qz_main.rtc?.replace(page, asked.content ? 0 : answer?.unsaved?.seq);
    else await qz_main.rtc?.followPage(page, answer?.unsaved);
    // Asking for them takes as long as reading hundreds of components.
    if (page.childComponents.size() > many) await giveWay();
    this.addFonts(page);
  },

  /**
   * One of the pages that show has other content now. The view, the selection, the undo steps and what the user is writing stay. Whoever goes
   * to another page meanwhile is left alone there. Given its `content`, the page holds that from now on, which nobody else has yet, and not
   * what was saved.
   */
  async renewPage(page: QZ_Page, answer: StoredPage | null, content?: string): Promise<void> {
    // Of two at once, one would only show when the page is next opened, in place of what is stored by then.
    while (isBeingRead(page)) await this.whenRead(page);
    const renewing = this.readAnew(page, answer, content).finally(() => renewals.delete(page));
    renewals.set(page, renewing);
    return renewing;
  },

  /** Resolves when nothing is on its way to the page. Until then it may be empty. */
  async whenRead(page: QZ_Page): Promise<void> {
    while (isBeingRead(page)) await (renewals.get(page) ?? requests.get(page))?.catch(() => {});
  },

  async readAnew(page: QZ_Page, answer: StoredPage | null, content?: string): Promise<void> {
    const { page: open } = this;
    if (!open || !this.loadedPages.includes(page)) return;
    makeDueEdits();
    const { holder } = this.canvas;
    const { scrollLeft: left, scrollTop: top } = holder;
    const { textEditor } = this;
    const writing = textEditor?.handOver();
    const { worked } = this;
    const inside = worked?.handOver?.();
    const isInside = this.inside !== null;
    this.inside?.closeEditor?.();
    const typed: KeyboardEvent[] = [];
    const [first, reading] = [focusedElement(), { isOver: false }];
    let beside: HTMLElement | undefined;
    const isAwaited = () => {
      const field = focusedElement();
      // Until the page is there, nobody but the user can have gone into another field.
      if (!reading.isOver) beside = field !== first && isTextField(field) ? field : undefined;
      return this.page === open && !beside;
    };
    const endKeeping = (writing || inside) && keepTypedKeys(typed, isAwaited);
    const [undo, redo] = [[...page.undo], [...page.redo]];
    const selected = this.selectedItems.map((item) => (isGroup(item) ? item.GROUPID : item.cid));
    if (content) qz_main.rtc?.expectPage(page.eid);
    if (page === open && page.childComponents.size() >= manyRenewed) leavePicture(this, page);
    page.remove();
    if (content) Object.assign(page, pageLookOf(new QZ_Page()));
    answers.set(page, { answer, content });
    await this.viewPage(open, true);
    isAwaited();
    reading.isOver = true;
    page.undo.push(...undo);
    page.redo.push(...redo);
    const text = textEditor?.component;
    // With the letters that have found no field since.
    const written = () => (text ? withRest({ component: text, written: writing?.written ?? text.text }, wordsOfKeys(typed)) : '');
    if (this.page !== open) {
      if (textEditor && this.textEditor === textEditor) this.stopEditingText();
      if (text) leaveBehind(this, open, text.cid, wordsOfText(text, written()));
      else if (worked && inside) leaveBehind(this, open, worked.cid, inside.words + wordsOfKeys(typed));
      if (endKeeping) await endKeeping(false);
      return;
    }
    // Whoever has moved about on its picture stays where they are.
    if (!this.glimpse || page.childComponents.size() < manyRenewed) holder.scrollTo({ left, top, behavior: 'instant' });
    this.selectItems(selected.flatMap((id) => this.page?.getComponentByCID(id) ?? this.page?.groupManager.getGroupByID(id) ?? []));
    const again = this.getComponentByCId(worked?.cid ?? '');
    if (inside && !again) keepLostWords(deletedByOthers, inside.words + wordsOfKeys(typed));
    if (inside) await again?.continueWriting?.(inside);
    else if (isInside) again?.openEditor?.(this);
    if (text && !this.getComponentByCId(text.cid)) leaveDeleted(this, { component: text, written: written() });
    // What was written is on the page. Without letters to come, a field that closes when the focus leaves it stays open.
    else if (writing && (typed.length > 0 || !beside)) goOnWriting(this, writing);
    if (endKeeping) await endKeeping(this.textEditor !== null || again !== null);
    if (!endKeeping || !beside) return;
    this.stopEditingText();
    beside.focus();
  },

  /** The masters beneath a page, the nearest first. A circle of masters ends where it closes. */
  mastersOf(page: QZ_Page): QZ_Page[] {
    const chain = new Set([page]);
    for (let next = QZ_PagePool.getPage(page.masterPage); next && !chain.has(next); next = QZ_PagePool.getPage(next.masterPage))
      chain.add(next);
    return [...chain].slice(1);
  },

  /** Shows the open page again when other masters lie beneath it than before. */
  followMasters(): void {
    const { page, loadedPages } = this;
    const pages = page ? [page, ...this.mastersOf(page)] : [];
    const isSame = pages.length === loadedPages.length && pages.every((each, index) => each === loadedPages[index]);
    if (page && !isSame) void this.viewPage(page, true);
  },

  /** Forgets the master of the open page when it was deleted. */
  setMasterPage(): void {
    if (this.EDITOR && this.page && !QZ_PagePool.getPage(this.page.masterPage)) this.page.masterPage = '';
  },
} satisfies ThisType<WritableEditor>;

const isBeingRead = (page: QZ_Page) => renewals.has(page) || requests.has(page);

/** Puts the page and its masters onto the canvas, once all of them are loaded. */
export function showLoadedPages(editor: EditorController): void {
  const { loadedPages } = editor;
  const { pages } = editor.canvas;
  const drawn = loadedPages.map(({ layer }) => layer);
  // Once the view has its place, only what lies near it is drawn.
  for (const child of [...pages.children]) if (!drawn.includes(child as HTMLElement)) child.remove();
  if (!editor.pageloaded) takePlace(editor);
  let above: Element | null = null;
  for (const { element } of loadedPages) {
    // Moving a layer would load the frames in it anew.
    if (element.parentElement !== pages || element.nextElementSibling !== above) pages.insertBefore(element, above);
    element.style.contentVisibility = '';
    above = element;
  }
  if (loadedPages.some(({ isBehind }) => isBehind)) editor.widenDrawnArea();
  pages.style.opacity = '';
  editor.glimpse?.remove();
  editor.tellView();
}

/** The first page shows, or could not come: now the panels beside it may load. */
function openPanels(editor: WritableEditor): void {
  editor.hasShownPage = true;
  editor.redraw();
  requestIdleCallback(() => preparePanel(editor));
}

/** A failure is told to whoever takes the answer. */
function askForPage(store: ProjectStore, { eid }: QZ_Page): Promise<StoredPage | null> {
  const answer = store.loadPage(eid);
  answer.catch(() => {});
  return answer;
}
