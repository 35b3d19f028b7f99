import { QZ_ExportManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { uploadFile } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { ExportController } from './ExportController.ts';
import type { ExportResult, Screen } from './ExportState.ts';
import { type ExportType, formats } from './formats/formats.ts';
import { Job, type JobOptions } from './Job.ts';
import { getHotspotCount } from './links.ts';
import { newExportKey, serviceResult } from './service-results.ts';

const waiting: Screen = { name: 'load', text: 'Preparing the export' };
const yesOrNo = (isOn: boolean) => (isOn ? 'yes' : 'no');

/** The work between the choice and the download. */
export const jobOperations = {
  /** The list, in the form that the dialog is open for. */
  async exportList(): Promise<void> {
    const { exportType, listedPages: pages, includeFeedback, includeCallout } = this;
    if (pages.length === 0) return alert('No pages to export');
    const hasNotes = exportType === 'pdf' && includeFeedback && this.offersComments;
    const isOnPaper = exportType === 'pdf' && this.restrictSize && !hasNotes && !includeCallout;
    if (exportType === 'pdf' && this.editor.store?.drawsPages)
      return this.run(async () => ({ ...(await this.exportPDFByService()), name: nameOfAll(pages) }));
    await this.exportPages(exportType, pages, {
      scale: exportType === 'images' && !this.include2x ? 1 : 2,
      hidesCallouts: exportType === 'pdf' && !includeCallout,
      hasNotes,
      paper: isOnPaper ? this.paper : undefined,
      showHighlights: this.showHighlights,
    });
  },

  get offersComments(): boolean {
    return !qz_main.FILEMODE && !qz_main.OFFLINE && !(qz_main.PUBLIC && !this.editor.projectObj?.enableComments);
  },

  /** The open page as a picture, without a question. */
  async exportWireframe(): Promise<void> {
    const { page } = this.editor;
    if (!page || this.dialog || !this.mayExport()) return;
    if (!this.canExport(page)) return display_ActionIndicator('This page is not permitted for export');
    void this.open('Export page', waiting);
    await this.exportPages('images', [page], { scale: 1 });
  },

  /** The open page as a PDF, whatever the list holds. */
  async exportPDFText(): Promise<void> {
    const { page, projectObj, store } = this.editor;
    if (!page || !projectObj) return;
    if (!store?.drawsPages) return this.exportPages('pdf', [page], { scale: 2, hidesCallouts: !this.includeCallout });
    await this.run(() =>
      this.askService('pdf', (key, file) => QZ_ExportManager.exportPDFText(key, file, projectObj, page.eid, user(), isPublic())),
    );
  },

  /** A local project asks for the file first, and writes it. */
  async exportPages(type: ExportType, pages: readonly QZ_Page[], options: JobOptions): Promise<void> {
    const format = formats[type];
    const extension = format.extension(pages.length);
    const name = [nameOfAll(pages), format.mark].filter(Boolean).join('-');
    const path = this.asksForPath ? await this.askPath(extension, `${this.fileName(name)}.${extension}`) : '';
    if (path === undefined) return this.screen.name === 'add' && extension !== 'zip' ? undefined : this.dialog?.close();
    await this.run(async (signal) => {
      const report = (done: number) => {
        const text = done < pages.length ? `Exporting page ${done + 1} of ${pages.length}` : 'Writing the file';
        // Until a page is done the bar moves by itself: an application on it may take its time.
        this.show({ name: 'load', text, ...(done > 0 && { share: done / pages.length }) });
      };
      const job = new Job(this.editor, this.title, pages, options, signal, report);
      const source = await format.write(job);
      signal.throwIfAborted();
      const links = type === 'interactivepdf' ? getHotspotCount(this.editor, job.drawn) : undefined;
      return path ? this.saveAs(path, source) : { source, extension, name, links };
    }, format.failure);
  },

  /** Stores these pages as one PDF that lies with the service for a day. Answers its key; nothing where the user may not export. */
  async storePDF(ids: readonly string[]): Promise<string | undefined> {
    const { editor, title } = this;
    const pages = ids.flatMap((id) => QZ_PagePool.getPage(id) ?? []);
    if (pages.length !== ids.length || pages.length === 0 || !editor.projectObj || !this.mayExport()) return undefined;
    const options = { scale: 2, hidesCallouts: true, paper: { size: 'A4', orientation: 'portrait' } } as const;
    const file = await formats.pdf.write(new Job(editor, title, pages, options, editor.lifetime, () => {}));
    const key = newExportKey('pdf');
    await uploadFile('fileexport', { project: editor.projectObj.id, key }, new File([file], 'pages.pdf', { type: 'application/pdf' }));
    return key;
  },

  /** A picture that another feature draws, over its own dialog. Ends when the user is done with it. */
  async exportPicture(title: string, name: string, draw: () => Promise<Blob>): Promise<void> {
    if (this.dialog || !this.mayExport()) return;
    const closed = this.open(title, waiting, 480, true);
    await this.run(async () => ({ source: await draw(), extension: 'png', name }));
    await closed;
  },

  exportProject(): Promise<void> {
    const { drawingType } = this.editor.projectObj ?? {};
    return drawingType === 'designer' || drawingType === 'mindcove' ? this.export2Dsgn() : this.export2Wire();
  },

  export2Wire(): Promise<void> {
    return this.exportAsWire('wire');
  },

  export2Dsgn(): Promise<void> {
    return this.editor.projectObj?.drawingType === 'mindcove' ? this.exportAsWire('board', 'ideamode') : this.exportAsWire('dsgn', null);
  },

  async exportAsWire(extension: string, ...mode: [mode?: string | null]): Promise<void> {
    const { projectObj } = this.editor;
    if (!projectObj || this.dialog || !this.mayExport()) return;
    void this.open('Export an editable project file', waiting);
    const ask = (key: string, file: string) => QZ_ExportManager.exportAsWire(projectObj.title, key, file, projectObj, user(), ...mode);
    // An import takes its title from there.
    await this.run(async () => ({ ...(await this.askService(extension, ask)), name: '' }));
  },

  exportPDFByService(): Promise<ExportResult> {
    const { title, paper, images } = this;
    const project = this.editor.projectObj ?? { id: '' };
    const [comments, restricted] = [yesOrNo(this.includeFeedback), yesOrNo(this.restrictSize)] as const;
    return this.askService('pdf', (key, file) =>
      QZ_ExportManager.exportPDF(
        title,
        key,
        file,
        [...images],
        project,
        paper.orientation,
        paper.size,
        comments,
        restricted,
        user(),
        isPublic(),
        this.includeCallout,
        false,
      ),
    );
  },

  /** The service exports what is saved. */
  async askService(extension: string, ask: (key: string, fileName: string) => Promise<string>): Promise<ExportResult> {
    const { editor } = this;
    await qz_main.docsController?.document.flush();
    await editor.saveFirst();
    const key = newExportKey(extension);
    return serviceResult(await ask(key, `File_${guidGenerator()}`), key);
  },

  /** Shows the progress of the work, then its result; without one the dialog closes. What has failed offers no download. */
  async run(work: (signal: AbortSignal) => Promise<ExportResult | undefined>, failure = 'Error Occurred'): Promise<void> {
    const running = new AbortController();
    const before = this.screen;
    this.running?.abort();
    this.running = running;
    this.show(waiting);
    try {
      const result = await work(running.signal);
      if (running.signal.aborted) return;
      if (result) this.offer(result);
      else this.dialog?.close();
    } catch (error) {
      if (running.signal.aborted) return;
      if (before.name === 'add') this.show(before);
      else this.dialog?.close();
      void alert(failure, { detail: problemText(error) });
    }
  },
} satisfies ThisType<ExportController>;

/** What follows the project's title in the name of a file: nothing where it holds several pages. */
const nameOfAll = ([first, second]: readonly QZ_Page[]) => (second ? '' : first?.pageName);

const user = QZ_UserSession.getUser;
const isPublic = () => qz_main.PUBLIC ?? false;
