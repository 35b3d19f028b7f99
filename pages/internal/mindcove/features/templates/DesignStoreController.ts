import './templates.css';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type Dialog, isDialogOpen, openDialog } from '#common/widgets/dialog.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { confirm } from '#common/widgets/questions.ts';
import { runGesture } from '#stage/run-gesture.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { dragTemplate } from './drag-template.ts';
import { type BoardTemplate, selectedFrame, useFrameTemplate } from './frame-templates.ts';
import { saveTeamTemplate } from './save-team-template.ts';
import { editAsStaff } from './staff.ts';
import { TemplateListing, type TemplateTab } from './TemplateListing.ts';
import { teamCall } from './team-call.ts';
import { storeBody, storeFooter } from './view.ts';

/** The dialog of a board's templates, `qz_main.designStoreController`. It opens as it was left. */
export class DesignStoreController {
  listing: TemplateListing;
  preview: QZ_StoreTemplate | undefined;
  /** The user may edit the store; the service checks that again. */
  isStaff = false;
  private dialog: Dialog<void> | undefined;
  private staffRequest: Promise<unknown> | undefined;

  constructor(readonly editor: BoardController) {
    this.listing = this.newListing('store');
  }

  /** The selection stays: it can be saved from here. */
  async open(): Promise<void> {
    if (!this.editor.rights.mayAdd || isDialogOpen()) return;
    closePopovers();
    qz_main.drawController?.hideDrawMode();
    this.editor.stopEditingText();
    // Others may have added to those of the team.
    if (this.listing.tab === 'team') void this.listing.restart();
    // What fits follows the selection.
    else if (this.listing.shape === 'fits') void this.listing.showShape(selectedFrame(this.editor, 'design') ? 'fits' : '');
    else this.listing.open();
    if (QZ_UserSession.isSignedIn()) this.staffRequest ??= this.askIsStaff();
    await openDialog({
      title: 'Templates',
      width: 1040,
      closesOutside: true,
      body: (dialog) => {
        this.dialog = dialog;
        return storeBody(this);
      },
      footer: () => storeFooter(this),
    });
    this.dialog = undefined;
    this.preview = undefined;
  }

  /** Ends when the dialog has gone. */
  async close(): Promise<void> {
    this.dialog?.close();
    await this.dialog?.result;
  }

  setTab(tab: TemplateTab): void {
    if (tab === 'team' && this.teamBlocked()) return;
    this.listing = this.newListing(tab);
    this.preview = undefined;
    this.listing.open();
  }

  /** Tells the user when it is. */
  teamBlocked(): boolean {
    if (qz_main.FILEMODE) display_ActionIndicator('Team templates need a cloud board');
    return qz_main.FILEMODE === true;
  }

  /** Shows an item large; without one, the listing again. */
  showPreview(item?: QZ_StoreTemplate): void {
    this.preview = item;
    if (item && item === this.listing.items.at(-1)) void this.listing.listNext();
    this.dialog?.redraw();
  }

  /** Puts an item onto the board, with its corner at a point or where there is room. */
  async useItem(item: BoardTemplate, x?: number, y?: number): Promise<void> {
    if (item.template) {
      await this.close();
      return useFrameTemplate(this.editor, item.template, x, y);
    }
    const [store] = await Promise.all([this.editor.use('storeController'), this.close()]);
    if (!store) return;
    store.currentStoreItem = item;
    await store.importTemplateHandler(null, x, y);
  }

  /** A press on a tile: dragged, it brings its template to where it is dropped. */
  drag(press: PointerEvent, item: BoardTemplate): void {
    if (press.button !== 0) return;
    runGesture(press, this.editor.lifetime, () => {
      void this.close();
      this.editor.clearSelection();
      return dragTemplate(this.editor, item, ({ x, y }) => this.useItem(item, x, y));
    });
  }

  /** Opens the form that saves a template. It leads back to the dialog if that was open. */
  async openSave(): Promise<void> {
    if (this.teamBlocked()) return;
    const wasOpen = this.dialog !== undefined;
    await this.close();
    if (await saveTeamTemplate(this.editor)) this.listing = this.newListing('team');
    if (wasOpen) void this.open();
  }

  async deleteTeamTemplate({ id, name }: QZ_StoreTemplate): Promise<void> {
    if (!(await confirm(`Delete “${name}” from team templates?`, { action: 'Delete', danger: true }))) return;
    const said = await teamCall('delete', { id }).then(() => 'Template deleted', problemText);
    display_ActionIndicator(said);
    this.setTab('team');
  }

  async openStaffEdit(item: QZ_StoreTemplate): Promise<void> {
    await this.close();
    if (await editAsStaff(item)) void this.listing.restart();
    void this.open();
  }

  private newListing(tab: TemplateTab): TemplateListing {
    return new TemplateListing(tab, this.editor, () => this.dialog?.redraw());
  }

  private async askIsStaff(): Promise<void> {
    this.isStaff = await QZ_WireframeStoreManager.isStoreStaff(QZ_UserSession.getUser()).catch(() => {
      this.staffRequest = undefined;
      return false;
    });
    this.dialog?.redraw();
  }
}

declare global {
  interface QZ_Main {
    designStoreController?: DesignStoreController;
  }
}
