import { QZ_AtelionManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { writeHash } from '#contract/address-hash.ts';
import { mintKey } from '#subjects/account/window-key.ts';
import { isDesignItem, openDesignItem } from '#subjects/designs/open-item.ts';
import { isOldSiteMap } from '#subjects/files/kinds.ts';
import { isOwnProject, mayShare, openSharing } from '#subjects/sharing/open.ts';
import { dashboardWording } from '#subjects/sharing/wording.ts';
import { findItem } from '#subjects/workspaces/with-item.ts';
import type { AtelionController } from './AtelionController.ts';
import { type DrawingWindow, editorAddress, readDrawingWindows } from './drawing-windows.ts';
import { type SpaceSection, sectionsOf } from './sections.ts';

const dialogs = () => import('#subjects/workspaces/dialogs.ts');
const thumbnails = () => import('#subjects/designs/embeds/thumbnails.ts');
const openings = () => import('#subjects/workspaces/open-app.ts');
const operations = () => import('#subjects/workspaces/items.ts');

/** The items of the open workspace and of the home view. */
export class AtelionProjectController {
  /** The item that the user acts on. */
  selectedProject: QZ_Project | null = null;
  /** The item whose menu was opened last. */
  atelionProjectMenuId = '';
  private readonly opening = new Set<string>();

  constructor(private readonly atelion: AtelionController) {}

  /**
   * Opens the project in a window of its own, or brings the window that has it to the front, and shows what the `hash` of its address names.
   * A `key` that was minted for it holds what the window begins with.
   */
  async openProject(project: QZ_Project, hash = '', key?: string): Promise<void> {
    this.selectedProject = project;
    if (project.flash) return (await import('./flash-projects.ts')).openFlashDialog(project);
    if (isOldSiteMap(project)) return this.openOnce(project.id, () => this.confirmSitemapConvert(project));
    if (isDesignItem(project)) return this.openOnce(project.id, () => openDesignItem(project));
    if (project.projectType === 'app') return this.openOnce(project.id, async () => (await openings()).openApp(project));
    if (project.projectType === 'pinpage') return this.openPinnedPage(project);
    if (project.projectType === 'powerup') return this.openPinnedPowerup(project);
    const address = editorAddress(project);
    if (!address) {
      notice(`“${project.title}” cannot be opened in this version.`);
      return;
    }
    await this.openOnce(project.id, async () => {
      const open = (await this.clearnDrawingWindows()).find(({ projectid }) => projectid === project.id);
      if (open && hash) await shell.sendToWindow(open.windowid, 'show-place', hash);
      await (open
        ? shell.focusWindow(open.windowid)
        : shell.openWindow(`${address}&publicid=${key ?? (await mintKey())}${hash}`, { state: 'maximized' }));
      // Only now: the second click of a double click would hit another card.
      this.atelion.searchEverything('');
    });
  }

  /** The application that could open it is no more. */
  confirmSitemapConvert(project: QZ_Project): Promise<void> {
    return this.atelion.main.dashboardController.projectController.convertSiteMap(project);
  }

  /** A double click asks twice before there is a window. */
  private async openOnce(id: string, open: () => Promise<void>): Promise<void> {
    if (this.opening.has(id)) return;
    this.opening.add(id);
    await open().catch(tellProblem);
    this.opening.delete(id);
  }

  /** Opens a pinned page. Its id begins with that of the page, and its category is the project that holds the page. */
  private async openPinnedPage({ id, title, category }: QZ_Project): Promise<void> {
    const holder = await this.findProject(category);
    if (holder?.projectType === 'uidrawing') await this.openProject(holder, writeHash({ page: id.split('_')[0] }));
    else notice(`The project of “${title}” cannot be opened.`);
  }

  /** Opens a pinned power-up beside the project that it was pinned from. */
  private async openPinnedPowerup({ id, title, category }: QZ_Project): Promise<void> {
    const holder = await this.findProject(category);
    const address = holder && editorAddress(holder);
    if (!address) return void notice(`The project of “${title}” cannot be opened.`);
    await this.openOnce(id, async () => {
      const open = (await this.clearnDrawingWindows()).find(({ projectid }) => projectid === holder.id);
      if (open) await shell.sendToWindow(open.windowid, 'powerup-window-data', { referenceId: id });
      await (open
        ? shell.focusWindow(open.windowid)
        : shell.openWindow(`${address}&powerupRefId=${encodeURIComponent(id)}&publicid=${await mintKey()}`, { state: 'maximized' }));
    });
  }

  /** Asks which editor windows are still open. */
  clearnDrawingWindows(): Promise<DrawingWindow[]> {
    return readDrawingWindows();
  }

  /** An item that the user can open, also of a list that is not loaded. */
  async findProject(id: string): Promise<QZ_Project | undefined> {
    return findItem(id).catch(() => undefined);
  }

  async renameProject(project: QZ_Project): Promise<void> {
    if (mayRename(project)) await (await dialogs()).openItemRenameDialog(project);
  }

  async openProjectDeleteModal(project: QZ_Project): Promise<void> {
    if (mayManage(project)) await (await dialogs()).openDeleteDialog(project);
  }

  async openSpaceProjectMoveModal(project: QZ_Project): Promise<void> {
    const spaces = this.atelion.atelionCollection.filter((space) => this.mayMove(project, space));
    await (await dialogs()).openMoveDialog(project, spaces, (to) => this.moveProject(project, to));
  }

  /** What the menu of an item offers. */
  optionsOf(project: QZ_Project): MenuItem[] {
    const { readonly } = project;
    const isDrawing = project.projectType === 'uidrawing';
    const isOfCompany = project.company === QZ_UserSession.getUser().company;
    const isEditedEmbed = project.projectType === 'designembed' && mayRename(project);
    const isManaged = mayManage(project);
    const duplicate = async () => {
      if (!isOwnProject(project) || project.flash)
        return this.atelion.main.dashboardController.projectController.openSharedMenuDuplicateHandler(project);
      notice(`Duplicating project: ${project.title}`);
      await (await operations()).duplicateItem(project);
    };
    const editLink = async () =>
      (await import('#subjects/space-settings/QZ_SpaceSettingsHost.ts')).QZ_SpaceSettingsHost.openLink(project, dashboardWording(project));
    const sendCopy = async () => (await dialogs()).openCopyDialog(project);
    const toggleLock = async () => (await operations()).setProjectLocked(project, !readonly);
    return [
      { label: 'Open', icon: 'external-link', run: () => void this.openProject(project) },
      mayRename(project) && { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => void this.renameProject(project) },
      { label: isManaged ? 'Share…' : 'Members…', icon: 'user-plus', run: () => void openSharing({ project }) },
      isManaged && project.projectType !== 'thirdpartyapp' && { label: 'Public link…', icon: 'world', run: editLink },
      this.atelion.projectLabels?.menuOf(project),
      'line',
      isEditedEmbed && { label: 'Custom thumbnail…', icon: 'photo', run: async () => (await thumbnails()).chooseThumbnail(project) },
      isEditedEmbed && {
        label: 'Reset thumbnail',
        icon: 'refresh',
        run: async () => (await thumbnails()).refreshThumbnailHandler(project),
      },
      isDrawing && { label: 'Duplicate', icon: 'copy', run: duplicate },
      isDrawing && isManaged && { label: 'Send a copy…', icon: 'send', run: sendCopy },
      isManaged && isOfCompany && { label: 'Move…', icon: 'folder-symlink', run: () => void this.openSpaceProjectMoveModal(project) },
      isDrawing && isManaged && { label: readonly ? 'Unlock' : 'Lock', icon: readonly ? 'lock-open' : 'lock', run: toggleLock },
      'line',
      isManaged && { label: 'Delete…', icon: 'trash', shortcut: 'Del', danger: true, run: () => void this.openProjectDeleteModal(project) },
    ];
  }

  /** The user puts the items of a workspace in order while all of them show: what a search lists has another one. */
  get canSort(): boolean {
    const { main, selectedAtelion: space, labelController, globalSearchText, openLabelId } = this.atelion;
    const showsAll = !globalSearchText && !openLabelId && !space?.lastSearch && labelController.selectedLabel.id === 'all';
    return !main.HOME && !space?.builtIn && showsAll && this.atelion.allowEditing();
  }

  get sections(): SpaceSection[] {
    const { selectedAtelion: space } = this.atelion;
    return space ? sectionsOf(space, this.atelion.labelController.selectedLabel.admits) : [];
  }

  searchAtelionHandler(text: string): void {
    const { main, selectedAtelion: space } = this.atelion;
    if (!space) return;
    space.lastSearch = text;
    if (space.id === 'default') void main.dashboardController.getDashboardProjects(true);
    else main.redraw();
  }

  /** Only into a workspace that the user's company owns. */
  mayMove(project: QZ_Project, { id, clientid, permissionType, isdeleted }: QZ_Atelion): boolean {
    const isOwned = clientid === QZ_UserSession.getUser().company && permissionType !== 'Reviewer';
    return (
      mayManage(project) &&
      !project.flash &&
      project.company === clientid &&
      isOwned &&
      !isdeleted &&
      id !== 'trash' &&
      id !== (project.spaceId || 'default')
    );
  }

  async moveProject(project: QZ_Project, to: QZ_Atelion): Promise<boolean> {
    return (await import('#subjects/workspaces/moving.ts')).moveAndTell(project, to);
  }

  /** Takes the new order of the open workspace's items, section after section, and saves it. When that fails, the service's order comes back. */
  async sortAtelionProjectHandler(projects: QZ_Project[], moved: QZ_Project): Promise<void> {
    const { main, openSpace: space, changes } = this.atelion;
    if (!space) return;
    const shown = new Set(sectionsOf(Object.assign(space, { projects })).flatMap(({ items }) => items));
    // What shows in no section, such as the pin of a deleted page, comes last.
    space.projects = [...shown, ...projects.filter((project) => !shown.has(project))];
    for (const [index, project] of space.projects.entries()) project.sort = index + 1;
    main.redraw();
    try {
      const order = space.projects.map(({ id, sort }) => ({ id, sort }));
      await changes.save(QZ_AtelionManager.updateProjectSort(QZ_UserSession.getUser(), order, space.id, space.clientid));
      const collaborators = this.atelion.getRTCCollaboratorList(space);
      const sort = space.projects.findIndex(({ id }) => id === moved.id);
      main.dashboardRtcController.atelionProjectSync('atelionproject_sort', { space, project: moved, sort, collaborators });
    } catch {
      notice('The order could not be saved.');
      await this.atelion.fetchSpaceProjects(space);
    }
  }

  /** An item has a record in each list that shows it: its workspace's, the recent ones, what a search found. */
  changeItems(isMeant: (item: QZ_Project) => boolean, change: Partial<QZ_Project>): void {
    const { atelionCollection, globalSearchProjectCollection: found, projectLabels, main } = this.atelion;
    const lists = [
      ...atelionCollection.map(({ projects }) => projects),
      found,
      projectLabels?.projects,
      main.dashboardController.recentProjects,
    ];
    for (const list of lists) for (const item of list ?? []) if (isMeant(item)) Object.assign(item, change);
  }

  dropItems(isMeant: (item: QZ_Project) => boolean): void {
    const { atelion } = this;
    const { dashboardController: dashboard } = atelion.main;
    const without = (items: QZ_Project[]) => items.filter((item) => !isMeant(item));
    for (const space of atelion.atelionCollection) {
      if (!space.projects) continue;
      const { length } = space.projects;
      space.projects = without(space.projects);
      space.projectsCount -= length - space.projects.length;
    }
    if (atelion.projectLabels) atelion.projectLabels.projects &&= without(atelion.projectLabels.projects);
    atelion.globalSearchProjectCollection &&= without(atelion.globalSearchProjectCollection);
    dashboard.recentProjects = without(dashboard.recentProjects);
  }
}

const mayManage = mayShare;

const mayRename = ({ permissionType, readonly }: QZ_Project) => permissionType !== 'Reviewer' && !readonly;
