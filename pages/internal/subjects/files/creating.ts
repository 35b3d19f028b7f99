import { shell } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { alert } from '#common/widgets/questions.ts';
import { askFilePath } from './ask-file-path.ts';
import type { FileController } from './FileController.ts';
import { openFileWindow } from './file-windows.ts';
import { blankProject, type FileKind, type PageSize } from './kinds.ts';

/** New files, each at a path that the user names, open in a window of their own. */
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

  /** A new file has no password. */
  async createFile(kind: FileKind, category = '', { title = 'Untitled', size }: { title?: string; size?: PageSize } = {}): Promise<void> {
    const path = await askFilePath(kind, `${title.replace(/[/\\]/g, '-')}.${kind}`);
    if (!path) return qz_main.closeDialog?.();
    try {
      await shell.createProjectFile(path, guidGenerator(), blankProject(kind, category || this.selectedCategory, size));
      await openFileWindow(path);
    } catch (error) {
      await alert('ERROR', { detail: (error as Error).message });
    }
  },

  /** The choices of the new-file menu name their kind in `data-filetype`. */
  async selectFileType({ currentTarget }: Event): Promise<void> {
    const { filetype } = (currentTarget as HTMLElement).dataset;
    await this.createFile(filetype === 'doc' ? 'ddoc' : (filetype as FileKind));
  },
} satisfies ThisType<FileController>;
