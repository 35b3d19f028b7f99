import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { typeAhead } from '#common/utils/typed-ahead.ts';
import { notice } from '#common/widgets/notice.ts';
import { type MemberLink, readMemberLink } from '#contract/member-links.ts';
import { parseAutomationLink } from '#editor/window/automation-links.ts';
import { QZ_WorkspaceDesktop } from '#subjects/workspaces/QZ_WorkspaceDesktop.ts';
import { tellNoProject, tellNoSpace, withItem } from '#subjects/workspaces/with-item.ts';
import { isSecondPress, latestSecond, pressedBefore } from '../handoff.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';
import { isListed, type SlimProject, slimProject } from '../records.ts';
import type { ProjectPlace } from '../SidebarListing.ts';
import type { RowPlace, RowPress } from '../SidebarState.ts';

/** How long a project waits at least after the first click, in milliseconds: a second one would rename its row. */
const waitForSecond = 300;

/** Opens the project of a row, and new boards. */
export const projectOpeningOperations = {
  openItem(event: MouseEvent, gid: string, project: SlimProject): void {
    const { shiftKey, detail } = event;
    const before = this.pressed ?? pressedBefore();
    const press = { at: this.pressBegan || Date.now(), x: event.clientX, y: event.clientY };
    this.pressBegan = 0;
    // The system counts no double click if the pointer has moved by three pixels, so it is told apart here.
    const isSecond = detail === 1 && before?.gid === gid && before.id === project.id && isSecondPress(before, press);
    if (isSecond && !shiftKey) return void this.startRename(gid, project);
    this.stopOpening();
    const isByKey = detail === 0 && this.element.querySelector(':focus-visible') !== null;
    const { canEdit, canRename } = this.listing.rowContext(gid, project);
    this.pressed = { gid, id: project.id, isByKey, canRename, ...press };
    if (project.id === this.openId) qz_main.qz_automationsHost?.close();
    if (project.id === this.openId || detail > 1) return;
    if (!shiftKey) this.markOpening(project.id);
    const isClick = detail === 1 && !shiftKey;
    const pause = isClick ? this.passKeysOn() : undefined;
    if (!(isClick && canEdit)) return void this.openRow(project, shiftKey, pause);
    const untilNoSecond = press.at + latestSecond - Date.now();
    this.timers.open = window.setTimeout(() => this.openRow(project, false, pause), Math.max(waitForSecond, untilNoSecond));
    // All that can be done before is done by then. What goes into a file is a matter of its user.
    if (this.editor.isUnsaved && !qz_main.FILEMODE) void this.editor.saveProject();
  },

  /** The row that was clicked has been pressed again, or something else. */
  stopOpening(): void {
    clearTimeout(this.timers.open);
    this.staying.abort();
    this.markOpening('');
  },

  /**
   * What is typed from now on is for the project that opens next, unless this page stays: a command would change what one has left. Answers what
   * waits until the user pauses.
   */
  passKeysOn(): (() => Promise<void>) | undefined {
    this.staying = new AbortController();
    return qz_main.WORKSPACE_WINDOW ? typeAhead(this.staying.signal) : undefined;
  },

  startRename(gid: string, project: SlimProject): void {
    this.stopOpening();
    if (this.renaming || !this.listing.rowContext(gid, project).canRename) return;
    this.renaming = { gid, id: project.id };
    this.renderNow();
  },

  /** Marks the row of a project that is about to open. While the page is leaving, the row that it leaves for stays marked. */
  markOpening(id: string): void {
    if (this.bar.isLeaving) return;
    this.opening = id;
    this.redraw();
  },

  async openRow(project: SlimProject, shift = false, whenSure?: () => Promise<void>): Promise<void> {
    if (!shift) this.markOpening(project.id);
    await this.leaveWith(() => this.bar.openProject(project, shift, '', whenSure));
  },

  /**
   * Somebody changes their mind while a project is on its way, or presses its row for the second time. Where this page is as good as
   * gone, the next one goes on there. The head of a group folds it. `press` tells of a press that came just now.
   */
  openInstead({ gid, id }: RowPlace, press?: RowPress): void {
    if (!id) return void this.toggleGroup(gid);
    // The row no longer looks pressed once the pointer was heard of.
    const pressed = this.pressed ?? pressedBefore();
    const isOnWay = this.bar.isLeaving;
    if (press && pressed?.gid === gid && pressed.id === id && isSecondPress(pressed, press)) {
      if (isOnWay) pressed.isTwice = pressed.canRename;
      else if (pressed.canRename) this.renaming ??= { gid, id };
      return void this.redraw();
    }
    const [project] = this.listing.copiesOf(id);
    // A recent project may have given way to the one that has opened.
    if (!project && !isOnWay) return void this.openLink({ kind: 'board', id, hash: '' });
    // While the user goes home or makes a project, nothing else opens.
    if (!project || (isOnWay && !this.opening) || (!isOnWay && id === this.openId)) return;
    const { canRename } = this.listing.rowContext(gid, project);
    this.pressed = { gid, id, isByKey: false, canRename, at: 0, x: 0, y: 0, ...press };
    if (!isOnWay) return void this.openRow(project);
    this.instead = { gid, id: project.id };
    this.opening = project.id;
    this.redraw();
  },

  /** When the page stays, the open project is the chosen row again. */
  async leaveWith(go: () => Promise<unknown>): Promise<void> {
    try {
      if (!(qz_main.FILEMODE && qz_main.OFFLINE)) await go();
    } finally {
      if (!this.bar.isLeaving) this.staying.abort();
    }
    const { instead } = this;
    if (!this.bar.isLeaving) this.instead = null;
    this.markOpening('');
    // The first project was refused: what was pressed after it still counts.
    if (instead && !this.bar.isLeaving && !this.bar.hasTurnedBack) this.openInstead(instead);
  },

  /** Shows the sidebar as the next page is to find it, and to leave it: no row moves there once it is painted. */
  showAsOpen(id: string): void {
    const { next } = this.bar;
    if (this.instead?.id === id) this.instead = null;
    this.opening = this.instead?.id ?? id;
    this.leftFor = this.opening;
    this.search = '';
    if (this.pressed?.id !== this.opening) this.pressed = null;
    if (this.laterRecents) this.listing.takeRecents(this.laterRecents);
    const project = this.listing.copiesOf(this.opening)[0] ?? (next?.id === this.opening && isListed(next) && rowOf(next));
    if (project) this.homeGid = this.listing.noteOpened(project);
    this.activeRevealed = false;
    this.renderNow();
    // In a scrolled list the browser keeps the rows in their places, so the position may have changed.
    this.state.scroll = this.list.scrollTop;
    this.listing.writeCache();
  },

  /**
   * Creates a board in this group; without one in the open project's space, else in the first that takes one, else among the private
   * boards.
   */
  createBoard(gid?: string): Promise<void> {
    const targets = this.listing.createTargets();
    const wanted = gid ?? (this.currentGroupId === 'private' ? '' : this.currentGroupId);
    const target = (targets.find((each) => each.gid === wanted) ?? targets[1] ?? targets[0]) as ProjectPlace;
    this.stopOpening();
    // The new board asks for its name first.
    const pause = this.passKeysOn();
    return this.leaveWith(async () => {
      const spaceid = await this.withTargetSpace(target);
      // A board that was meant to be private is not made anywhere else.
      if (!spaceid) return notice('The board could not be created.');
      await this.bar.createProjectOfType(
        'mindcove',
        { spaceid, company: target.company, icon: 'brainstorm' },
        QZ_WorkspaceDesktop.starterFields,
        pause,
      );
    });
  },

  /** The private workspace is made when it is first needed. Empty when that fails. */
  async withTargetSpace({ gid, spaceid }: ProjectPlace): Promise<string> {
    if (gid !== 'private') return spaceid;
    this.state.privateId ||= await QZ_DerezManager.ensurePrivateSpace(QZ_UserSession.getUser()).catch(() => '');
    return this.state.privateId;
  },

  /** Goes where an address leads that somebody has sent. False for other words. */
  followAddress(text: string): boolean {
    const automation = parseAutomationLink(/^https?:\/\/[^\s#]+(#\/\S+)$/.exec(text.trim())?.[1] ?? '');
    const link = readMemberLink(text);
    if (automation) void this.openAutomations(automation);
    else if (link) void this.openLink(link);
    return automation !== null || link !== undefined;
  },

  async openLink({ kind, id, hash }: MemberLink): Promise<void> {
    if (kind === 'space') return this.openSpaceAlert(id);
    if (id === this.openId) return hash ? shell.sendToWindow(shellWindowId, 'show-place', hash) : undefined;
    await withItem(id, (project) => this.leaveWith(() => this.bar.openProject(project, false, hash)), tellNoProject);
  },

  /** Goes to the first project of a space. False when it has none, and is only unfolded. */
  async openSpaceLink(spaceId: string): Promise<boolean> {
    const gid = this.listing.homeGroupOf(spaceId);
    if (!gid) return false;
    await this.fetchGroup(gid);
    const first = this.state.items[gid]?.find(({ projectType }) => projectType === 'uidrawing');
    if (!first) this.setExpanded(gid, true);
    else if (first.id === this.openId) this.revealProject(gid, first.id);
    else await this.openRow(first);
    return first !== undefined;
  },

  async openSpaceAlert(spaceId: string): Promise<void> {
    const isListed = await this.fetchSpaces();
    if (!this.listing.homeGroupOf(spaceId)) return tellNoSpace(isListed);
    const hasBoards = await this.openSpaceLink(spaceId);
    if (!this.bar.isLeaving && !this.isOpen()) this.setOpen(true);
    if (!hasBoards) notice('This space has no boards yet.');
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;

/** What was just made has no dates yet, and its maker no other role. */
function rowOf(project: QZ_Project): SlimProject {
  const { permissionType, createDate, updateDate } = project;
  const now = new Date();
  return slimProject({
    ...project,
    permissionType: permissionType || 'Owner',
    createDate: createDate ?? now,
    updateDate: updateDate ?? now,
  });
}
