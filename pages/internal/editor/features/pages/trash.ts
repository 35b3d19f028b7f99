/*
 * Runs the trash dialog and the operations behind it, written as methods that work on a
 * `PageController` as `this`. The listed pages and the selected one live on that controller; the
 * list and buttons are rendered from them, so a change shows after the dialog redraws. Restoring
 * and deleting both list the trash again, which clears the selection. Failures are told to the
 * user and end the operation.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Permission } from '#common/QZ_Permission.ts';
import { formatAgo } from '#common/records/dates.ts';
import { Unanswered } from '#common/remote.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { quotedWords } from '#common/utils/text.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { isReadable } from '../../model/saved/load-page.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
import type { DeletedPage } from '../../store/ProjectStore.ts';
import { addActivity } from '../record-activity.ts';
import type { PageController } from './PageController.ts';
import { tellPins } from './pins.ts';

/** In milliseconds: when a page that could not be fetched is asked for again. */
const retryTime = 1000;

/** Deleted pages wait until they are restored or deleted for good. */
export const pageTrashOperations = {
  async openTrash(): Promise<void> {
    // The body is rendered on each redraw, but the listing may start only once per opening;
    // without this flag each finished listing would redraw and start another.
    let isListing = false;
    // Null means not listed yet and shows the skeleton, so an earlier list does not flash up.
    this.trashCollection = null;
    const body = (dialog: Dialog<void>) => {
      if (!isListing) void this.listTrashFromServer().then((isListed) => (isListed ? dialog.redraw() : dialog.close()));
      isListing = true;
      return html`<div class="pages-trash">${trashList(this, dialog)}</div>`;
    };
    await openDialog({ title: 'Trash', width: 520, body, footer: (dialog) => trashButtons(this, dialog) });
  },

  /** False when it cannot be listed, which the user is told. */
  async listTrashFromServer(): Promise<boolean> {
    // A deletion still under way has to settle first, or its page could be missing from the list.
    // Whether it succeeded does not matter here.
    await Promise.allSettled([this.deletion]);
    const listed = await this.editor.store?.listDeletedPages?.().catch(tellProblem);
    // Rows are marked by object identity, so a selection from the old list cannot carry over to
    // the new one.
    this.selectedTrashPage = null;
    if (listed) this.trashCollection = listed;
    // An empty array is truthy, so an empty trash counts as listed.
    return Boolean(listed);
  },

  /** Brings a page from the trash to the end of the project, and opens it. That ends the dialog of the trash, if it was chosen there. */
  async restorePage(
    { eid, name, data, isWithoutText }: Pick<DeletedPage, 'eid' | 'name' | 'data' | 'isWithoutText'>,
    trash?: Dialog<void>,
  ): Promise<void> {
    const { editor } = this;
    if (!editor.admitsSiteMapChange()) return;
    // A page listed without its text has nothing to check yet; its text is loaded after the
    // restoration.
    if (!isWithoutText && !isReadable(data)) return alert('This page is damaged and cannot be restored.');
    // The page may have been deleted for good meanwhile, or restored by somebody else.
    if (!(await this.listTrashFromServer())) return;
    // Compared by id, because the listing above has just replaced the collection.
    if (!this.trashCollection?.some((page) => page.eid === eid)) return display_ActionIndicator('This page is no longer in the trash');
    try {
      await editor.store?.restorePage?.(eid);
    } catch (error) {
      return tellProblem(error);
    }
    // Not awaited: a failure with the pins is reported but does not hold up the restoration.
    if (editor.projectObj) tellPins(editor.projectObj, eid, 'restore').catch(reportError);
    const text = isWithoutText ? await this.textOfRestored(eid).catch(tellProblem) : data;
    // An empty text is valid and goes on; only undefined stops here.
    if (text === undefined) return;
    // The page's symbols may have changed while it lay in the trash.
    const updatedSymbols = [...this.extractSymbolIds(text)].join();
    const masterPage = parseMarkup(text).firstElementChild?.getAttribute('masterpage') ?? '';
    // The page may already be in the pool, and must not be added a second time.
    if (!QZ_PagePool.getPage(eid)) editor.addRecovered([{ eid, name }], { eid, updatedSymbols, masterPage });
    trash?.close();
    await editor.viewPage(QZ_PagePool.getPage(eid) ?? editor.get1stPage());
    await this.storePages();
  },

  /** Waits until the service answers: without its text a page would come back, and be stored, without its master. */
  async textOfRestored(eid: string): Promise<string> {
    // Only a missing answer is retried, after a pause and without a limit. Any other error leaves
    // the loop and is told by `restorePage`.
    for (;;) {
      try {
        return (await this.editor.store?.loadPage(eid))?.data ?? '';
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error;
        await new Promise((resolve) => setTimeout(resolve, retryTime));
      }
    }
  },

  async deleteTrashItem(): Promise<void> {
    // Kept in a constant, because the listing after the deletion clears the selection and the
    // activity still needs the id and name.
    const page = this.selectedTrashPage;
    if (!page) return display_ActionIndicator('No item selected!');
    const question = `Delete this page "${quotedWords(page.name)}" and all it revision history permanently. Continue?`;
    if (!(await this.mayDelete(question))) return;
    if (!(await this.deleted(this.editor.store?.deletePageForever?.(page), 'Page has been deleted!'))) return;
    addActivity('page', `delfromtrash--__--${page.eid}`, page.name, false);
  },

  async emptyTrash(): Promise<void> {
    const question = 'Do you want to delete all pages in trash and its revision history permanently ?';
    // The question comes before the store is called, since `deleted` receives a deletion that has
    // already started.
    if (!(await this.mayDelete(question, 'Note: It cannot be recovered again.'))) return;
    await this.deleted(this.editor.store?.emptyPageTrash?.(this.trashCollection ?? []), 'All pages in trash deleted!');
  },

  async mayDelete(question: string, detail?: string): Promise<boolean> {
    const isDenied = !this.editor.EDITOR || QZ_Permission.deny(this.editor.projectObj, 'canDeleteRevision');
    if (isDenied) display_ActionIndicator('Permission denied by project owner: To delete trash item');
    // Someone without the permission is told so and never sees the question.
    return !isDenied && confirm(question, { detail, action: 'Delete', danger: true });
  },

  /** Tells `success` only when the deletion has happened. */
  async deleted(deletion: Promise<void> | undefined, success: string): Promise<boolean> {
    try {
      await deletion;
    } catch (error) {
      tellProblem(error);
      // The list and the selection stay as they were, so the user can try again.
      return false;
    }
    display_ActionIndicator(success);
    // The result stays true even if this listing fails, because it speaks of the deletion alone.
    await this.listTrashFromServer();
    return true;
  },

  /** The symbols that the text of a page uses. */
  extractSymbolIds: (text: string): Set<string> => new Set(Array.from(text.matchAll(/symbolid="([^"]+)"/g), ([, id = '']) => id)),
} satisfies ThisType<PageController>;

function trashList(pages: PageController, dialog: Dialog<void>): unknown {
  const { trashCollection } = pages;
  // Null and an empty list are different states: still loading, and nothing in the trash.
  if (!trashCollection) return skeleton();
  if (trashCollection.length === 0) return emptyState('The trash is empty', { icon: 'trash', text: 'Deleted pages wait here.' });
  const row = (page: DeletedPage) => {
    const select = () => {
      pages.selectedTrashPage = page;
      dialog.redraw();
    };
    // One click selects, and a double click restores at once. `restorePage` checks for itself
    // whether the sitemap may be changed.
    return html`<li>
      <button class="qz-entry" aria-pressed=${page === pages.selectedTrashPage} @click=${select} @dblclick=${() => pages.restorePage(page, dialog)}>
        ${icon('file')}
        <span class="qz-grow qz-clip" title=${page.name}><b>${page.name}</b><small>${formatAgo(page.deleteDate)}${page.deletedBy && ` · ${page.deletedBy}`}</small></span>
      </button>
    </li>`;
  };
  return html`<ul aria-label="Deleted pages">${trashCollection.map(row)}</ul>`;
}

function trashButtons(pages: PageController, dialog: Dialog<void>): unknown {
  // No buttons while the list is loading or when it is empty.
  if (!pages.trashCollection?.length) return nothing;
  // The redraw waits for the action, so that it shows the list as the action left it.
  const press = (action: () => unknown) => async () => {
    await action();
    dialog.redraw();
  };
  const restore = () =>
    pages.selectedTrashPage ? pages.restorePage(pages.selectedTrashPage, dialog) : display_ActionIndicator('No item selected!');
  return html`<button class="qz-btn is-large is-plain pages-empty-trash" @click=${press(() => pages.emptyTrash())}>Empty trash</button>
    <button class="qz-btn is-large" @click=${press(() => pages.deleteTrashItem())}>Delete for good</button>
    ${pages.canChangePages ? html`<button class="qz-btn is-large is-main" @click=${press(restore)}>Restore</button>` : nothing}`;
}
