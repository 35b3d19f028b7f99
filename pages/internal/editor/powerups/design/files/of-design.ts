import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { paperOf } from '#contract/powerups/design.ts';
import type { Design } from '../Design.ts';
import type { QZ_Design_ID } from '../QZ_Design_ID.ts';
import { DesignExportDialog } from './DesignExportDialog.ts';
import { fileName } from './file-maker.ts';
import { openDesignPreview } from './PreviewDialog.ts';

/** A file that a dialog has made. */
export interface MadeFile {
  readonly blob: Blob;
  readonly mime?: string;
  readonly name?: string;
}

const placed: readonly string[] = ['video/mp4', 'video/webm', 'image/png', 'image/gif', 'image/jpeg', 'image/svg+xml', 'application/pdf'];

/** The user has lost the right while a dialog was open, or somebody has deleted what it was opened from. */
export const cannotPlace = "This can't be put on the board any more.";

/** Whether an exported file can be put on the board: it goes through the library, which not everybody may add to. */
export const canPlaceFile = ({ isReadonly, editor }: Design): boolean => !isReadonly && editor.rights.mayUpload;

/** Puts an exported file on the board, and answers whether it is there. If not, the user has been told why. */
export async function placeExportFile(design: Design, file: MadeFile | undefined, signal?: AbortSignal): Promise<boolean> {
  if (!(file?.blob instanceof Blob)) return false;
  if (!canPlaceFile(design)) {
    display_ActionIndicator(cannotPlace);
    return false;
  }
  const type = file.mime || file.blob.type;
  if (!placed.includes(type)) return false;
  const library = await design.editor.use('imageController');
  return (await library?.placeFileBeside(new File([file.blob], fileName(file.name || 'export'), { type }), design, signal)) ?? false;
}

/** Opens the export of a design. People who may only look can do this too, as far as the owner lets anything be exported. */
export async function exportDesign(design: QZ_Design_ID): Promise<void> {
  const { editor } = design;
  design.stage?.writing.end();
  const { document, page } = design;
  const exports = await editor.use('exportController');
  if (!exports?.mayExport()) return;
  const place = canPlaceFile(design) ? (file: File) => placeExportFile(design, { blob: file, name: file.name }) : undefined;
  const pages = document?.pages.map((page) => ({ page, paper: paperOf(page, design.formatOf(page)) })) ?? [];
  // A design without a name goes by its format, and one of several formats by its project.
  const isMixed = new Set(document?.pages.map((page) => design.formatOf(page))).size > 1;
  const title = design.text || !isMixed ? design.getFrameTitle() : exports.title || design.kindTitle;
  const given = page && { pages, shown: document?.page ?? 0, print: exports.print, title, place };
  const answer = given ? await new DesignExportDialog(given).open() : 'image';
  if (answer === 'image') exports.exportPictureOf(design);
}

export async function previewDesign(design: QZ_Design_ID): Promise<void> {
  design.stage?.writing.end();
  const { document, page } = design;
  if (!document || !page) {
    display_ActionIndicator('Pick a size or generate a design first');
    return;
  }
  const { firstName = '', lastName = '' } = QZ_UserSession.isSignedIn() ? QZ_UserSession.getUser() : {};
  const pages = document.pages.map((page) => ({ page, format: design.formatOf(page) }));
  const name = `${firstName} ${lastName}`.trim() || 'Your brand';
  await openDesignPreview({ pages, shown: document.page, title: design.getFrameTitle(), name });
}
