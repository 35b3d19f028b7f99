import { confirm } from '#common/widgets/questions.ts';
import { type SizeSettings, sizeRecordOf } from '../../model/page-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** The size of all pages, and the size and background that the open page has for itself. */
export const pageSizeOperations = {
  setProjectSize(size: SizeSettings): void {
    const { projectObj } = this.editor;
    if (!this.page || !projectObj) return;
    this.editor.arePicturesOutdated = true;
    this.resize(() => Object.assign(projectObj, size));
    this.passSizeSettingsRTC({ project: true, page: false });
  },

  /** With null the page has the size of the project again. */
  setPageSize(size: SizeSettings | null): void {
    const { page } = this;
    if (!page) return;
    const { sizeType = 'sizeless', origWidth = 0, origHeight = 0, autoResize = false } = size ?? {};
    this.resize(() => Object.assign(page, { overrideSize: size !== null, sizeType, origWidth, origHeight, autoResize }));
    this.passSizeSettingsRTC({ project: false, page: true });
  },

  /** With null the page has the colour of the project again. */
  setPageBackground(color: string | null): void {
    const { page } = this;
    if (!page) return;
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
    this.setProjectSize({ sizeType: 'sizeless', autoResize: true });
    this.setPageSize(null);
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
