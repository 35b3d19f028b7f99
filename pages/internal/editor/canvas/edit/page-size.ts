import { confirm } from '#common/widgets/questions.ts';
import { type SizeSettings, sizeRecordOf, sizeSettingsOf } from '../../model/page-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** The size of all pages, and the size and background that the open page has for itself. */
export const pageSizeOperations = {
  setProjectSize(size: SizeSettings): void {
    const { projectObj } = this.editor;
    if (!this.page || !projectObj) return;
    const { sizeType, origWidth, origHeight, autoResize } = projectObj;
    QZ_ChangeManager.addUndo({ undoChange: () => this.setProjectSize({ sizeType, origWidth, origHeight, autoResize }) });
    this.editor.outdateAllPictures();
    this.resize(() => Object.assign(projectObj, size));
    this.passSizeSettingsRTC({ project: true, page: false });
  },

  /** The open page has it too, whatever size it had for itself. */
  setSizeOfAll(size: SizeSettings): void {
    QZ_ChangeManager.edit([size], () => {
      this.setProjectSize(size);
      this.setPageSize(null);
    });
  },

  /** Sets the size of the page; null gives it that of the project again. */
  setPageSize(size: SizeSettings | null): void {
    const { page } = this;
    if (!page) return;
    const before = page.overrideSize ? sizeSettingsOf(page, this.editor.projectObj) : null;
    QZ_ChangeManager.addUndo({ undoChange: () => this.setPageSize(before) });
    const { sizeType = 'sizeless', origWidth = 0, origHeight = 0, autoResize = false } = size ?? {};
    this.resize(() => Object.assign(page, { overrideSize: size !== null, sizeType, origWidth, origHeight, autoResize }));
    this.passSizeSettingsRTC({ project: false, page: true });
  },

  /** Sets the colour of the page; null gives it that of the project again. */
  setPageBackground(color: string | null): void {
    const { page } = this;
    if (!page) return;
    const before = page.overrideBackground ? page.backgroundColor : null;
    QZ_ChangeManager.addUndo({ undoChange: () => this.setPageBackground(before) });
    Object.assign(page, { overrideBackground: color !== null, backgroundColor: color ?? page.backgroundColor });
    this.showSettings();
    const { backgroundColor = '', backgroundColorGlobalTransparent = '' } = qz_main.gridController ?? {};
    qz_main.rtc?.bgSync(backgroundColor, page.eid, page.overrideBackground, page.backgroundColor, backgroundColorGlobalTransparent);
  },

  passSizeSettingsRTC(of?: { project: boolean; page: boolean }): void {
    const { page, projectObj } = this.editor;
    if (page && projectObj) qz_main.rtc?.pagesizeSync(sizeRecordOf(page, projectObj), of);
  },

  /** Pages grow with their content again. */
  async resetPageSizeSettings(): Promise<void> {
    if (!qz_main.INTEGRATION && !(await confirm('This will reset to default size settings. Continue ? ', { action: 'Reset' }))) return;
    this.setSizeOfAll({ sizeType: 'sizeless', autoResize: true });
    qz_main.closeDialog?.();
    await this.editor.saveProject();
  },

  showSettings(): void {
    QZ_ChangeManager.CHANGED(true);
    this.editor.resizePage();
  },

  /** A page that has another size now comes into view. */
  resize(assign: () => void): void {
    const { editor } = this;
    const before = editor.pageSize;
    assign();
    this.showSettings();
    const { width, height } = editor.pageSize;
    if (editor.pageloaded && (width !== before.width || height !== before.height)) editor.zoomFit();
  },
} satisfies ThisType<EditManager>;
