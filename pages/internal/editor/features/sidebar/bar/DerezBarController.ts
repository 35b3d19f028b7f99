import './bar.css';
import { QZ_Authentication, QZ_DerezManager, QZ_ProjectManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { holdKeysFor } from '#common/utils/keys.ts';
import { endNotice, leaveNotice, notice, showLeftNotice } from '#common/widgets/notice.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { MemberLink } from '#contract/member-links.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { lastPageOf } from '#editor/canvas/project/last-page.ts';
import { askForNext, giveNext, isAnswered, isAskedFor, whenAnswered } from '#editor/store/next-project.ts';
import { leavePicture } from '#editor/window/opening-picture.ts';
import { cancelPresses } from '#stage/run-gesture.ts';
import { offerToStay } from '#subjects/account/staying-signed-in.ts';
import { mintKey } from '#subjects/account/window-key.ts';
import { isEditorPage } from '#subjects/editor-pages.ts';
import { openFileWindow } from '#subjects/files/file-windows.ts';
import { isOldSiteMap } from '#subjects/files/kinds.ts';
import type { NamedSpace } from '#subjects/notices/LogController.ts';
import type { Start } from '#subjects/workspaces/create/starts.ts';
import { type NewProjectChoice, type ProjectEntry, QZ_WorkspaceDesktop } from '#subjects/workspaces/QZ_WorkspaceDesktop.ts';
import { leaveTrashed, tellLeftTrashed } from '#subjects/workspaces/trash-notice.ts';
import { tellNoProject, withItem } from '#subjects/workspaces/with-item.ts';
import { cameFrom, takeSpareKey, writeHandoff } from '../handoff.ts';
import type { SlimProject } from '../records.ts';
import type { OutsideEntry } from './open-outside-entry.ts';

declare global {
  interface QZ_Main {
    derezBarController?: DerezBarController;
  }
}

const notListed = (title: string) => `“${title}” is no longer in your list.`;
const notOpened = 'The project could not be opened. Check your connection and try again.';

/** How long nobody notices that the window waits, in milliseconds. */
const shortWait = 100;

const isReload = ({ key, ctrlKey, metaKey }: KeyboardEvent) => key === 'F5' || ((ctrlKey || metaKey) && key.toLowerCase() === 'r');

/** The editor window's door to everything outside the open project. */
export class DerezBarController {
  /** Whether the page is about to go: from the first question until it has gone, or stays. */
  isLeaving = false;

  /** Whether the page has last stayed because its user wanted to. */
  hasTurnedBack = false;

  /** The project that the page leaves for, if it was just made, or a link has led to it: the sidebar may not list it yet. */
  next?: QZ_Project;

  private isMaking = false;

  constructor(readonly editor: EditorController) {}

  /** Opens a project in place in the workspace window; with Shift, and from any other window, in a window of its own. */
  async openProject(entry: OutsideEntry, shift = false, hash = '', whenSure?: () => Promise<unknown>): Promise<void> {
    if (isOldSiteMap(entry)) return (await import('./open-outside-entry.ts')).openSiteMap(entry);
    if (!['uidrawing', 'pinpage', 'powerupproject'].includes(entry.projectType ?? ''))
      return (await import('./open-outside-entry.ts')).openOutsideEntry(entry);
    if (shift || !qz_main.WORKSPACE_WINDOW) await this.openInNewWindow(entry, hash);
    else await this.openBoard(entry, hash, whenSure);
  }

  /** The project that a link on this one leads to. */
  async openLink(link: MemberLink): Promise<void> {
    const { sidebarController: sidebar } = qz_main;
    if (sidebar) return sidebar.openLink(link);
    await withItem(link.id, (project) => this.openProject(project, false, link.hash), tellNoProject);
  }

  /** The user is choosing a project, and may still turn back. */
  expectProject({ id, projectType, company = '' }: ProjectEntry): void {
    if (this.isLeaving || isAskedFor(id)) return;
    if (qz_main.WORKSPACE_WINDOW && !qz_main.OFFLINE && projectType === 'uidrawing') askForNext(company, id, lastPageOf(id));
  }

  /** False when the window stays. */
  openBoard(entry: ProjectEntry, hash = '', whenSure?: () => Promise<unknown>): Promise<boolean> {
    this.expectProject(entry);
    if (entry instanceof QZ_Project) this.next = entry;
    const findAddress = async () => {
      const [address, refusal] = await Promise.all([this.addressOf(entry), whenAnswered(entry.id)]);
      if (!refusal) return address + hash;
      notice(`The project could not be opened. ${refusal}`, { time: 8000 });
      // The row of the project may be gone by now.
      qz_main.sidebarController?.refreshSoon();
      return '';
    };
    return this.leaveFor(findAddress, notOpened, whenSure);
  }

  /** Opens a project in another window. If one has it open already, that comes to the front, and shows what `hash` names. */
  async openInNewWindow(entry: ProjectEntry, hash = '', fields: Record<string, string> = {}): Promise<boolean> {
    try {
      const open = (await shell.listWindows()).find(({ page }) => new URLSearchParams(page.split('?')[1]).get('project') === entry.id);
      if (open && hash) await shell.sendToWindow(open.id, 'show-place', hash);
      if (open) await shell.focusWindow(open.id);
      else await shell.openWindow((await QZ_WorkspaceDesktop.addressOf(entry, fields)) + hash, { state: 'maximized' });
      return true;
    } catch {
      notice(notOpened);
      return false;
    }
  }

  /**
   * Makes a project and opens it; false when none opens. Nothing is made before the user has agreed to leave, and nothing is left of it
   * when they turn back meanwhile. `whenSure` runs once they no longer can.
   */
  async createProjectOfType(
    kind: 'mindcove' | 'wireframe' | Start,
    options: NewProjectChoice,
    params: Record<string, string> = {},
    whenSure?: () => Promise<unknown>,
  ): Promise<boolean> {
    const fields = { newproject: 'true', ...params };
    if (!qz_main.WORKSPACE_WINDOW && !whenSure) return this.makeInNewWindow(kind, options, fields);
    const make = async (turnedBack: AbortSignal) => {
      // What can fail comes first: a project that is there can be opened.
      const key = await mintKey();
      const project = await QZ_WorkspaceDesktop.createProject(kind, options);
      this.next = project;
      if (!turnedBack.aborted) return this.addressOf(project, fields, key);
      await QZ_WorkspaceDesktop.withdrawProject(project);
      return '';
    };
    return this.leaveFor(make, 'The project could not be created. Check your connection and try again.', whenSure);
  }

  /** Pressed twice, it makes one project. */
  private async makeInNewWindow(
    kind: Parameters<typeof QZ_WorkspaceDesktop.createProject>[0],
    options: NewProjectChoice,
    fields: Record<string, string>,
  ): Promise<boolean> {
    if (this.isMaking) return false;
    this.isMaking = true;
    const project = await QZ_WorkspaceDesktop.createProject(kind, options).catch(tellProblem);
    if (project) void qz_main.logController?.announceCreated(project);
    const isOpen = project ? await this.openInNewWindow(project, '', fields) : false;
    this.isMaking = false;
    return isOpen;
  }

  /**
   * Replaces the page by another, while nothing can be changed any more. Escape keeps the user here, until an address is found; then
   * `whenSure` runs. False when the page stays.
   */
  async leaveFor(
    findAddress: (turnedBack: AbortSignal) => Promise<string>,
    failure = notOpened,
    whenSure?: () => Promise<unknown>,
  ): Promise<boolean> {
    if (this.isLeaving) return false;
    this.isLeaving = true;
    cancelPresses();
    const uncover = new AbortController();
    // Loaded anew, this page would know nothing of where it was going.
    addEventListener('keydown', (event) => isReload(event) && event.preventDefault(), { capture: true, signal: uncover.signal });
    const go = async () => ((await this.editor.mayLeave()) && !uncover.signal.aborted ? findAddress(uncover.signal) : undefined);
    const address = await Promise.race([this.coverInTime(uncover.signal), go()]).catch(() => {
      notice(failure, { time: 5000 });
      return '';
    });
    if (!address) {
      uncover.abort();
      this.isLeaving = false;
      this.hasTurnedBack = address === undefined;
      this.editor.redraw();
      return false;
    }
    await whenSure?.().catch(reportError);
    this.navigate(address);
    return true;
  }

  /** The last project that is still there, or the classic dashboard. */
  openHome(): Promise<boolean> {
    return this.leaveFor(
      async () => (await QZ_WorkspaceDesktop.landingAddress(await QZ_WorkspaceDesktop.getLanding())) ?? 'dashboard.html',
    );
  }

  /** The workspace window moves off a project that is trashed or no longer the user's. */
  async leaveLostProject(): Promise<void> {
    if (!qz_main.WORKSPACE_WINDOW || this.isLeaving) return;
    const { id = '', title } = this.editor.projectObj ?? {};
    if ((await this.openHome()) && title && !leaveTrashed(id)) leaveNotice(notListed(title));
  }

  /** The project that the window had to leave may be back, as after an undo. */
  followRows(rows: readonly SlimProject[]): void {
    const back = rows.find(({ id }) => id === cameFrom());
    if (back) endNotice(notListed(back.title));
  }

  /** When a switch has led to a project that cannot be shown. Once: the project before may fail too. */
  async returnToPreviousProject(): Promise<void> {
    const from = cameFrom();
    if (!from) return;
    const before = await QZ_ProjectManager.getProjectInfoData(QZ_UserSession.getUser().company, from).catch(() => null);
    if (before && (await this.openBoard(before)))
      leaveNotice(`The project could not be opened. ${this.editor.loadingProblem?.message ?? ''}`);
  }

  /** The next start lands here. What is to be said after a way that goes on is for the page where it ends. */
  announceProject(): void {
    if (this.isLeaving) return;
    const { projectObj } = this.editor;
    showLeftNotice();
    // If the last project was deleted, this one was only made in its place.
    tellLeftTrashed((project) => this.openBoard(project, '', async () => qz_main.boardStarter?.giveWay()));
    offerToStay();
    if (!projectObj || qz_main.FILEMODE) return;
    const [user, spareKey] = [QZ_UserSession.getUser(), takeSpareKey()];
    QZ_DerezManager.setLastBoard(user, projectObj.id).catch(() => {});
    if (spareKey) QZ_Authentication.checkSecureKeyHash(user, spareKey).catch(() => {});
  }

  /** The open project has moved. */
  takeSpace({ id, clientid }: NamedSpace, isPrivate: boolean): void {
    Object.assign(this.editor.projectObj ?? {}, { spaceId: id, company: clientid });
    qz_main.PRIVATEONLY = isPrivate;
    this.editor.redraw();
  }

  async openFile(): Promise<void> {
    const filters = [{ name: 'Quazel', extensions: ['wire', 'board', 'flow', 'dsgn', 'ddoc'] }];
    const [path] = await shell.showOpenDialog({ filters });
    if (path) await openFileWindow(path).catch(tellProblem);
  }

  async openPrivateMove(anchor: HTMLElement, project?: QZ_Project): Promise<void> {
    await holdKeysFor(import('./bar-menus.ts').then((menus) => menus.openPrivateMove(this, anchor, project)));
  }

  async openSideBarHandler(button: HTMLElement): Promise<void> {
    await holdKeysFor(import('./bar-menus.ts').then((menus) => menus.openProjectList(this, button)));
  }

  async confirmLogout(): Promise<void> {
    if (await confirm(`Do you want to logout - '${QZ_UserSession.getUser().username}' ?`, { action: 'Log out' })) await this.logout();
  }

  /** The other windows close first, each after its own question. */
  async logout(): Promise<void> {
    await this.leaveFor(async () => {
      const { closeOtherWindows, mayLoseDrafts } = await import('#subjects/account/signing-out.ts');
      if (!(await closeOtherWindows()) || !(await mayLoseDrafts())) return '';
      await shell.forgetLogin();
      return 'launch.html';
    }, 'You could not be logged out.');
  }

  async switchToOldLayout(): Promise<void> {
    const detail = 'Your boards and spaces stay as they are. You can come back to the new layout from the banner on the dashboard.';
    if (!(await confirm('Switch to the old layout?', { detail, action: 'Switch' }))) return;
    await this.leaveFor(async () => {
      if (await QZ_DerezManager.setWorkspaceLayout(QZ_UserSession.getUser(), 'old').catch(() => false)) return 'dashboard.html';
      void alert('Could not switch to the old layout. Please try again.');
      return '';
    });
  }

  private navigate(address: string): void {
    qz_main.videoChatController?.closeVideoChatMode();
    qz_main.letGo?.();
    if (isEditorPage(address)) {
      const id = new URL(address, location.href).searchParams.get('project') ?? '';
      giveNext(id);
      // The browser asks for the next page when this task ends, and takes its time.
      addEventListener('pagehide', () => this.handOver(id), { once: true });
      if (!isAnswered(id)) leavePicture();
    }
    location.replace(address);
  }

  private handOver(id: string): void {
    const { projectObj, loadingProblem } = this.editor;
    const from = projectObj?.id ?? cameFrom();
    qz_main.sidebarController?.showAsOpen(id);
    writeHandoff(id, qz_main.FILEMODE || loadingProblem ? null : from, qz_main.sidebarController);
  }

  /** This window keeps what it is. */
  private async addressOf(entry: ProjectEntry, fields: Record<string, string> = {}, key?: string): Promise<string> {
    const ofWindow = qz_main.WORKSPACE_WINDOW && { workspace: 'true' };
    return QZ_WorkspaceDesktop.addressOf(entry, { ...fields, ...ofWindow }, key);
  }

  /**
   * Covers the window when the wait gets long, beneath the first question, or with the first press, which does nothing to the page any
   * more. It does not do so at once: for the loader the browser goes through the whole window, which takes longer than most answers of the
   * service.
   */
  private coverInTime(lifetime: AbortSignal): Promise<undefined> {
    return new Promise((turnBack) => {
      const over = new AbortController();
      const options = { capture: true, signal: AbortSignal.any([over.signal, lifetime]) };
      const cover = () => {
        if (over.signal.aborted) return;
        over.abort();
        void this.cover(lifetime).then(turnBack);
      };
      const take = (event: Event) => {
        event.stopImmediatePropagation();
        event.preventDefault();
        if (event instanceof KeyboardEvent && event.key === 'Escape') turnBack(undefined);
        else cover();
      };
      for (const type of ['pointerdown', 'keydown']) addEventListener(type, take, options);
      addEventListener('beforetoggle', ({ target }) => target instanceof HTMLDialogElement && cover(), options);
      setTimeout(cover, shortWait);
    });
  }

  /** Lays the loader over the window until the lifetime ends. Resolves when the user presses Escape. */
  private cover(lifetime: AbortSignal): Promise<undefined> {
    if (lifetime.aborted) return new Promise(() => {});
    const loader = Object.assign(document.createElement('dialog'), {
      id: 'qzMainEditorLoader',
      className: 'qz-whole',
      ariaLabel: 'Opening',
    });
    loader.append(Object.assign(document.createElement('i'), { className: 'qz-spinner' }));
    document.body.append(loader);
    loader.showModal();
    // What has begun right before would change a project that is as good as gone.
    cancelPresses();
    // A notice that says why the page stays lies in it, and moves out as it closes.
    loader.addEventListener('close', () => loader.remove());
    // The loader closes with its lifetime. Escape does not close it, as the window may have no way back.
    loader.addEventListener('cancel', (event) => event.preventDefault());
    lifetime.addEventListener('abort', () => loader.close());
    return new Promise((resolve) => loader.addEventListener('cancel', () => resolve(undefined), { signal: lifetime }));
  }
}
