/*
 * Carries picks from the store into the project, and the open page out to the store. Opening the
 * store or the kit picker first loads the palette's packs and then waits for a pick; a template
 * record goes through take() into the import, an integration straight to the palette. The import
 * has no item parameter: it reads currentStoreItem, so a caller from outside has to set that field
 * first. In the other direction, saveToStore registers the page's data and then uploads a picture
 * under the id it got back.
 */
import { html } from 'lit';
import { QZ_PackManager, QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { textArea, textField } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import { boardMode } from '#contract/store.ts';
import { formProperty, openForm, typeField } from '#subjects/store/form.ts';
import { PictureChoice, uploadStorePicture } from '#subjects/store/pictures.ts';
import { attempt } from '#subjects/workspaces/attempt.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { writeLibrary } from '../../model/saved/copy-document.ts';
import { isAdded } from './cards.ts';
import { QZ_UIKitModal } from './QZ_UIKitModal.ts';
import { type StoreKind, StoreView } from './StoreView.ts';

/** Opens the store, brings what the user picks there into the project, and offers pages to it. */
export class QZ_StoreController {
  /** The item that is about to be imported. */
  currentStoreItem: QZ_StoreTemplate | null = null;
  /**
   * Read from the view as it closes, and used as the default when openStore is called without a
   * kind.
   */
  private lastOpenedTab: StoreKind = 'all';
  /**
   * Set from just before the dialog opens until it has closed, so it serves both as the mark that
   * a store is open and as the handle for closeStore.
   */
  private view: StoreView | undefined;

  constructor(readonly editor: EditorController) {}

  async openStore(kind = this.lastOpenedTab): Promise<void> {
    const palette = await this.paletteWithPacks();
    const hasPowerups = !qz_main.HIDE_POWERUPS && !qz_main.FILEMODE;
    const powerups = hasPowerups ? await this.editor.use('powerupStoreController') : undefined;
    // The check stands after the awaits and right before the assignment. Two quick calls may both
    // wait above, but nothing can run between these two lines, so the second call finds the first
    // one's view and leaves.
    if (this.view) return;
    this.view = new StoreView(kind, powerups);
    const picked = await this.view.open();
    // The user may have changed tabs since opening, so the kind comes from the view and not from
    // the argument.
    this.lastOpenedTab = this.view.itemType;
    this.view = undefined;
    // The class tells the two sorts of pick apart. A store closed without a pick answers undefined
    // and passes both branches.
    if (picked instanceof QZ_StoreTemplate) await this.take(picked);
    else if (picked) await palette?.addItem({ n: picked.kind, l: picked.name });
  }

  closeStore(): void {
    this.view?.close();
  }

  async openKitPicker(): Promise<void> {
    await this.paletteWithPacks();
    const kit = await QZ_UIKitModal.open();
    if (kit) await this.take(kit);
  }

  /** A template goes onto the open page, with its corner at a point or where there is room; a pack into the palette. Answers what was added. */
  async importTemplateHandler(_event: unknown = null, x?: number, y?: number): Promise<Owner[]> {
    // The item is read once, so a pick made during the awaits below does not change what this run
    // imports.
    const { editor, currentStoreItem: item } = this;
    if (item?.itemType === 'uipack') await this.addPack(item);
    // A pack has been dealt with above and leaves here with an empty list, as does a missing item;
    // the list speaks of page components alone.
    if (item?.itemType !== 'template') return [];
    const added = await editor.loadDBComponent(item.id, x, y);
    // What is added is selected, and its panel takes room from the canvas with the next frame.
    if (added.length > 0 && x === undefined) requestAnimationFrame(() => editor.zoomFit());
    return added;
  }

  /** Offers the open page as a template. */
  async saveToStore(): Promise<void> {
    const { page } = this.editor;
    if (qz_main.FILEMODE) return alert('Adding to the store is not allowed in file mode!');
    if (!page || page.childComponents.data.length === 0) return display_ActionIndicator('This page has no components');
    this.closeStore();
    // The form fields write into this object. The type starts empty, so the refusal below makes
    // the user choose one.
    const entry = { name: page.pageName, type: '', description: '', modeType: qz_main.IDEAMODE ? boardMode : '' };
    // Both live outside the form's callbacks, so they outlast redraws and a repeated submit.
    let picture: PictureChoice | undefined;
    let id: string | undefined;
    const isOffered = await openForm({
      title: 'Add page to store',
      action: 'Submit',
      // Runs again with a redraw; the assignment keeps the first PictureChoice, as a new one would
      // lose the file already chosen.
      fields(redraw) {
        picture ??= new PictureChoice('Preview', '', redraw);
        return html`${textField('Title', formProperty(entry, 'name'), { maxLength: 200 })}${typeField(formProperty(entry, 'type', redraw), qz_main.IDEAMODE)}
          ${textArea('Description', formProperty(entry, 'description'), { maxLength: 2000 })}${picture.draw()}
          <p class="qz-quiet">Without a preview of yours, the store shows the page itself.</p>`;
      },
      // Gives a message or a falsy value. A title of spaces is refused first; with a title but no
      // type the second message appears; with both, the result is false.
      refusal: () => (entry.name.trim() ? !entry.type && 'Select the type of the template' : 'Title cannot be empty'),
      run: async () => {
        await this.editor.saveFirst();
        const data = writeLibrary([...page.groupManager.groups, ...page.childComponents.data], page);
        // A picture that is refused is tried again for the same template.
        id ??= await QZ_WireframeStoreManager.addTemplate(QZ_UserSession.getUser(), entry, data);
        const { drawSheetPicture: drawPicture, pictureFile } = await import('../../canvas/sheets/draw-sheet.ts');
        // Kept as a function, so the page is drawn only when the user has given no picture.
        const drawn = async () =>
          new File([pictureFile(await drawPicture(this.editor, { layers: [data], background: '#ffffff', isTemplate: true }))], 'page.png', {
            type: 'image/png',
          });
        await uploadStorePicture(id, 'preview', picture?.file ?? (await drawn()));
      },
    });
    if (isOffered) await alert('Template has been submitted to Tradeloft for review. After approval it will display in the store');
  }

  /**
   * The field has to be set before the call, which reads it. Without coordinates the import also
   * zooms to fit when something was added.
   */
  private take(item: QZ_StoreTemplate): Promise<Owner[]> {
    this.currentStoreItem = item;
    return this.importTemplateHandler();
  }

  private async addPack(item: QZ_StoreTemplate): Promise<void> {
    const user = QZ_UserSession.getUser();
    // Outside file mode the project's company goes first; in file mode, or where the project has
    // none, it is the user's.
    const company = (!qz_main.FILEMODE && this.editor.projectObj?.company) || user.company;
    // A pack that is already added skips the installation and is merely shown. A failed
    // installation ends here, so neither the sync nor the palette hears of the pack.
    if (!isAdded(item) && !(await attempt('The pack could not be added', QZ_PackManager.installPack(user, item.packId, company)))) return;
    qz_main.rtc?.compSync('uipackUpdate', item.packId);
    await (await this.editor.use('componentList'))?.viewCategory(item.packId);
  }

  /** Cards say which packs it has. The store itself tells when the service is out of reach. */
  private async paletteWithPacks(): Promise<QZ_ComponentList | undefined> {
    const palette = await this.editor.use('componentList');
    // A failed load is swallowed, so the caller still gets the palette and goes on to open its
    // dialog.
    await palette?.loadPacks().catch(() => {});
    return palette;
  }
}

declare global {
  interface QZ_Main {
    storeController?: QZ_StoreController;
  }
}
