import { AtelionController } from '#atelion/AtelionController.ts';
import { shared } from '#common/shell.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import type { AICredits } from '#subjects/account/ai-credits.ts';
import { LogController } from '#subjects/notices/LogController.ts';
import { QZ_DashboardRTCController } from '#subjects/notices/QZ_DashboardRTCController.ts';
import type { DerezCreateController } from '#subjects/workspaces/create/DerezCreateController.ts';
import type { AccountController } from './account/AccountController.ts';
import { DashboardAssistant } from './assistant/DashboardAssistant.ts';
import type { DashboardClipBox } from './clips/DashboardClipBox.ts';
import { DashboardController } from './DashboardController.ts';
import type { QZ_Main } from './QZ_Main.ts';
import type { StartAIOverlayController } from './start-with-ai/StartAIOverlayController.ts';
import type { ProductTourController } from './tour/ProductTourController.ts';
import { WorkspaceHost } from './WorkspaceHost.ts';

/** The state that the topics of the dashboard's main object share. */
export class DashboardState {
  /** The service cannot be reached. */
  OFFLINE = shared.offline.prop;
  /** No workspace is open: the view shows the recent projects. */
  HOME = true;
  PUBLIC = false;

  /** The tab that the page shows as the account frame of another window; empty on the dashboard itself. */
  accountFrame = new URLSearchParams(location.search).get('accountframe') ?? '';
  /** The page is nothing but the create dialog of the window that frames it. */
  showCreateModal = new URLSearchParams(location.search).has('createmodal');
  signInHolds?: Promise<boolean>;
  /** An identity provider vouched for the user. */
  thirdPartyAuthAccess = false;
  /** When the user last changed their photo on this page. */
  photoTime = 0;
  accountController?: AccountController;
  derezCreateController?: DerezCreateController;
  productTourController?: ProductTourController;
  startAIOverlayController?: StartAIOverlayController;
  clipTray?: DashboardClipBox;

  credits: AICredits = {};

  readonly dashboardController: DashboardController;
  readonly atelionController: AtelionController;
  readonly dashboardRtcController: QZ_DashboardRTCController;
  readonly logController: LogController;
  readonly workspaceHost: WorkspaceHost;
  readonly hvoController: DashboardAssistant;
  view: { renderNow(): void } | null = null;
  private readonly draw = () => this.view?.renderNow();

  /** Every listener of the page ends with the lifetime of its window. */
  constructor(readonly lifetime: AbortSignal = new AbortController().signal) {
    const main = this as unknown as QZ_Main;
    this.dashboardRtcController = new QZ_DashboardRTCController(lifetime);
    this.logController = new LogController(this.dashboardRtcController);
    this.dashboardController = new DashboardController(main);
    this.atelionController = new AtelionController(main);
    this.workspaceHost = new WorkspaceHost(main);
    this.hvoController = new DashboardAssistant(main);
  }

  /** The window shows the present state with the next frame, however often it is asked. */
  redraw(): void {
    inNextFrame(this.draw);
  }
}
