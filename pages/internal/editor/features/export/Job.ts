import { QZ_FeedbackManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { DrawnSheet, PageArea, Sheet, SheetNote } from '#contract/main/sheets.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { drawPDF, drawSheetPicture } from '../../canvas/sheets/draw-sheet.ts';
import { itemsSheet, pageSheet } from '../../canvas/sheets/sheets.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { Paper } from './formats/pdf.ts';
import { tellMissing, tellUnreadable } from './missing.ts';

export interface JobOptions {
  /** Pixels of a picture for a page unit. */
  readonly scale: number;
  readonly hidesCallouts?: boolean;
  /** The open comments stand beside each page. */
  readonly hasNotes?: boolean;
  readonly paper?: Paper | undefined;
  /** The links of a PDF can be seen. */
  readonly showHighlights?: boolean;
}

export interface DrawnPage extends DrawnSheet {
  readonly page: QZ_Page;
  readonly area: PageArea;
  /** What shows only in part on the page of a PDF, as a whole on pages of its own. */
  readonly whole: readonly DrawnSheet[];
}

/** An export of some pages, as the writer of a format gets it. */
export class Job {
  /** Empty until all pages are. */
  drawn: readonly DrawnPage[] = [];

  constructor(
    readonly editor: EditorController,
    readonly title: string,
    readonly pages: readonly QZ_Page[],
    readonly options: JobOptions,
    private readonly signal: AbortSignal,
    /** Hears how many pages are drawn. */
    private readonly report: (done: number) => void,
  ) {}

  /** All pages in their order, with what is on its way to them. */
  async draw(type: 'png' | 'pdf'): Promise<DrawnPage[]> {
    const { editor, pages, options, signal } = this;
    await editor.editManager.adding;
    const drawPage = async (page: QZ_Page): Promise<DrawnPage> => {
      const [whole, notes] = await Promise.all([pageSheet(editor, page), options.hasNotes ? this.notesOf(page) : []]);
      const { area } = whole;
      const sheet: Sheet = { ...whole, notes, hidesCallouts: options.hidesCallouts ?? false, isFollowed: type === 'pdf' };
      const file = await (type === 'pdf'
        ? drawPDF(editor, sheet, signal, options.scale)
        : drawSheetPicture(editor, sheet, options.scale, signal));
      return { ...file, page, area, whole: type === 'pdf' ? await this.drawWhole(page, whole.isDarkBoard, file.cut) : [] };
    };
    const drawn: DrawnPage[] = [];
    let next: Promise<DrawnPage> | undefined;
    for (const [index, page] of pages.entries()) {
      this.signal.throwIfAborted();
      this.report(index);
      const current = next ?? drawPage(page);
      const following = pages[index + 1];
      // The next page is fetched while this one is drawn; its failure counts when its turn has come.
      next = following && drawPage(following);
      next?.catch(() => {});
      drawn.push(await current);
    }
    this.signal.throwIfAborted();
    this.report(pages.length);
    tellMissing(drawn);
    if (type === 'png') tellUnreadable(drawn);
    this.drawn = drawn;
    return drawn;
  }

  private async drawWhole(page: QZ_Page, isDarkBoard: boolean, cids: readonly string[] = []): Promise<DrawnSheet[]> {
    const { editor, signal } = this;
    const drawn: DrawnSheet[] = [];
    for (const owner of [page, ...editor.mastersOf(page)])
      for (const component of cids.flatMap((cid) => owner.getComponentByCID(cid) ?? []))
        drawn.push(await drawPDF(editor, { ...itemsSheet([component], owner), isOnPages: true, isDarkBoard }, signal, this.options.scale));
    return drawn;
  }

  /** Some components of a page, also hidden ones. Without an area they have all that the page's picture shows, and its ground. */
  async drawOnly(
    { page, area: { x, y }, width, height }: DrawnPage,
    components: readonly QZ_Component[],
    area?: PageArea,
  ): Promise<DrawnPage> {
    const { editor, options, signal } = this;
    const { background, growth: _, ...layers } = await pageSheet(editor, page);
    const only = components.map(({ cid }) => cid);
    const part = area ? { area } : { area: { x: Math.floor(x), y: Math.floor(y), width, height }, background };
    const sheet = { ...layers, ...part, only, hidesCallouts: options.hidesCallouts ?? false };
    return { ...(await drawSheetPicture(editor, sheet, options.scale, signal)), page, area: sheet.area, whole: [] };
  }

  /** The oldest thread first. */
  private async notesOf({ eid }: QZ_Page): Promise<SheetNote[]> {
    const { id = '', company = '' } = this.editor.projectObj ?? {};
    const all = (await QZ_FeedbackManager.listByPage(QZ_UserSession.getUser(), qz_main.PUBLIC ?? false, company, id, eid, false)) ?? [];
    const threads = all.filter(({ reply, resolved }) => !reply && !resolved).reverse();
    return threads.map((first) => {
      const [x = 0, y = 0] = (first.pos ?? '').split(',').map(Number);
      const messages = [first, ...all.filter(({ reply }) => reply === first.id)];
      return { x, y, messages: messages.map(({ creatorName, message }) => ({ author: creatorName, text: message })) };
    });
  }
}
