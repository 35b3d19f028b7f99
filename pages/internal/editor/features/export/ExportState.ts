import type { Dialog } from '#common/widgets/dialog.ts';
import type { Tree } from '#common/widgets/lists/tree.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { PageItem } from '../../model/QZ_PagePool.ts';
import type { ExportType } from './formats/formats.ts';
import type { Paper } from './formats/pdf.ts';

/** A page that was chosen. */
export interface QZ_PageExport {
  readonly id: string;
  readonly name: string;
  /** The key of its stored picture. */
  readonly path: string;
}

/** An export that is ready for its download: a file of this window, or the address of one that the service keeps. */
export interface ExportResult {
  readonly source: Blob | string;
  readonly extension: string;
  /** Follows the project's title in the name of the file, in place of the open page's name. */
  readonly name?: string | undefined;
  /** How many links one can follow in it, where that is what it is for. */
  readonly links?: number | undefined;
}

export type Screen =
  | { readonly name: 'add' }
  | { readonly name: 'selected'; readonly callback?: ((address: string) => void) | undefined }
  | { readonly name: 'load'; readonly text: string; readonly share?: number }
  | { readonly name: 'download'; readonly result: ExportResult; readonly preview: string };

/** The state that the topics of the export controller share. The list and the options last as long as the window. */
export class ExportState {
  /** The drawn pages in the order in which they were added, each at most once. */
  images: readonly QZ_PageExport[] = [];
  /** The list as it began, with the open page alone. */
  offered?: readonly QZ_PageExport[];
  selectedPageID = '';
  exportType: ExportType = 'images';
  imagetreeview: Tree<PageItem> | undefined;

  include2x = false;
  includeFeedback = false;
  includeCallout = false;
  /** The pages of a PDF are fitted to `paper`; otherwise each is as large as what it shows. */
  restrictSize = false;
  paper: Paper = { size: 'A4', orientation: 'portrait' };
  showHighlights = false;

  dialog: Dialog<void> | undefined;
  screen: Screen = { name: 'add' };
  /** Ends the job that runs. */
  running: AbortController | undefined;

  constructor(readonly editor: EditorController) {}

  get title(): string {
    const title = this.editor.projectObj?.title ?? '';
    return qz_main.FILEMODE ? title.replace(/\.\w+$/, '') : title;
  }

  show(screen: Screen): void {
    if (this.screen.name === 'download') URL.revokeObjectURL(this.screen.preview);
    this.screen = screen;
    this.dialog?.redraw();
  }
}
