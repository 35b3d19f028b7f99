import { QZ_AtelionManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { setCookie } from '#common/utils/cookies.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { addUserLog } from '#subjects/account/user-log.ts';
import type { AtelionController } from '../AtelionController.ts';

/** Opening a workspace, and what the user may do in it. */
export const spaceOpeningOperations = {
  openAtelionHandler(id: string): Promise<void> {
    this.selectAtelion(this.getAtelion(id)?.isdeleted ? 'trash' : id);
    return this.openAtelion();
  },

  selectAtelion(id: string): void {
    this.selectedAtelion = this.getAtelion(id) ?? null;
  },

  /** Shows the selected workspace at once, with the items that are loaded until the present ones are there. */
  async openAtelion(): Promise<void> {
    const { main, selectedAtelion: space } = this;
    if (!space) return;
    main.HOME = false;
    this.openLabelId = '';
    this.showsPersonas = false;
    if (space.id === 'trash' || (space.builtIn && this.sideBar === 'Analytics')) this.sideBar = null;
    if (this.sideBar) this.sideBars?.open(this.sideBar, space);
    this.searchEverything('');
    main.showRoute(`/space/${space.id}`);
    main.redraw();
    space.opened = true;
    if (space.id === 'trash')
      addUserLog('-LATTICO-EMPTYTRASHSPACE-PROJECT-', JSON.stringify({ spaceName: 'trashdelete', spaceID: 'alltrash' }));
    await this.fetchSpaceProjects(space);
  },

  /** Loads a workspace. If the service does not answer it stays unopened, so that the user can try again. */
  async fetchSpaceProjects(space: QZ_Atelion): Promise<void> {
    const { main } = this;
    if (space.id === 'default') return main.dashboardController.getDashboardProjects(true, space.projects?.length);
    if (space.id === 'trash') return this.atelionTrashController.fetchSpaceTrashData();
    const { id, clientid, creator } = space;
    const { PUBLIC = false, INTEGRATION = false } = qz_main;
    const ask = () => QZ_AtelionManager.getAtelionData(QZ_UserSession.getUser(), id, clientid, creator, PUBLIC, INTEGRATION);
    const answer = await this.changes.fetch(ask).catch(() => undefined);
    // The user has left it, or it was deleted, in the meantime.
    if (!this.atelionCollection.includes(space)) return;
    space.opened = Boolean(answer ?? (answer === undefined && space.projects));
    if (answer) {
      space.collaborators = answer.collaborators;
      space.projects = answer.projects.map((project) => new QZ_Project().cast(project));
      space.projectsCount = space.projects.filter(({ isdeleted }) => !isdeleted).length;
    }
    main.redraw();
    if (answer !== null) return;
    if (space === this.selectedAtelion) this.closeAtelion();
    await alert('Permission denied to open this atelion.');
  },

  /** Back to the home view. */
  closeAtelion(): void {
    const { main } = this;
    main.HOME = true;
    this.openLabelId = '';
    this.showsPersonas = false;
    this.sideBar = null;
    this.searchEverything('');
    main.showRoute('');
    main.redraw();
  },

  /** The personas with whom a board can start. */
  async openConceptBuilderListing(): Promise<void> {
    this.closeAtelion();
    this.showsPersonas = true;
    const { PersonaView } = await import('../view/PersonaView.ts');
    this.personas ??= new PersonaView(this.main);
    this.personas.openMindcoveConceptBuilderView();
  },

  /** The home view, with the recent projects as they are now. */
  openDashboardHome(): Promise<void> {
    this.closeAtelion();
    this.main.hvoController.showHomePrompt();
    return this.listRecentProjects();
  },

  /** What is shown stays when the service does not answer. */
  async listRecentProjects(): Promise<void> {
    const { main } = this;
    if (!main.HOME) return;
    const ask = () => QZ_AtelionManager.searchAtelionProjects(QZ_UserSession.getUser(), '', qz_main.INTEGRATION ?? false, true);
    const answer = await this.changes.fetch(ask).catch(() => undefined);
    if (answer) main.dashboardController.recentProjects = answer.map((project) => new QZ_Project().cast(project));
    main.redraw();
  },

  /** Shows the items of the open workspace that have a public link, in the place of the dialog. Power-ups and embeds alone are no projects. */
  listPublicProjects(): void {
    const { openSpace: space } = this;
    const isPublicProject = ({ share, isdeleted, projectType }: QZ_Project) =>
      share && !isdeleted && (projectType === 'uidrawing' || projectType === 'designfile');
    // The default workspace comes page by page.
    const hasAny = space?.id === 'default' || space?.projects?.some(isPublicProject);
    if (!hasAny) return void notice("You don't have public projects to view.");
    closeDialogs();
    this.labelController.selectLabel(space?.id === 'default' ? 'qzLabelItempublic' : 'qzLabelItempublicprojects');
  },

  toggleViewMode(mode: 'grid' | 'list'): void {
    if (mode === this.atelionViewMode) return;
    this.atelionViewMode = mode;
    setCookie('atelionviewmode', mode, { days: 90 });
    if (this.openSpace?.id === 'trash') void this.openAtelion();
    this.main.redraw();
  },

  allowEditing(): boolean {
    return hasRole(this, ['Admin', 'Editor', 'Owner']);
  },
} satisfies ThisType<AtelionController>;

/** Whether the user has one of these roles: in the default workspace that of the project, elsewhere that of the workspace. */
function hasRole({ main, selectedAtelion: space, projectController }: AtelionController, roles: string[]): boolean {
  if (main.PUBLIC || !space) return false;
  const ofProject = space.id === 'default' && roles.includes(projectController.selectedProject?.permissionType ?? '');
  return ofProject || roles.includes(space.permissionType);
}
