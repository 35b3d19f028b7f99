/*
 * Ties the shared alert logic to the dashboard: it opens what an alert is about, shows new ones on
 * the desktop, and passes redrawing and saving on to the main object.
 */
import type { QZ_LogShared } from '#common/records/logs.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { notice } from '#common/widgets/notice.ts';
import { desktopNotice } from '#subjects/notices/desktop-notice.ts';
import { SharingAlerts, targetOf } from '#subjects/notices/SharingAlerts.ts';
import { withItem } from '#subjects/workspaces/with-item.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** The alerts behind the dashboard's bell. */
export class AlertController extends SharingAlerts {
  constructor(private readonly main: QZ_Main) {
    super();
  }

  /** Opens the item, else its workspace, as far as the user still can. */
  async openAlert(alert: QZ_LogShared): Promise<void> {
    const { atelionController: atelion } = this.main;
    const { id, hash } = targetOf(alert);
    const open = (project: QZ_Project) => atelion.projectController.openProject(project, hash);
    // Serves both as the fallback handed to `withItem` and as the direct way for an alert without
    // an item id.
    const openSpace = () => {
      const space = atelion.getAtelion(String(alert.logDataObj.spaceid));
      return space ? atelion.openAtelionHandler(space.id) : notice('This is no longer there, or no longer shared with you.');
    };
    await (id ? withItem(id, open, openSpace) : openSpace());
  }

  /**
   * A public view raises no desktop notices. An empty `creatorName` gives way to `creator`, and a
   * click on the notice opens the alert.
   */
  protected notifyAlert(alert: QZ_LogShared): void {
    if (!this.main.PUBLIC) desktopNotice(alert.creatorName || alert.creator, alert.logMessage, () => this.open(alert));
  }

  protected redraw(): void {
    this.main.redraw();
  }

  /**
   * Saving goes through the `changes` of the workspace controller, in place of the inherited way.
   */
  protected override save(call: Promise<unknown>): Promise<unknown> {
    return this.main.atelionController.changes.save(call);
  }
}
