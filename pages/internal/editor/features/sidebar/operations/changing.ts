/*
 * Changes projects from the sidebar and keeps its rows in step with the service. Renaming, icons,
 * favorites and order go through `showAtOnce`, while locking and the trash wait for the answer
 * before the rows change. One project can have rows in several groups, so changes to a row go to
 * each copy that the listing finds. The open project needs more care: its editor renames it, its
 * work is saved before it is locked or trashed, and the window leaves it when its row is removed.
 * The methods run with the sidebar's controller as `this`.
 */
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { forgetNext } from '#editor/store/next-project.ts';
import type { NamedSpace } from '#subjects/notices/LogController.ts';
import { attempt } from '#subjects/workspaces/attempt.ts';
import { renameItem, saveOrder, setItemIcon, setProjectLocked, trashItem } from '#subjects/workspaces/items.ts';
import { moveAndTell } from '#subjects/workspaces/moving.ts';
import { eraseItem, eraseSpace, restoreItem, restoreSpace } from '#subjects/workspaces/trash.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';
import { asProject, asSpace, type SlimProject } from '../records.ts';
import type { ProjectPlace } from '../SidebarListing.ts';
import type { TrashItem } from '../SidebarState.ts';

/** Changes projects. The operations of `common/workspaces/` call the service, tell the members and say what fails. */
export const projectChangingOperations = {
  /** Shows `after` at once, and `before` again when the service refuses. */
  async showAtOnce<Value>(show: (value: Value) => void, before: Value, after: Value, save: () => Promise<boolean>): Promise<void> {
    // `changes` only counts up, while `pendingChanges` comes down again once the answer is there.
    // `save` has to answer false for a failure: if it rejected, neither the old state nor the
    // count would come back.
    this.changes++;
    this.pendingChanges++;
    show(after);
    this.render();
    if (!(await save())) show(before);
    this.pendingChanges--;
    this.render();
    this.refreshSoon();
  },

  changeCopies(id: string, change: Partial<SlimProject>): void {
    // The rows are changed in place, so whoever holds one of them sees the new values too.
    for (const row of this.listing.copiesOf(id)) Object.assign(row, change);
  },

  /** The open project is renamed by its editor, which tells its room too. */
  renameProject(row: SlimProject, title: string): Promise<void> {
    const project = asProject(row);
    // The press that has led here has asked for it with its old title.
    forgetNext(row.id);
    // The editor's answer is not used: the renaming counts as done if the project bears the new
    // title afterwards.
    const byEditor = () => this.editor.setProjectTitle(title).then(() => this.editor.projectObj?.title === title);
    const save = this.editor.projectObj && row.id === this.openId ? byEditor : () => renameItem(project, title);
    // `row.title` is read before `show` runs, which may overwrite it in this very row. Read later,
    // the old title would be lost for the way back.
    return this.showAtOnce((title) => this.changeCopies(row.id, { title }), row.title, title, save);
  },

  async setProjectIcon(row: SlimProject, chosen: string): Promise<void> {
    if (chosen !== row.icon)
      await this.showAtOnce(
        (icon) => this.changeCopies(row.id, { icon }),
        row.icon,
        chosen,
        () => setItemIcon(row, chosen),
      );
  },

  setFavorite(row: SlimProject, favorite: boolean): Promise<void> {
    const { items, expanded } = this.state;
    const before = items.favorites ?? [];
    // The row is taken out first, so that it cannot be listed twice: favoring b in [a, b] gives
    // [b, a]. `before` stays as it was, for the case that the service refuses.
    const others = before.filter(({ id }) => id !== row.id);
    if (favorite) {
      expanded.favorites = true;
      this.revealTarget = { gid: 'favorites', id: row.id };
    }
    const call = () => QZ_DerezManager.setProjectFavorite(QZ_UserSession.getUser(), row.id, favorite);
    const save = () => attempt('Favorites could not be updated.', call(), (answer) => answer === 'updated');
    return this.showAtOnce((favorites) => Object.assign(items, { favorites }), before, favorite ? [{ ...row }, ...others] : others, save);
  },

  async reorderProject(gid: string, from: number, to: number): Promise<void> {
    const { items } = this.state;
    const [space, before = []] = [this.listing.spaceOf(gid), items[gid]];
    const moved = before[from];
    if (!space || !moved) return;
    // `to` counts in the list without the moved row. In [a, b, c], from 0 to 2 first leaves [b, c]
    // and then gives [b, c, a]. `toSpliced` copies, so `before` keeps the old order for the way
    // back.
    const after = before.toSpliced(from, 1).toSpliced(to, 0, moved);
    const ids = after.map(({ id }) => id);
    await this.showAtOnce(
      (rows) => Object.assign(items, { [gid]: rows }),
      before,
      after,
      () => saveOrder(asSpace(space), ids),
    );
  },

  async moveProject(row: SlimProject, dest: ProjectPlace): Promise<void> {
    // The place may have no space yet, so its id is asked for first, and without one nothing is
    // moved.
    const id = await this.withTargetSpace(dest);
    if (!id) return alert('The project could not be moved.');
    const to = { id, title: dest.title, clientid: dest.company };
    const follow = (place: NamedSpace) => {
      const gid = this.listing.homeGroupOf(place.id);
      if (row.id === this.openId) this.bar.takeSpace(place, gid === 'private');
      if (gid) this.revealProject(gid, row.id);
      this.refreshSoon();
    };
    await moveAndTell(asProject(row), to, { follow });
    this.refreshSoon();
  },

  /** The room gives the open project its new role: nothing is loaded again. */
  async setLocked(gid: string, row: SlimProject, readonly: boolean): Promise<void> {
    await this.saveIfOpen(row);
    // Nothing is shown ahead here: the rows keep their old state unless the service agrees.
    if (!(await setProjectLocked(asProject(row), readonly))) return;
    this.changeCopies(row.id, { readonly });
    this.revealProject(gid, row.id);
  },

  async trashProject(row: SlimProject): Promise<void> {
    await this.saveIfOpen(row);
    await trashItem(asProject(row));
  },

  /** A copy has what was saved, and a locked or trashed project takes no more. */
  async saveIfOpen({ id }: SlimProject): Promise<void> {
    if (id === this.openId) await this.editor.saveWork();
  },

  removeRow(id: string): void {
    const { items } = this.state;
    this.changes++;
    // Each group gets a new list, and one that has no rows loaded stays undefined.
    for (const [gid, rows] of Object.entries(items)) items[gid] = rows?.filter((row) => row.id !== id);
    // A project that gives way to another stays in the list for as long as it shows.
    if (id === this.openId && this.bar.isLeaving) return;
    this.render();
    if (id === this.openId) void this.bar.leaveLostProject();
  },

  async restoreTrashItem(item: TrashItem): Promise<void> {
    if (await (item.kind === 'space' ? restoreSpace(item.space) : restoreItem(item.project))) this.dropTrashItem(item);
  },

  async deleteTrashItem(item: TrashItem): Promise<void> {
    const detail = `Delete "${item.title}" ${item.kind === 'space' ? 'and all its projects ' : ''}forever? This cannot be undone.`;
    if (!(await confirm('Delete forever', { detail, action: 'Delete forever', danger: true }))) return;
    const notices = ['atelionproject_delete', 'atelionproject_trashdelete'];
    if (await (item.kind === 'space' ? eraseSpace(item.space) : eraseItem(item.project, notices))) this.dropTrashItem(item);
  },

  dropTrashItem({ id }: TrashItem): void {
    // Without a loaded list of the trash there is nothing to filter, and `&&=` leaves it that way.
    this.trashItems &&= this.trashItems.filter((item) => item.id !== id);
    this.render();
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;
