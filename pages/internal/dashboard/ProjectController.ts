import { QZ_ProjectManager, QZ_ProjectManagerFlash } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { unnamedBoards } from '#contract/records/ProjectRecord.ts';
import { FileController } from '#subjects/files/FileController.ts';
import type { ConvertKind } from '#subjects/workspaces/create/ai/convert-kinds.ts';
import type { SetupKind } from '#subjects/workspaces/create/ai/setup-starts.ts';
import type { DerezCreateController } from '#subjects/workspaces/create/DerezCreateController.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** The dashboard's ways to a new project: the create dialog, files of this machine, and copies of what others share. */
export class ProjectController {
  /** Makes files only: each opens in an editor window. */
  private readonly files = new FileController(async () => {});

  private isStarting = false;

  constructor(private readonly main: QZ_Main) {}

  /** The controller that makes projects, whose code loads when it is first used. */
  async creator(): Promise<DerezCreateController> {
    const { DerezCreateController } = await keysWaitFor(import('#subjects/workspaces/create/DerezCreateController.ts'));
    const { atelionController: atelion } = this.main;
    this.main.derezCreateController ??= new DerezCreateController({
      spaces: () => atelion.atelionCollection,
      openSpace: () => atelion.openSpace,
      openProject: (project, key) => atelion.projectController.openProject(project, '', key),
      createSpace: (title) => atelion.createSpaceServer(title),
      createFile: (title, { kind, size }) =>
        this.files.createFile(kind, kind === 'board' ? '' : 'featured', { title: title.trim() || undefined, size }),
    });
    return this.main.derezCreateController;
  }

  /** The first step of a new user: nothing to choose, and the drawing begins. */
  startWireframe(): Promise<void> {
    return this.startOnce(async () => (await this.creator()).createBlankWireframeProject('Untitled wireframe'));
  }

  /** A board is named in its window. Without the service it is a file. */
  startBoard(): Promise<void> {
    if (this.main.OFFLINE) return this.startOnce(() => this.files.createFile('board', '', {}));
    if (this.main.atelionController.openSpace?.id === 'default')
      return alert('This app is not available in Default Space. To access this app, create a custom atelion.');
    return this.startOnce(async () => (await this.creator()).createBlankMindcoveProject(unnamedBoards[1]));
  }

  async convertSiteMap(project: QZ_Project): Promise<void> {
    const { confirmSitemapConvert } = await import('#subjects/workspaces/create/site-maps.ts');
    await confirmSitemapConvert(project, () => this.creator());
  }

  startWithPersona({ id, name }: { readonly id: string; readonly name: string }): Promise<void> {
    return this.startOnce(async () => (await this.creator()).launchMindcoveWithConceptBuilder(id, name));
  }

  /** Starts a board on which a new persona is drafted. */
  startWithNewPersona(idea: string): Promise<void> {
    return this.startOnce(async () => (await this.creator()).launchMindcoveWithConceptBuilderGenerate(idea));
  }

  startWithSetup(kind: SetupKind): Promise<void> {
    return this.startOnce(async () => (await this.creator()).launchMindcoveWithStartDialog(kind));
  }

  async startWithAI(): Promise<void> {
    const { StartAIOverlayController } = await keysWaitFor(import('./start-with-ai/StartAIOverlayController.ts'));
    this.main.startAIOverlayController ??= new StartAIOverlayController(this.main);
    this.main.startAIOverlayController.open();
  }

  /** The files that can become a board, as a menu. */
  async openConvertMenu(button: HTMLElement): Promise<void> {
    const [{ experienceConvertKinds }, creator] = await Promise.all([
      import('#subjects/workspaces/create/ai/convert-kinds.ts'),
      this.creator(),
    ]);
    const kinds = Object.keys(experienceConvertKinds) as ConvertKind[];
    const item = (kind: ConvertKind): MenuItem => {
      const { label, formats: hint, icon } = experienceConvertKinds[kind];
      return { label: `${label}…`, hint, icon, run: () => void creator.convertFileFromMenu(kind) };
    };
    openMenu(button, kinds.map(item));
  }

  /** Opens the create dialog. Without the service the new project is a file. */
  async openCompCategoryHandler(): Promise<void> {
    if (this.main.OFFLINE) return this.files.createFile('wire', 'featured', {});
    this.main.dashboardRtcController.aiGetCredits();
    await (await this.creator()).openCreateDialog();
  }

  /** A double click makes one project. */
  private async startOnce(start: () => Promise<unknown>): Promise<void> {
    if (this.isStarting) return;
    this.isStarting = true;
    await start().catch(tellProblem);
    this.isStarting = false;
  }

  /** Gives the user a copy of a project that others own. */
  async openSharedMenuDuplicateHandler(project: QZ_Project): Promise<void> {
    const { mayCopyShared } = await keysWaitFor(import('#subjects/workspaces/items.ts'));
    if (!(await mayCopyShared(project))) return;
    notice(`Duplicating project: ${project.title}`);
    const user = QZ_UserSession.getUser();
    const copied = project.flash
      ? QZ_ProjectManagerFlash.duplicateSharedProject(project.company, project, user.username)
      : QZ_ProjectManager.duplicateSharedProject(user, project.company, project, user.username);
    await copied.then(() => this.main.dashboardController.fetchDashboardData()).catch(tellProblem);
  }
}
