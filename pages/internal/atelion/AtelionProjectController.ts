import type { NewProject } from '../../../contract/managers/QZ_ProjectManager.ts';
import { longestTitle } from '../../../contract/records/ProjectRecord.ts';
import { QZ_AtelionManager, QZ_ProjectManager } from '../common/managers.ts';
import { tellProblem } from '../common/problems.ts';
import { QZ_UserSession } from '../common/QZ_UserSession.ts';
import type { QZ_Atelion } from '../common/records/QZ_Atelion.ts';
import { QZ_Project } from '../common/records/QZ_Project.ts';
import { mayShare, shareProject } from '../common/share-project.ts';
import { shell } from '../common/shell.ts';
import { guidGenerator } from '../common/utils/ids.ts';
import type { MenuItem } from '../common/widgets/menu.ts';
import { notice } from '../common/widgets/notice.ts';
import { askText } from '../common/widgets/questions.ts';
import { mintKey } from '../common/window-key.ts';
import type { AtelionController } from './AtelionController.ts';
import { type DrawingWindow, editorAddress, readDrawingWindows } from './drawing-windows.ts';
import { type Section, sectionsOf } from './sections.ts';

/** The items of the open workspace and of the home view. */
export class AtelionProjectController {
  /** The item that the user acts on. */
  selectedProject: QZ_Project | null = null;
  /** The open editor windows, as `clearnDrawingWindows` found them last. */
  drawingWindows: DrawingWindow[] = [];

  private readonly opening = new Set<string>();

  constructor(private readonly atelion: AtelionController) {}

  /** Makes a project in a workspace, or in none, and opens it. Rejects with the service's reason. */
  async createProject(project: Omit<NewProject, 'id' | 'projectType'>, packOrder: string): Promise<QZ_Project> {
    const { main } = this.atelion;
    const user = QZ_UserSession.getUser();
    const company = this.atelion.getAtelion(project.spaceId ?? '')?.clientid || user.company;
    const created = Object.assign(
      new QZ_Project(),
      { id: guidGenerator(), projectType: 'uidrawing', company, creator: user.username },
      project,
    );
    await QZ_ProjectManager.create(user, created);
    // The project is there, and opens whatever becomes of this.
    await QZ_ProjectManager.updateCategory(user, created.id, company, created.category, packOrder).catch(reportError);
    await Promise.all([this.openProject(created), main.dashboardController.fetchDashboardData()]);
    return created;
  }

  /** Opens the project in a window of its own, or brings the window that has it to the front. */
  async openProject(project: QZ_Project): Promise<void> {
    this.selectedProject = project;
    const address = editorAddress(project);
    if (!address) {
      notice(`“${project.title}” cannot be opened in this version.`);
      return;
    }
    // A double click asks twice before there is a window.
    if (this.opening.has(project.id)) return;
    this.opening.add(project.id);
    try {
      const open = (await this.clearnDrawingWindows()).find(({ projectid }) => projectid === project.id);
      await (open ? shell.focusWindow(open.windowid) : shell.openWindow(`${address}&publicid=${await mintKey()}`, { state: 'maximized' }));
    } catch (error) {
      tellProblem(error);
    } finally {
      this.opening.delete(project.id);
    }
  }

  /** Asks which editor windows are still open. */
  async clearnDrawingWindows(): Promise<DrawingWindow[]> {
    this.drawingWindows = await readDrawingWindows();
    return this.drawingWindows;
  }

  getDrawingWindowByID(id: string): DrawingWindow | null {
    return this.drawingWindows.find(({ windowid }) => windowid.toLowerCase() === id.toLowerCase()) ?? null;
  }

  async renameProject(project: QZ_Project): Promise<void> {
    const title = await askText('Rename project', { label: 'Name', value: project.title, action: 'Rename', longest: longestTitle });
    if (!title || title === project.title) return;
    const renamed = new QZ_Project().cast({ ...project, title });
    await this.atelion.changes
      .save(QZ_ProjectManager.rename(QZ_UserSession.getUser(), project.company, renamed))
      .then(() => Object.assign(project, { title }))
      .catch(tellProblem);
    this.atelion.main.redraw();
  }

  /** What the menu of an item offers. */
  optionsOf(project: QZ_Project): MenuItem[] {
    const mayEdit = project.permissionType !== 'Reviewer';
    const isShared = project.projectType === 'uidrawing' && project.company !== QZ_UserSession.getUser().company;
    const { projectController: catalogue } = this.atelion.main.dashboardController;
    return [
      { label: 'Open', icon: 'external-link', run: () => void this.openProject(project) },
      mayEdit && { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => void this.renameProject(project) },
      mayShare(project) && { label: 'Share…', icon: 'user-plus', run: () => void shareProject(project) },
      isShared && { label: 'Duplicate', icon: 'copy', run: () => void catalogue.openSharedMenuDuplicateHandler(project) },
    ];
  }

  /** The user puts the items of a workspace in order while all of them show. */
  get canSort(): boolean {
    const { main, selectedAtelion: space } = this.atelion;
    return !main.HOME && !space?.builtIn && !space?.lastSearch && this.atelion.allowEditing();
  }

  get sections(): Section[] {
    const { selectedAtelion: space } = this.atelion;
    return space ? sectionsOf(space) : [];
  }

  searchAtelionHandler(text: string): void {
    const { main, selectedAtelion: space } = this.atelion;
    if (!space) return;
    space.lastSearch = text;
    if (space.id === 'default') void main.dashboardController.getDashboardProjects(true);
    else main.redraw();
  }

  /** Only into a workspace that the user's company owns. */
  mayMove(project: QZ_Project, { id, clientid, permissionType }: QZ_Atelion): boolean {
    const isOwned = clientid === QZ_UserSession.getUser().company && permissionType !== 'Reviewer';
    return mayShare(project) && isOwned && id !== 'trash' && id !== (project.spaceId || 'default');
  }

  async moveProject(project: QZ_Project, to: QZ_Atelion, isUndo = false): Promise<void> {
    const from = this.atelion.getAtelion(project.spaceId || 'default');
    const spaceId = to.id === 'default' ? null : to.id;
    const { id, company, projectType } = project;
    const user = QZ_UserSession.getUser();
    try {
      await this.atelion.changes.save(
        QZ_AtelionManager.updateProjectSpaceID(user, id, spaceId, from?.id ?? 'default', to.clientid, company, projectType, company),
      );
    } catch (error) {
      tellProblem(error);
      return;
    }
    this.moveProjectOverSpace(project, from, to);
    const undo = from && !isUndo ? { action: 'Undo', run: () => void this.moveProject(project, from, true) } : {};
    notice(`Moved to ${to.title}`, { icon: 'check', ...undo });
  }

  /** Takes the new order of the open workspace's items and saves it. */
  async sortAtelionProjectHandler(projects: QZ_Project[]): Promise<void> {
    const { main, selectedAtelion: space } = this.atelion;
    if (main.HOME || !space) return;
    for (const [index, project] of projects.entries()) project.sort = index + 1;
    space.projects = projects;
    main.redraw();
    const saving = this.atelion.changes.save(
      QZ_AtelionManager.updateProjectSort(QZ_UserSession.getUser(), projects, space.id, space.clientid),
    );
    await saving.catch(() => notice('The new order could not be saved.'));
  }

  /** Applies a move to the lists that are loaded. */
  moveProjectOverSpace(project: QZ_Project, from: QZ_Atelion | undefined, to: QZ_Atelion | undefined): void {
    if (from?.projects) from.projects = from.projects.filter(({ id }) => id !== project.id);
    if (to?.projects && !to.projects.some(({ id }) => id === project.id)) to.projects = [project, ...to.projects];
    if (from) from.projectsCount--;
    if (to) to.projectsCount++;
    if (to) project.spaceId = to.id;
    this.atelion.main.redraw();
  }
}
