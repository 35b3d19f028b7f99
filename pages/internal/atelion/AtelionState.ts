import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { getCookie } from '#common/utils/cookies.ts';
import type { AtelionController } from './AtelionController.ts';
import type { AtelionPage } from './AtelionPage.ts';
import { AtelionProjectController } from './AtelionProjectController.ts';
import { AtelionTrashController } from './AtelionTrashController.ts';
import { Changes } from './Changes.ts';
import { CoverController } from './CoverController.ts';
import { LabelFilter } from './labels/LabelFilter.ts';
import type { ProjectLabelController } from './labels/ProjectLabelController.ts';
import type { SpaceFilter } from './operations/listing.ts';
import type { SideBarName, SideBars } from './side-bars/SideBars.ts';
import type { PersonaView } from './view/PersonaView.ts';

/** The state that the topics of the workspace dashboard share. */
export class AtelionState {
  /** The workspaces in the user's order, with the built-in and the deleted ones. */
  atelionCollection: QZ_Atelion[] = [];
  /** The open workspace, or the one that was open last: the very record of the list. */
  selectedAtelion: QZ_Atelion | null = null;
  currentFilterType: SpaceFilter = 'all';
  atelionViewMode: 'grid' | 'list' = getCookie('atelionviewmode') === 'list' ? 'list' : 'grid';
  /** Something is sought in all workspaces at once. */
  globalSearchText = '';
  /** What was found last; nothing while the service searches. */
  globalSearchProjectCollection: QZ_Project[] | null = null;
  foundPages: { readonly eid: string; readonly name: string; readonly project: QZ_Project }[] = [];
  hasSearchFailed = false;
  /** The bar beside the open workspace. */
  sideBar: SideBarName | null = null;
  sideBars?: SideBars;
  /** The user's labels, which arrive after the first listing. */
  projectLabels?: ProjectLabelController;
  /** The label whose projects show in place of the home view; empty for none. */
  openLabelId = '';
  /** The personas with whom a board can start, which come when they are first asked for. */
  personas?: PersonaView;
  /** Whether the personas show in place of the home view. */
  showsPersonas = false;
  readonly labelController = new LabelFilter(this as unknown as AtelionController);
  readonly coverController = new CoverController(this as unknown as AtelionController);
  readonly changes = new Changes();
  readonly projectController: AtelionProjectController;
  readonly atelionTrashController: AtelionTrashController;

  constructor(readonly main: AtelionPage) {
    this.projectController = new AtelionProjectController(this as unknown as AtelionController);
    this.atelionTrashController = new AtelionTrashController(this as unknown as AtelionController);
  }

  /** Neither a workspace is open, nor anything that takes the place of the home view. */
  get isAtHome(): boolean {
    return this.main.HOME && !this.openLabelId && !this.showsPersonas;
  }

  /** The workspace that the window shows; none on the home view. */
  get openSpace(): QZ_Atelion | null {
    return this.main.HOME ? null : this.selectedAtelion;
  }
}
