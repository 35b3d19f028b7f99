import { faceFiles } from '#common/fonts/local-fonts.ts';
import { fetchFromService } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { type DrawnSheet, possibleScale, type Sheet, type SheetFormat, type SheetProject } from '#contract/main/sheets.ts';
import { roomMembers } from '../../components/workshop/base/people.ts';
import type { EditorController } from '../EditorController.ts';

/** A PNG picture, with `scale` pixels for a page unit. A visitor's browser has no hidden window, and draws it itself. */
export const drawSheetPicture = (editor: EditorController, sheet: Sheet, scale = 1, signal?: AbortSignal): Promise<DrawnSheet> =>
  qz_main.PUBLIC ? drawHere(editor, sheet, scale) : drawHidden(editor, sheet, { type: 'png', scale }, signal);

/** A PDF of one page, whose text is text. Only the application can make one. */
export const drawPDF = (editor: EditorController, sheet: Sheet, signal?: AbortSignal): Promise<DrawnSheet> =>
  drawHidden(editor, sheet, { type: 'pdf' }, signal);

/** Prepares the hidden window that draws sheets, for a dialog in which the user is about to ask for a picture. */
export function prepareDrawing(editor: EditorController): void {
  if (!qz_main.PUBLIC) shell.prepareSheets(projectOf(editor)).catch(console.warn);
}

export const pictureFile = ({ bytes }: Pick<DrawnSheet, 'bytes'>): Blob => new Blob([bytes], { type: 'image/png' });

/** Draws a sheet without the application, out of sight in this window, which is busy meanwhile. */
export async function drawHere(editor: EditorController, sheet: Sheet, scale: number): Promise<DrawnSheet> {
  const [{ SheetStage: Stage }, { snapdom }] = await Promise.all([import('./SheetStage.ts'), import('@zumer/snapdom')]);
  const stage = new Stage(editor, sheet);
  const wings = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'sheet-wings', inert: true }));
  try {
    const layout = await stage.show(wings);
    await Promise.all([...stage.element.querySelectorAll('img')].map(inline));
    const picture = await snapdom.toBlob(stage.element, {
      type: 'png',
      scale: possibleScale(layout, scale),
      dpr: 1,
      embedFonts: true,
      localFonts: addedFonts(),
    });
    // A page cannot read what frames of other sites show.
    const isReadable = [...stage.element.querySelectorAll('iframe')].every(({ contentDocument }) => contentDocument);
    return { ...layout, isWhole: layout.isWhole && isReadable, bytes: new Uint8Array(await picture.arrayBuffer()) };
  } finally {
    stage.remove();
    wings.remove();
  }
}

/** Uploaded fonts and web fonts, which cannot be found in the style sheets. */
function addedFonts() {
  return [...document.fonts].flatMap((face) => {
    const file = face.status === 'loaded' && faceFiles.get(face);
    if (!file) return [];
    const src = typeof file === 'string' ? file : `data:font/woff2;base64,${new Uint8Array(file).toBase64()}`;
    return { family: face.family, weight: face.weight, style: face.style, src };
  });
}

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

/** The project's pictures are only given to its members, so they are fetched here. One that fails is missing on the page too. */
async function inline(image: HTMLImageElement): Promise<void> {
  if (!image.src.startsWith('http')) return;
  const response = await fetchFromService(image.src).catch(() => null);
  if (!response?.ok) return;
  const reader = new FileReader();
  reader.readAsDataURL(await response.blob());
  await new Promise((resolve) => reader.addEventListener('loadend', resolve));
  image.src = String(reader.result);
}
