/*
 * Draws a page or some of its items as a picture, sends that for review, and shows the answer on
 * screen or as a PDF. What is to be reviewed is settled in a first step, and the drawing and
 * sending follow from it. The picture and the page name are remembered under the tool's state, and
 * the view looks them up there, so a review is shown beside the picture that was judged even if
 * the page has changed since.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { Review } from '#contract/ai/review.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { drawSheetPicture } from '../../canvas/sheets/draw-sheet.ts';
import { backgroundOf, itemsSheet, pageSheet } from '../../canvas/sheets/sheets.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { ToolState } from './AITool.ts';
import { sendPicture } from './photos.ts';
import type { ToolPanels } from './ToolPanels.ts';

/** What is looked over, as it is when the user asks: some things of a page, or all of it. */
interface Subject {
  readonly page: QZ_Page;
  readonly items: readonly Owner[] | undefined;
}

/** What the open review is about. */
const reviewed = new WeakMap<ToolState, { readonly picture: string; readonly pageName: string }>();

export const drawForReview = {
  prepare(editor: EditorController, choice?: string): Subject | undefined {
    const { page, selectedItems } = editor;
    // Every choice but "selection" means the whole page, also a missing one. Items left undefined
    // are the sign for that, which request tests.
    if (choice !== 'selection') return page ? { page, items: undefined } : undefined;
    // What the selected items contain is taken along, so that the picture is not missing their
    // contents.
    if (page && selectedItems.length > 0) return { page, items: editor.withContents(selectedItems) };
    display_ActionIndicator('Select what should be reviewed');
    return undefined;
  },

  /** The window draws the picture itself, and only the service sees it. */
  async request(state: ToolState, editor: EditorController, subject: unknown): Promise<object> {
    const { page, items } = subject as Subject;
    // Items on their own are drawn on the background of their page, set after the spread so that
    // it wins over one from the sheet.
    const sheet = items ? { ...itemsSheet(items, page), background: backgroundOf(page) } : await pageSheet(editor, page);
    const { bytes } = await drawSheetPicture(editor, sheet);
    // Kept as a data address, the picture needs no further loading for the view or the report. A
    // later review with the same state replaces it.
    reviewed.set(state, { picture: `data:image/png;base64,${bytes.toBase64()}`, pageName: page.pageName });
    return sendPicture(state, editor, new File([bytes], 'review.png', { type: 'image/png' }));
  },
};

export const reviewResult = {
  // Text that is no JSON throws here, and the error is left to the caller.
  read: ({ data }: AIAnswer): unknown => JSON.parse(String(data?.generatedreview)),

  view(result: Review, panels: ToolPanels): unknown {
    const state = panels.stateOf('generate_review');
    const { summary, strengths, improvements } = result;
    // With nothing remembered for this state, the picture and the name are empty and the texts
    // still show.
    const { picture = '', pageName = '' } = reviewed.get(state) ?? {};
    const again = () => {
      state.result = undefined;
      panels.editor.redraw();
    };
    const save = async () => {
      // The code for the PDF is loaded only when someone saves.
      const { exportPDF } = await import('../../powerups/writing/export-pdf.ts');
      const title = panels.editor.projectObj?.title ?? '';
      await exportPDF(reportOf(result, { title, pageName, picture }), sanitizeFilename(`${pageName} review.pdf`, 'Review.pdf'));
    };
    return html`<img class="ai-tool-picture" src=${picture} alt=${pageName} />
      <p class="ai-tool-score"><b>${scoreOf(result)}</b> of 100</p>
      <p>${summary}</p>
      <h3>What works</h3>
      <ul>${strengths.map((text) => html`<li>${text}</li>`)}</ul>
      <h3>What could be better</h3>
      <ol>${improvements.map(({ title, problem, advice }) => html`<li><b>${title}</b><br />${problem}<br /><span class="qz-quiet">${advice}</span></li>`)}</ol>
      <div class="qz-line">
        <button class="qz-btn is-main" @click=${save}>${icon('file-type-pdf')}Save as PDF</button>
        <button class="qz-btn" @click=${again}>New review</button>
      </div>`;
  },
};

/**
 * The view and the report share this, so they cannot show different scores: 7.26 becomes 73 of
 * 100.
 */
const scoreOf = ({ overallscore }: Review) => Math.round(overallscore * 10);

/** The report as a text to be printed. */
export function reportOf(
  result: Review,
  { title, pageName, picture }: { readonly title: string; readonly pageName: string; readonly picture: string },
): string {
  const { summary, strengths, improvements } = result;
  // Unlike the lit templates of the view, this builds plain strings, so each text has to be
  // encoded by hand. Only the picture goes in as it is; a base64 data address has no character
  // that would end the attribute.
  const item = ({ title, problem, advice }: Review['improvements'][number]) =>
    `<li><p><strong>${htmlEncode(title)}</strong></p><p>${htmlEncode(problem)}</p><p>${htmlEncode(advice)}</p></li>`;
  return [
    `<h1>${htmlEncode(pageName)}</h1><p>${htmlEncode(title)}</p>`,
    `<p><strong>Design score: ${scoreOf(result)} of 100</strong></p><p>${htmlEncode(summary)}</p>`,
    `<p><img src="${picture}" alt="${htmlEncode(pageName)}"></p>`,
    `<h2>What works</h2><ul>${strengths.map((text) => `<li>${htmlEncode(text)}</li>`).join('')}</ul>`,
    `<h2>What could be better</h2><ol>${improvements.map(item).join('')}</ol>`,
  ].join('\n');
}
