import { html } from 'lit';
import { QZ_PowerupManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Powerup } from '#common/records/catalogue.ts';
import { shared } from '#common/shell.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { getMemberName } from '../../components/workshop/base/people.ts';
import { showPageBefore } from './host/pages.ts';
import type { PowerupController } from './PowerupController.ts';
import { type FramePlace, PowerupFrame } from './PowerupFrame.ts';
import { type PowerupNotification, powerupPanelId } from './PowerupState.ts';

let listing: Promise<void> | undefined;

/** Keeps the list of the project's power-ups, and the pages of those that are open. */
export const powerupFrameOperations = {
  /** Lists them afresh. */
  getInstalledPowerups(): Promise<void> {
    const ask = async () => {
      const { id = '' } = this.editor.projectObj ?? {};
      try {
        const records = await QZ_PowerupManager.listInstalledPowerups(QZ_UserSession.getUser(), id);
        this.installedPowerupsCollection = records.map((record) => new QZ_Powerup().cast(record));
        this.problem = '';
      } catch (error) {
        this.problem = problemText(error);
      }
      listing = undefined;
      // Somebody has uninstalled the open one.
      const { selectedPowerup: open } = this;
      if (open && this.installedPowerupsCollection && !this.getInstalledPowerupObj(open.id)) {
        this.closePowerup();
        if (this.isAlone) this.problem = 'This project no longer has it.';
      }
      this.editor.redraw();
    };
    listing ??= ask();
    return listing;
  },

  getInstalledPowerupObj(id: string): QZ_Powerup | undefined {
    return this.installedPowerupsCollection?.find((powerup) => powerup.id === id);
  },

  /** The power-ups that are offered in the present view. */
  get listedPowerups(): QZ_Powerup[] {
    return (this.installedPowerupsCollection ?? []).filter(({ mode }) => this.isListed(mode));
  },

  isListed(mode: string): boolean {
    return mode === 'all' || mode === (this.editor.isEditing ? 'editor' : 'review');
  },

  /** Opens a power-up in the panel. One that the project does not have is installed first. */
  async openPowerupbyID(id: string): Promise<boolean> {
    if (qz_main.IDEAMODE && qz_main.INTEGRATION) {
      const { alert } = await import('#common/widgets/questions.ts');
      const place = qz_main.INTEGRATION_TYPE === 'chromeExtension' ? 'chrome extension' : 'integrations';
      await alert(`Powerups are not available inside ${place}`);
      return false;
    }
    this.selectedPowerup = null;
    if (!this.installedPowerupsCollection) await this.getInstalledPowerups();
    if (!this.getInstalledPowerupObj(id)) return (await this.editor.use('powerupStoreController'))?.installPowerup(null, id) ?? false;
    this.openInPanel(id);
    return true;
  },

  goBackImageHandler(): void {
    const isFromImages = this.powerupFromImageSection;
    this.openInstalledPowerupList();
    if (isFromImages) this.editor.openNavBar('qzNavImagesBtn');
  },

  /** The power-up behind an item of a workspace. */
  async openSpacePowerupHandler(referenceId: string): Promise<void> {
    const id = await QZ_PowerupManager.getPowerupIDfromRef(QZ_UserSession.getUser(), referenceId).catch(tellProblem);
    if (!id) return;
    qz_main.poweruprefId = referenceId;
    const open = this.frames.get('sidebar');
    await this.openPowerupbyID(id);
    // A page that was open already still shows what it was opened for before.
    if (open && open === this.frames.get('sidebar')) this.sendCommunication('reinitialise', id);
  },

  openInPanel(id: string): void {
    this.selectedPinnedPowerupID = id;
    this.openSelected();
    this.editor.openNavBar(powerupPanelId);
  },

  /** The panel shows what `selectedPinnedPowerupID` names. */
  openSelected(): void {
    const { selectedPinnedPowerupID: id } = this;
    const powerup = id ? this.getInstalledPowerupObj(id) : undefined;
    if (!powerup) return;
    this.selectedPinnedPowerupID = null;
    if (this.frames.get('sidebar')?.powerup.installationid !== powerup.installationid)
      this.frames.set('sidebar', new PowerupFrame(powerup, 'sidebar'));
    this.selectedPowerup = powerup;
    this.followedPage = this.editor.page?.eid ?? '';
    this.editor.redraw();
  },

  closePowerup(): void {
    this.host.cleanupPowerupData();
    showPageBefore(this.editor);
    this.frames.delete('sidebar');
    this.selectedPowerup = null;
    this.powerupFromImageSection = false;
  },

  openInstalledPowerupList(): void {
    this.closePowerup();
    this.selectedPinnedPowerupID = null;
    void this.getInstalledPowerups();
    this.editor.redraw();
  },

  /** Another page of a power-up, or its own once more, in a dialog. Ends when that has gone. */
  async openModal(powerup: QZ_Powerup, { page = '', title = powerup.name, isResizable = false } = {}): Promise<void> {
    const place: FramePlace = isResizable ? 'resizemodal' : 'modal';
    const frame = new PowerupFrame(powerup, place, page);
    let shown: Dialog<void> | undefined;
    await openDialog({
      title,
      body: (dialog) => {
        shown = this.modal = dialog;
        this.frames.set(place, frame);
        return html`<div id=${isResizable ? 'qzPowerupResizeModal' : 'qzPowerupInterfaceModal'} class="powerup-modal ${isResizable ? 'is-resizable' : ''}">
          ${frame.element}
        </div>`;
      },
    });
    if (this.frames.get(place) === frame) this.frames.delete(place);
    // Its user may have closed it, and the power-up can open the next.
    if (this.modal === shown) this.modal = undefined;
  },

  closeModal(): void {
    this.modal?.close();
    this.modal = undefined;
  },

  /** A co-editor has changed what the power-up keeps. */
  RTCRefreshPowerup(id: string, data: unknown): void {
    this.sendCommunication('refresh', id, data);
  },

  /** Shows a message on the desktop, and sends it to the open pages of the power-up. */
  showNotification({ powerupId, powerupName, messageStr, data }: PowerupNotification, sender: string): void {
    const name = getMemberName(sender, this.editor.projectObj?.collaborators.find(({ userid }) => userid === sender)?.name);
    if (messageStr) void qz_main.rtc?.showNotification(sender, name, `${powerupName}: ${messageStr}`);
    this.sendCommunication('refresh', powerupId, data);
  },

  sendCommunication(event: 'refresh' | 'reinitialise', id: string, data: unknown = {}): void {
    for (const frame of this.frames.values())
      if (frame.powerup.id === id) frame.post(event === 'refresh' ? { method: event, data: data ?? {} } : { method: event });
  },

  /** Parts that either side lacks are not compared. */
  checkVersionRequirement(required: string): boolean {
    const [own, wanted] = [shared.release.version, required].map((version) => version.split('.').map(Number));
    for (const [index, part] of (own ?? []).slice(0, 3).entries()) {
      const other = wanted?.[index];
      if (other === undefined || Number.isNaN(other) || part > other) return true;
      if (part < other) return false;
    }
    return true;
  },

  /** The ids of the users who hear of the open project. */
  getRTCCollaboratorList(): string[] {
    return (this.editor.projectObj?.collaborators ?? []).flatMap(({ userid }) => userid || []);
  },

  /** A power-up that follows the open page hears of another one. */
  followView(): void {
    const { page, pageloaded, isEditing } = this.editor;
    // Nobody edits a text that only a preview shows.
    if (isEditing) this.host.cleanupPowerupData();
    if (!pageloaded || !page || page.eid === this.followedPage) return;
    this.followedPage = page.eid;
    for (const frame of this.frames.values()) frame.post({ method: 'refresh', data: { pageId: page.eid } });
  },
} satisfies ThisType<PowerupController>;
