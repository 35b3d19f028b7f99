import { FileController } from '../common/files/FileController.ts';
import { blankProject } from '../common/files/kinds.ts';
import { QZ_ProjectManager, QZ_ProjectManagerFlash } from '../common/managers.ts';
import { tellProblem } from '../common/problems.ts';
import { QZ_Permission } from '../common/QZ_Permission.ts';
import { QZ_UserSession } from '../common/QZ_UserSession.ts';
import type { QZ_Atelion } from '../common/records/QZ_Atelion.ts';
import type { QZ_Project } from '../common/records/QZ_Project.ts';
import { notice } from '../common/widgets/notice.ts';
import { confirm } from '../common/widgets/questions.ts';
import { blank, type ProjectCategory, packOrder } from './catalogue.ts';
import type { QZ_Main } from './QZ_Main.ts';
import { openNewProjectDialog } from './window/new-project-dialog.ts';

export const untitled = 'Untitled wireframe';

/** Makes projects: from the catalogue, as files of this machine, and as copies of what others share. */
export class ProjectController {
  /** Makes files only: each opens in an editor window. */
  private readonly files = new FileController(async () => {});

  private isStarting = false;

  constructor(private readonly main: QZ_Main) {}

  /** The first step of a new user: nothing to choose, and the drawing begins. */
  startWireframe(): Promise<void> {
    return this.startOnce(() => this.createProject(untitled, blank, 'default'));
  }

  /** A board is named in its window. Without the service it is a file. */
  startBoard(): Promise<void> {
    const { HOME, OFFLINE, atelionController: atelion } = this.main;
    if (OFFLINE) return this.startOnce(() => this.files.createFile('board', '', {}));
    const spaceId = (!HOME && atelion.selectedAtelion?.id) || 'default';
    const board = { title: 'Untitled board', drawingType: 'mindcove', spaceId, data: blankProject('board', '')['project.xml'] };
    return this.startOnce(() => atelion.projectController.createProject(board, ''));
  }

  /** A double click makes one project. */
  private async startOnce(start: () => Promise<unknown>): Promise<void> {
    if (this.isStarting) return;
    this.isStarting = true;
    await start().catch(tellProblem);
    this.isStarting = false;
  }

  /** Opens the catalogue. Without the service the new project is a file. */
  async openCompCategoryHandler(): Promise<void> {
    if (this.main.OFFLINE) await this.createLocalFile();
    else await openNewProjectDialog(this);
  }

  /** Where a new project can go; none when a workspace is open, which then takes it. */
  get offeredSpaces(): QZ_Atelion[] {
    const { HOME, atelionController } = this.main;
    const mayTake = ({ id, builtIn, isdeleted, permissionType }: QZ_Atelion) =>
      !isdeleted && (builtIn ? id === 'default' : permissionType !== 'Reviewer');
    return HOME ? atelionController.atelionCollection.filter(mayTake) : [];
  }

  /** Makes a wireframe and opens it. Rejects with the service's reason. */
  async createProject(title: string, category: ProjectCategory, spaceId = ''): Promise<void> {
    const { HOME, atelionController: atelion } = this.main;
    const open = HOME ? undefined : atelion.selectedAtelion?.id;
    await atelion.projectController.createProject(
      {
        title: title.trim(),
        drawingType: 'wireframe',
        spaceId: (open ?? spaceId) || (await atelion.createSpaceServer('Atelion')).id,
        category: category.palette,
        data: blankProject('wire', category.palette, category.size)['project.xml'],
      },
      packOrder(category),
    );
  }

  /** Asks for a path, and opens the new file. */
  createLocalFile(title?: string, { palette, size }: ProjectCategory = blank): Promise<void> {
    return this.files.createFile('wire', palette, { title: title?.trim() || undefined, size });
  }

  /** Gives the user a copy of a project that others own. */
  async openSharedMenuDuplicateHandler(project: QZ_Project): Promise<void> {
    if (QZ_Permission.deny(project, 'canDuplicateProject')) {
      notice('Permission denied by project owner: To clone project');
      return;
    }
    const question = `This will create a new version of this project "${project.title}"  Continue?`;
    if (!(await confirm(question, { action: 'Duplicate' }))) return;
    notice(`Duplicating project: ${project.title}`);
    const user = QZ_UserSession.getUser();
    const copied = project.flash
      ? QZ_ProjectManagerFlash.duplicateSharedProject(project.company, project, user.username)
      : QZ_ProjectManager.duplicateSharedProject(user, project.company, project, user.username);
    await copied.then(() => this.main.dashboardController.fetchDashboardData()).catch(tellProblem);
  }
}
