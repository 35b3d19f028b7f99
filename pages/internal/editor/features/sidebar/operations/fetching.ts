import { QZ_DerezManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Notice } from '#contract/notices/channel.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { fetchTrash } from '#subjects/workspaces/trash.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';
import { isListed, type SlimProject, slimProject, slimSpace } from '../records.ts';
import { ALWAYS_LOADED } from '../SidebarListing.ts';

const pageLength = 200;

/** The lists come from the service, and again after every notice of a change. What fails to come stays as it was. */
export const sidebarFetchingOperations = {
  async refresh(): Promise<void> {
    const first = this.shownGroups;
    const others = Promise.all([this.fetchAutomations(), ...first.map((gid) => this.fetchGroup(gid))]);
    const { privateId } = this.state;
    await this.fetchSpaces();
    // Which groups are new, and which space is the private one, is known only after the list of spaces has come.
    const isNew = (gid: string) => !first.includes(gid) || (gid === 'private' && privateId !== this.state.privateId);
    await Promise.all([others, ...this.shownGroups.filter(isNew).map((gid) => this.fetchGroup(gid))]);
  },

  get shownGroups(): string[] {
    const isShown = (gid: string) => this.query || this.state.expanded[gid];
    return [...ALWAYS_LOADED, ...[...this.listing.homeGroups, 'trash'].filter(isShown)];
  },

  /** A folded group is fetched when it is next unfolded or searched. */
  refreshSoon(): void {
    clearTimeout(this.timers.refresh);
    this.timers.refresh = window.setTimeout(() => {
      // What the next page asks for anyway would only move here.
      if (this.bar.isLeaving) return this.refreshSoon();
      this.fetched.clear();
      void this.refresh();
    }, 100);
  },

  followNotice({ cmd, project, space, userObj }: Notice): void {
    if (!/^(atelion|project_)/.test(cmd) || /designfile|pagesync/.test(cmd)) return;
    const hasUserLeft = /_removecollaborator$/.test(cmd) && QZ_UserSession.isUser(userObj?.userid ?? '');
    const isGone = hasUserLeft || /^atelion(project)?_delete$/.test(cmd);
    if (isGone && project && !cmd.startsWith('atelion_')) this.removeRow(project.id);
    else if (isGone && space) this.removeSpace(space.id);
    this.refreshSoon();
  },

  /** False where the list stays as it was. */
  async fetchSpaces(): Promise<boolean> {
    const spaces = await this.unlessChanged(QZ_DerezManager.getSpaceList(QZ_UserSession.getUser()));
    if (!spaces) return false;
    this.state.spaces = spaces.filter(({ builtIn, privateSpace }) => !builtIn && !privateSpace).map(slimSpace);
    this.state.privateId = spaces.find(({ privateSpace }) => privateSpace)?.id ?? '';
    this.state.trashTitle = 'Trash';
    this.openHome();
    this.render();
    this.editor.redraw();
    return true;
  },

  async fetchGroup(gid: string): Promise<void> {
    this.fetched.add(gid);
    if (gid === 'trash') return this.fetchTrash();
    const rows = await this.unlessChanged(askRows(gid, this.listing.spaceOf(gid)?.id));
    if (rows) this.takeRows(gid, rows.filter(isListed).map(slimProject));
    else this.fetched.delete(gid);
    this.render();
  },

  /** Another window may have opened projects, too. No row moves away from under a pointer that is about to press it. */
  takeRows(gid: string, rows: SlimProject[]): void {
    const { items } = this.state;
    this.bar.followRows(rows);
    if (gid !== 'recents') {
      items[gid] = rows;
      return;
    }
    const known = items.recents ?? [];
    const isSame = known.length === rows.length && known.every((row) => rows.some(({ id }) => id === row.id));
    const isHeld = !isSame && known.length > 0 && this.isInHand;
    this.laterRecents = isHeld ? rows : null;
    if (isHeld) items.recents = known.map((row) => rows.find(({ id }) => id === row.id) ?? row);
    else this.listing.takeRecents(rows);
  },

  get isInHand(): boolean {
    return this.pressed !== null || this.element.matches(':hover, :focus-within');
  },

  /** The pointer or the focus has moved. */
  followHand(): void {
    if (this.pressed && !this.bar.isLeaving && !this.opening) {
      this.pressed = null;
      this.redraw();
    }
    if (!this.laterRecents || this.isInHand) return;
    this.takeRows('recents', this.laterRecents);
    this.render();
  },

  async fetchTrash(): Promise<void> {
    try {
      const { spaces, items } = await fetchTrash();
      this.trashItems = [
        ...spaces.map((space) => ({ kind: 'space' as const, id: space.id, title: space.title, space })),
        ...items.filter(isListed).map((project) => ({ kind: 'project' as const, id: project.id, title: project.title, project })),
      ];
      this.render();
    } catch {
      this.fetched.delete('trash');
      if (!this.trashItems && !this.query) void alert('Trash could not be loaded.');
    }
  },

  /** A project may be about to open. Its group then unfolds, with the rows that have come by that time. */
  async expectRow(project: SlimProject): Promise<void> {
    this.bar.expectProject(project);
    const home = this.listing.homeGroupOf(project.spaceId);
    if (!home || this.state.items[home]) return;
    // The answer with the project does not wait for them.
    await giveWay();
    await this.fetchGroup(home);
  },

  /** Fetches the groups that show, and that this page does not have as they are now. */
  fetchMissing(): void {
    for (const gid of this.shownGroups) if (!this.fetched.has(gid)) void this.fetchGroup(gid);
  },

  searchFor(text: string): void {
    const isPasted = text.length > this.search.length + 1;
    this.search = isPasted && this.followAddress(text) ? '' : text;
    // Enter opens the first match, so that is in sight.
    if (this.query) this.list.scrollTop = 0;
    this.fetchMissing();
    this.redraw();
  },

  /** An answer that crossed a change of the user's would take it back on the screen. Each change ends with a refresh. */
  async unlessChanged<Answer>(call: Promise<Answer>): Promise<Answer | undefined> {
    const before = this.pendingChanges > 0 ? Number.NaN : this.changes;
    const answer = await call.catch(() => undefined);
    return before === this.changes ? answer : undefined;
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;

async function askRows(gid: string, spaceId: string | undefined): Promise<ProjectRecord[]> {
  const user = QZ_UserSession.getUser();
  if (gid === 'recents') return QZ_DerezManager.getRecentProjects(user);
  if (gid === 'favorites') return QZ_DerezManager.getFavoriteProjects(user);
  if (gid !== 'default') return (spaceId ? await QZ_DerezManager.getAtelionData(user, spaceId, false) : null)?.projects ?? [];
  const rows: ProjectRecord[] = [];
  for (;;) {
    const page = await QZ_ProjectManager.listDefaultProjects(user, rows.length, pageLength, '');
    rows.push(...page);
    if (page.length < pageLength) break;
  }
  // As in a space. By their last change, the project that one leaves would come first beside the next.
  return rows.sort((one, other) => Number(other.createDate) - Number(one.createDate));
}
