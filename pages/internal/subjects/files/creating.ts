import type { FileController } from './FileController.ts';
import { openNewProjectWindow } from './file-windows.ts';
import type { FileKind, PageSize } from './kinds.ts';

/** New files, each in a window of its own. The first save asks where they lie: by then there is something to name. */
export const creatingOperations = {
  createNewFileHandler(category = ''): Promise<void> {
    return this.createFile('wire', category);
  },
  createNewDesignFileHandler(): Promise<void> {
    return this.createFile('dsgn');
  },
  createNewFlowFileHandler(): Promise<void> {
    return this.createFile('flow');
  },
  createNewDocFileHandler(): Promise<void> {
    return this.createFile('ddoc');
  },
  createNewBoardFileHandler(): Promise<void> {
    return this.createFile('board');
  },

  createFile(kind: FileKind, category = '', start: { title?: string; size?: PageSize } = {}): Promise<void> {
    return openNewProjectWindow(kind, category || this.selectedCategory, start);
  },

  /** The choices of the new-file menu name their kind in `data-filetype`. */
  async selectFileType({ currentTarget }: Event): Promise<void> {
    const { filetype } = (currentTarget as HTMLElement).dataset;
    await this.createFile(filetype === 'doc' ? 'ddoc' : (filetype as FileKind));
  },
} satisfies ThisType<FileController>;
