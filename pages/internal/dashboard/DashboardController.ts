import { QZ_AccountManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { type UserOnboard, UserOptions } from '#common/records/account.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { Unanswered } from '#common/remote.ts';
import { onMessage } from '#common/shell.ts';
import type { DashboardListing } from '#contract/records/AtelionRecord.ts';
import { AlertController } from './AlertController.ts';
import { takeAsked } from './asked-ahead.ts';
import { ProjectController } from './ProjectController.ts';
import type { QZ_Main } from './QZ_Main.ts';
import type { TemplateGallery } from './TemplateGallery.ts';

const pageLength = 200;

/** Loads what the dashboard shows when it opens. */
export class DashboardController {
  /** What became of the last listing that was asked for. */
  listing: 'loading' | 'ready' | 'failed' = 'loading';
  /** Why the service refused the listing; empty when it did not answer. */
  refusal = '';
  /** Whether the list of workspaces has the one for projects in no workspace. */
  showDefaultSpace = false;
  /** The last changed first. */
  recentProjects: QZ_Project[] = [];
  /** The service has listed so few workspaces that the user may be new here. */
  offersTour = false;
  gallery?: TemplateGallery;
  userOption?: UserOptions;
  /** The user's answers to the first questions, once given. @public */
  userOnboard?: UserOnboard | null;
  readonly projectController: ProjectController;
  readonly alertController: AlertController;

  private request?: symbol;
  private isLazyLoadInProgress = false;
  private allProjectsLoaded = false;

  constructor(private readonly main: QZ_Main) {
    this.projectController = new ProjectController(main);
    this.alertController = new AlertController(main);
  }

  /** One request brings workspaces, counters and recent projects. A listing that stands already stays until the new one is there. */
  async fetchDashboardData(): Promise<boolean> {
    const { main } = this;
    if (main.OFFLINE) return false;
    if (this.listing === 'failed') this.listing = 'loading';
    main.redraw();
    const ask = () => takeAsked('listing') ?? QZ_AccountManager.getDashboardListing(QZ_UserSession.getUser(), qz_main.INTEGRATION ?? false);
    try {
      this.listDashboardData(await main.atelionController.changes.fetch(ask));
      this.listing = 'ready';
      return true;
    } catch (error) {
      if (!(await main.confirmSignIn())) return false;
      this.refusal = error instanceof Unanswered ? '' : (error as Error).message;
      if (this.listing === 'loading') this.listing = 'failed';
      return false;
    } finally {
      main.redraw();
    }
  }

  /** The dashboard works without them. */
  async getUserOptions(): Promise<void> {
    if (this.main.OFFLINE || qz_main.INTEGRATION) return;
    const answer = await QZ_AccountManager.getUserOptions(QZ_UserSession.getUser()).catch(() => null);
    if (!answer) return;
    this.userOption = new UserOptions().cast(answer);
    if (this.userOption.onboard) this.userOnboard = this.userOption.useronboard;
  }

  /** What was changed in other windows shows when the user comes back to this one. */
  followWork(): void {
    const refresh = () => {
      if (this.main.OFFLINE) void this.main.checkNetwork();
      else if (this.listing === 'ready') void this.fetchDashboardData();
    };
    addEventListener('focus', refresh, { signal: this.main.lifetime });
    onMessage('pictures-taken', refresh, this.main.lifetime);
  }

  /** The next projects of the default workspace; `clear` starts again with the first, at least so many, that its search admits. */
  async getDashboardProjects(clear: boolean, atLeast = 0): Promise<void> {
    const { main } = this;
    const length = Math.max(pageLength, atLeast);
    const space = main.atelionController.getAtelion('default');
    if (!space) return;
    const start = clear ? 0 : (space.projects?.length ?? 0);
    const request = Symbol('request');
    this.request = request;
    this.isLazyLoadInProgress = true;
    const user = QZ_UserSession.getUser();
    const ask = () => QZ_ProjectManager.listDefaultProjects(user, start, length, space.lastSearch ?? '', space.projectListLabel);
    const answer = await main.atelionController.changes.fetch(ask).catch(() => undefined);
    // The user has typed on in the meantime.
    if (this.request !== request) return;
    this.isLazyLoadInProgress = false;
    this.allProjectsLoaded = answer !== undefined && answer.length < length;
    if (answer) space.projects = [...(clear ? [] : (space.projects ?? [])), ...answer.map((project) => new QZ_Project().cast(project))];
    space.opened = space.projects !== undefined;
    main.redraw();
  }

  /** Asks for the next projects of the default workspace when its list has been scrolled to the end. */
  projectListScrollHandler({ scrollTop, clientHeight, scrollHeight }: Element): void {
    const { main } = this;
    if (main.HOME || main.atelionController.selectedAtelion?.id !== 'default') return;
    if (this.isLazyLoadInProgress || this.allProjectsLoaded) return;
    if (Math.trunc(scrollTop) + clientHeight + 10 > scrollHeight) void this.getDashboardProjects(false);
  }

  /** Nothing on the screen changes, so a failure goes untold. */
  async updateProjectCounts(): Promise<void> {
    await QZ_AccountManager.getDashboardListing(QZ_UserSession.getUser()).then(takeCounts, () => {});
  }

  listDashboardData(listing: DashboardListing): void {
    const { showDefault, spaces, recentProjects, logshared } = listing;
    takeCounts(listing);
    this.alertController.applyAlertTemplate(logshared);
    this.showDefaultSpace = showDefault;
    this.offersTour = spaces.length <= 5;
    this.main.atelionController.fetchAtelionData(spaces);
    this.recentProjects = recentProjects.map((project) => new QZ_Project().cast(project));
  }
}

function takeCounts({ sitemapCount, wireframeCount, mindcoveCount, totalProjectCount }: DashboardListing): void {
  Object.assign(QZ_UserSession.getUser(), { sitemapCount, wireframeCount, mindcoveCount, totalProjectCount });
}
