import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { isAnythingUnfinished } from '#common/unfinished.ts';
import { alert } from '#common/widgets/questions.ts';
import { isWorkspacePage } from '#subjects/workspaces/layout.ts';
import { QZ_WorkspaceDesktop } from '#subjects/workspaces/QZ_WorkspaceDesktop.ts';
import { takeAsked } from './asked-ahead.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** Decides between the classic dashboard and the new layout, in which this window becomes the workspace window. */
export class WorkspaceHost {
  /** The service has said in which layout the user works. */
  hasLanding = false;
  private offersNewLayout = false;
  private isSwitching = false;

  constructor(private readonly main: QZ_Main) {}

  /** True when the page is leaving for a board. */
  async start(): Promise<boolean> {
    const asked = takeAsked('landing') ?? QZ_DerezManager.getWorkspaceLanding(QZ_UserSession.getUser());
    const landing = await QZ_WorkspaceDesktop.getLanding(asked);
    if (!landing) {
      // A busy computer may have the answer only after the dashboard shows.
      asked.then(
        () => this.startLate(),
        () => {},
      );
      return false;
    }
    this.hasLanding = true;
    this.offersNewLayout = landing.layout !== 'new';
    this.main.redraw();
    const open = await findWorkspaceWindow();
    if (this.offersNewLayout) {
      // The window may have closed by itself.
      if (open) await shell.closeWindow(open.id).catch(() => {});
      return false;
    }
    if (open) {
      await shell.focusWindow(open.id);
      await this.main.checkAppOpenedFromWire();
      await shell.destroyWindow();
      return true;
    }
    const address = await QZ_WorkspaceDesktop.landingAddress(landing);
    const { spaceid } = this.main.detectURLPath();
    // All boards in one window: it takes the screen.
    if (address) await shell.setWindowBounds({ state: 'maximized' }).catch(reportError);
    if (address) location.replace(spaceid && !this.isSwitching ? `${address}#/space/${spaceid}` : address);
    return Boolean(address);
  }

  /** Leads on once the service can say where to. Whoever works here already is not led away. */
  startLate(): void {
    if (!this.hasLanding && !isAnythingUnfinished()) void this.start();
  }

  /** Whether the workspace window asks in the place of this one: it follows the updater itself. */
  async notifyUpdate(): Promise<boolean> {
    return (await findWorkspaceWindow()) !== undefined;
  }

  async switchToNewLayout(): Promise<void> {
    this.isSwitching = true;
    this.main.redraw();
    const isSwitched = await QZ_DerezManager.setWorkspaceLayout(QZ_UserSession.getUser(), 'new').catch(() => false);
    if (isSwitched && (await this.start())) return;
    this.isSwitching = false;
    this.offersNewLayout = true;
    this.main.redraw();
    await alert('Could not switch to the new layout. Please try again.');
  }

  /** The offer of the other layout. It stands in the bar, so that nothing moves when it comes. */
  banner(): unknown {
    if (!(this.offersNewLayout || this.isSwitching) || this.main.OFFLINE) return nothing;
    return html`<div id="qzLayoutBanner" class="qz-line dashboard-layout-banner">
      <button
        id="qzLayoutBannerSwitch"
        class="qz-btn is-plain"
        title="All your boards in one window"
        ?disabled=${this.isSwitching}
        @click=${() => this.switchToNewLayout()}
      >
        ${icon('layout-sidebar')}Switch to the new layout
      </button>
    </div>`;
  }
}

const findWorkspaceWindow = async () => (await shell.listWindows()).find(({ page }) => isWorkspacePage(page));
