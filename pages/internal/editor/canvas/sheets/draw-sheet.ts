import { shell } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { DrawnSheet, Sheet, SheetFormat, SheetProject } from '#contract/main/sheets.ts';
import { roomMembers } from '../../components/workshop/base/people.ts';
import type { EditorController } from '../EditorController.ts';

/** A PNG picture, with `scale` pixels for a page unit. A visitor's browser has no hidden window, and draws it itself. */
export const drawSheetPicture = async (editor: EditorController, sheet: Sheet, scale = 1, signal?: AbortSignal): Promise<DrawnSheet> =>
  qz_main.PUBLIC
    ? (await import('./draw-here.ts')).drawPictureHere(editor, sheet, scale)
    : drawHidden(editor, sheet, { type: 'png', scale }, signal);

/** A PDF, whose text is text. Where a visitor's browser makes it, only long ones are, and the rest is a picture with so many pixels for a page unit. */
export const drawPDF = async (editor: EditorController, sheet: Sheet, signal?: AbortSignal, scale = 2): Promise<DrawnSheet> =>
  qz_main.PUBLIC
    ? (await import('./print-here.ts')).printHere(editor, sheet, scale, signal)
    : drawHidden(editor, sheet, { type: 'pdf' }, signal);

/** Prepares the hidden window that draws sheets, for a dialog in which the user is about to ask for a picture. */
export function prepareDrawing(editor: EditorController): void {
  if (!qz_main.PUBLIC) shell.prepareSheets(projectOf(editor)).catch(console.warn);
}

export const pictureFile = ({ bytes }: Pick<DrawnSheet, 'bytes'>): Blob => new Blob([bytes], { type: 'image/png' });

/** The signal ends this drawing alone: others, also of other windows, wait for the same hidden window. */
async function drawHidden(editor: EditorController, sheet: Sheet, format: SheetFormat, signal?: AbortSignal): Promise<DrawnSheet> {
  signal?.throwIfAborted();
  const drawing = guidGenerator();
  const stop = () => void shell.stopSheet(drawing).catch(console.warn);
  signal?.addEventListener('abort', stop, { once: true });
  try {
    return await shell.drawSheet(projectOf(editor, sheet), sheet, format, drawing);
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

function projectOf({ projectObj, projectSections }: EditorController, { isTemplate = false }: Partial<Sheet> = {}): SheetProject {
  return {
    id: projectObj?.id ?? '',
    company: projectObj?.company ?? '',
    fonts: projectSections.get('qzfontcollection') ?? '',
    folder: qz_main.fileProjDir,
    members: isTemplate ? undefined : roomMembers(),
  };
}
