/*
 * Keeps the page pool, the title and the sections in step with the numbered edits of a project
 * while this window's own edits are still pending. `take` applies an edit from the room, except
 * where a pending own edit overwrites the same thing, and `confirm` advances the agreed state when
 * own edits get their number. `order` holds only what is numbered; `sort` lays the pending moves
 * over it to get what is shown. After a fresh fetch, `repeat` puts the pending edits back on top.
 */
import type { Edit, EditFields, NumberedEdit, TreeEntry } from '#contract/rooms/edits.ts';
import { reorder, treeReordering } from '#contract/rooms/reorder.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { OrderedList } from '../model/OrderedList.ts';
import { takeProjectSize } from '../model/page-size.ts';
import { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { changeSidebarPersonas, putSidebarPersonaLast, sidebarSection } from '../model/saved/sidebar-personas.ts';
import type { OwnEdits } from './OwnEdits.ts';
import { passOver } from './pass-over.ts';
import { treeFields } from './writes.ts';

/** The project's list of pages, its title and its sections, which follow the co-editors as `SharedPage` does. */
export class SharedTree {
  /** The order as of the last numbered edit. */
  private order: string[] = idsOfAll();
  /** The last numbered edit that the saved text holds, as far as this window knows. */
  savedAt = 0;

  /**
   * The page pool must be filled before this is built, because `order` starts from the pages it
   * holds at that moment.
   */
  constructor(
    private readonly editor: EditorController,
    private readonly own: OwnEdits,
    public seq: number,
  ) {}

  /** Whether the saved text holds every edit. The text alone does not tell: two that undo each other leave it as this window had saved it. */
  get isSaved(): boolean {
    return this.seq <= this.savedAt && this.own.of('').length === 0;
  }

  /**
   * The content of the own edits is on show already, so only the order is caught up. A persona
   * whose record has an `eid` goes to the end, behind those that others added with an earlier
   * number.
   */
  confirm(seq: number, edits: readonly Edit[]): void {
    this.seq = seq;
    this.order = edits.map(treeReordering).reduce(reorder, this.order);
    const { editor } = this;
    for (const edit of edits)
      if (edit.cmd === 'sidebarConceptBuilder' && edit.record.eid)
        editor.takeSection(sidebarSection, putSidebarPersonaLast(editor.projectSections.get(sidebarSection), edit.record.cid));
  }

  /**
   * `seq` advances before anything is applied, so an edit that fails still counts as taken and
   * does not stop the ones after it.
   */
  take(edit: NumberedEdit): void {
    this.seq = edit.seq;
    try {
      if (edit.cmd === 'changesync') this.rename(edit);
      if (edit.cmd === 'projectSection' && !this.own.overwrites('', `<${edit.section}>`)) this.editor.takeSection(edit.section, edit.xml);
      if (edit.cmd === 'sidebarConceptBuilder') this.takePersona(edit);
      if (edit.cmd === 'projectSize' && !this.own.overwrites('', 'page size')) takeProjectSize(this.editor.projectObj, edit);
      // Only edits that name a page go on; the others leave the order as it is.
      if (!('eid' in edit) || typeof edit.eid !== 'string') return;
      // A pending own edit can hold back the change, but the numbered order advances regardless,
      // since `sort` adds the own moves separately.
      if (!this.own.overwrites('', edit.eid)) this.change(edit);
      this.order = reorder(this.order, treeReordering(edit));
      this.sort();
    } catch (error) {
      passOver(edit, error);
    }
  }

  /** Does again what this window had done before the list was fetched anew. */
  repeat(edits: readonly Edit[]): void {
    for (const edit of edits) {
      // These are the pending edits themselves: with the check for older edits they would be held
      // back by their own entries.
      if ('eid' in edit) this.change(edit, false);
      if (edit.cmd === 'projectSize') takeProjectSize(this.editor.projectObj, edit);
      if (edit.cmd === 'projectSection') this.editor.takeSection(edit.section, edit.xml);
      if (edit.cmd === 'sidebarConceptBuilder') this.changePersona(edit);
    }
    this.sort();
  }

  private change(edit: Edit & TreeEntry, isOlder = true): void {
    const { cmd, eid } = edit;
    const page = QZ_PagePool.getPage(eid);
    if (cmd === 'delPage') {
      if (page) QZ_PagePool.deletePage(page);
      return;
    }
    // A change to a page that is no longer in the pool is dropped; only `addPage` may create one.
    if (cmd !== 'addPage' && !page) return;
    const changed = page ?? Object.assign(new QZ_Page(), { eid });
    for (const field of treeFields[cmd as keyof typeof treeFields] ?? []) {
      // A field that is missing or of another type than the page has leaves the page's value
      // alone.
      if (typeof edit[field] !== typeof changed[field]) continue;
      if (!isOlder || !this.own.overwrites('', `${eid} ${field}`)) Object.assign(changed, { [field]: edit[field] });
    }
    if (page) return;
    changed.createPageData();
    QZ_PagePool.addPage(changed);
  }

  private takePersona({ op, record }: EditFields['sidebarConceptBuilder']): void {
    const { cid } = record;
    // Drops each field that a pending own edit overwrites: with an own `characterBio` pending for
    // 'kept', the key `cb kept characterBio` matches, and an incoming bio is left out while the
    // other fields pass.
    const fields = Object.entries(record).filter(([name]) => name === 'cid' || !this.own.overwrites('', `cb ${cid} ${name}`));
    this.changePersona({ op, record: { ...Object.fromEntries(fields), cid } });
  }

  private changePersona(change: EditFields['sidebarConceptBuilder']): void {
    const { editor } = this;
    editor.takeSection(sidebarSection, changeSidebarPersonas(editor.projectSections.get(sidebarSection), change));
  }

  private rename(edit: Edit<'changesync'>): void {
    const { changeobj } = edit;
    const { projectObj } = this.editor;
    if (changeobj.type !== 'updateProjectTitle' || typeof changeobj.title !== 'string') return;
    if (projectObj && !this.own.overwrites('', 'title')) projectObj.title = changeobj.title;
  }

  private sort(): void {
    const order = this.own.of('').map(treeReordering).reduce(reorder, this.order);
    // The set keeps the first place of each id, so pages the order does not know come last: order
    // p2, p1 and a pool of p1, p2, p3 give p2, p1, p3. Ids without a page fall out in the next
    // step.
    const ids = new Set([...order, ...idsOfAll()]);
    QZ_PagePool.setPages(new OrderedList([...ids].flatMap((eid) => QZ_PagePool.getPage(eid) ?? [])));
    QZ_PagePool.mapPages();
  }
}

const idsOfAll = () => QZ_PagePool.getPages().data.map(({ eid }) => eid);
