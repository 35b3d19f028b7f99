import { QZ_PackManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import { drawPDF, drawSheetPicture, pictureFile, prepareDrawing } from '../../canvas/sheets/draw-sheet.ts';
import { itemsSheet } from '../../canvas/sheets/sheets.ts';
import { roomIsGiven } from '../../components/base/edit-letters.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { writeLibrary } from '../../model/saved/copy-document.ts';
import type { ExportController } from './ExportController.ts';
import { tellMissing, tellUnreadable } from './missing.ts';
import { newExportKey, serviceResult } from './service-results.ts';

type Callback = (address: string) => void;

const nothingSelected = 'No components selected. Select components to export.';

/** The selected components as one picture. */
export const selectionExportOperations = {
  /** What makes files of its own offers these. */
  exportSelection(): void {
    const own = this.ownDialog;
    if (own) own();
    else this.exportComponentAsImageModal();
  },

  get ownDialog(): (() => unknown) | undefined {
    const [only, other] = this.editor.selectedItems;
    return only && !isGroup(only) && !other && only.openExportDialog ? () => only.openExportDialog?.() : undefined;
  },

  exportPictureOf(component: QZ_Component): void {
    this.editor.selectItems([component]);
    this.exportComponentAsImageModal();
  },

  /** Opens the export of the selection. A callback gets the address of the picture in place of the user. */
  exportComponentAsImageModal(callback?: Callback): void {
    if (!this.mayExport()) return;
    const screen = { name: 'selected', callback } as const;
    if (this.editor.componentSelect.length === 0)
      display_ActionIndicator(qz_main.IDEAMODE ? 'Select something on the board to export' : nothingSelected);
    else if (this.dialog) this.show(screen);
    else void this.open('Export Selected', screen);
    prepareDrawing(this.editor);
  },

  /** Exports the selection as a picture: to the callback, or into the dialog. One that fails calls nobody back. */
  async exportComponentAsImage(callback?: Callback, scale = 1): Promise<void> {
    if (callback && !this.dialog) {
      const address = await this.selectionAddress(scale).catch((error) => void alert('Error Occurred', { detail: problemText(error) }));
      return address ? callback(address) : undefined;
    }
    if (!this.dialog) void this.open('Export Selected', { name: 'selected' });
    await this.run(async (signal) => {
      if (!callback) return { source: await this.drawSelection(scale, signal), extension: 'png' };
      const address = await this.selectionAddress(scale, signal);
      if (!signal.aborted) callback(address);
      return undefined;
    });
  },

  /** What the download button does with a result. */
  async exportSelectImageHandler(event: Event): Promise<void> {
    const { screen } = this;
    if (!this.asksForPath || screen.name !== 'download') return this.downloadImage(event);
    try {
      const path = await this.askPath(screen.result.extension);
      if (path) await this.saveAs(path, screen.result.source);
      this.dialog?.close();
    } catch (error) {
      void alert('ERROR', { detail: problemText(error) });
    }
  },

  /** The service keeps the picture for this user alone; that of a local project stays in this window. */
  async selectionAddress(scale: number, dialog?: AbortSignal): Promise<string> {
    const picture = await this.drawSelection(scale, dialog);
    if (typeof picture === 'string') return picture;
    const { store } = this.editor;
    if (qz_main.PUBLIC || !store?.keepExport) return URL.createObjectURL(picture);
    const key = newExportKey('png');
    return serviceResult(await store.keepExport(new File([picture], 'selection.png'), key), key).source;
  },

  /** Makes a PDF of an SVG, with its texts as text. Nothing in a visitor's browser, which cannot print into a file. */
  get print(): ((drawing: string, width: number, height: number) => Promise<Uint8Array>) | undefined {
    if (qz_main.PUBLIC) return undefined;
    return async (drawing, width, height) =>
      (await drawPDF(this.editor, { layers: [], drawing, area: { x: 0, y: 0, width, height } })).bytes;
  },

  /** A service that draws by itself answers with an address. */
  drawSelection(scale: number, dialog?: AbortSignal): Promise<Blob | string> {
    return this.drawItems(this.editor.selectedItems, scale, dialog);
  },

  /** Draws these items. While `dialog` is open, its user is told what is missing. */
  async drawItems(given: readonly Owner[], scale = 1, dialog?: AbortSignal): Promise<Blob | string> {
    const { editor } = this;
    const { page, projectObj } = editor;
    if (!page || !projectObj || given.length === 0) throw new Error(nothingSelected);
    const items = editor.withContents(given);
    const components = page.groupManager.componentsOf(items);
    if (components.some(({ lacksRoom }) => lacksRoom)) await roomIsGiven(components);
    if (!editor.store?.drawsPages) {
      const drawn = await drawSheetPicture(editor, itemsSheet(items, page), scale, dialog);
      if (dialog && !dialog.aborted) for (const tell of [tellMissing, tellUnreadable]) tell([{ ...drawn, page }]);
      return pictureFile(drawn);
    }
    const library = writeLibrary(items, page);
    const [user, id] = [QZ_UserSession.getUser(), guidGenerator()];
    const answer = await QZ_PackManager.exportComponentAsImage(user, library, id, projectObj, page.eid, `${scale}x`, false, false);
    return serviceResult(answer, newExportKey('png', id)).source;
  },
} satisfies ThisType<ExportController>;
