import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { LogController } from '#subjects/notices/LogController.ts';
import type { QZ_DashboardRTCController } from '#subjects/notices/QZ_DashboardRTCController.ts';
import type { AtelionController } from './AtelionController.ts';

/** The main object of a page that shows workspaces, as far as they use it. */
export interface AtelionPage {
  readonly lifetime: AbortSignal;
  readonly OFFLINE: boolean;
  readonly PUBLIC: boolean;
  HOME: boolean;
  readonly atelionController: AtelionController;
  readonly dashboardController: Listing;
  readonly dashboardRtcController: QZ_DashboardRTCController;
  readonly logController: LogController;
  /** Veka, with whom one talks over the workspaces. */
  readonly hvoController: { showHomePrompt(): void; drawHomePrompt(): unknown; drawLauncher(): unknown };
  redraw(): void;
  showRoute(route: string): void;
  checkNetwork(): Promise<void>;
  signInAgain(): Promise<void>;
}

/** What the page has fetched for them, and its ways to a new project. */
interface Listing {
  readonly listing: 'loading' | 'ready' | 'failed';
  readonly refusal: string;
  readonly showDefaultSpace: boolean;
  recentProjects: QZ_Project[];
  /** The templates under the recent projects. */
  readonly gallery?: { draw(): unknown; followScroll(event: Event): void };
  readonly projectController: {
    startWireframe(): Promise<void>;
    startBoard(): Promise<void>;
    startWithAI(): Promise<void>;
    startWithPersona(persona: { readonly id: string; readonly name: string }): Promise<void>;
    startWithNewPersona(idea: string): Promise<void>;
    convertSiteMap(project: QZ_Project): Promise<void>;
    openConvertMenu(button: HTMLElement): Promise<void>;
    openCompCategoryHandler(): Promise<void>;
    openSharedMenuDuplicateHandler(project: QZ_Project): Promise<void>;
  };
  /** False where the list could not be had. */
  fetchDashboardData(): Promise<boolean>;
  updateProjectCounts(): Promise<void>;
  getDashboardProjects(clear: boolean, atLeast?: number): Promise<void>;
  projectListScrollHandler(well: Element): void;
}
