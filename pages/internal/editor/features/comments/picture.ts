import type { EditorController } from '../../canvas/EditorController.ts';
import { drawSheetPicture, pictureFile } from '../../canvas/sheets/draw-sheet.ts';
import { pageSheet } from '../../canvas/sheets/sheets.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { loadPage } from '../../model/saved/load-page.ts';

/** In pixels. */
const longestSide = 4000;

/** The same page again, or another text under its name, apart from the project. */
export async function copyOf(page: QZ_Page, text = page.formXML()): Promise<QZ_Page> {
  const { eid, pageName, masterPage } = page;
  const copy = new QZ_Page();
  await loadPage(Object.assign(copy, { eid, pageName, masterPage }), text);
  return copy;
}

/** A PNG of the page that is open, with its masters. */
export async function drawPagePicture(editor: EditorController, page: QZ_Page): Promise<Blob> {
  const { width, height } = editor.pageSize;
  const sheet = {
    ...(await pageSheet(editor, page)),
    area: { x: 0, y: 0, width, height },
    growth: undefined,
    background: editor.canvas.pages.style.background || '#ffffff',
  };
  return pictureFile(await drawSheetPicture(editor, sheet, Math.min(1, longestSide / width, longestSide / height)));
}
