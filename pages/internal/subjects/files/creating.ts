import type { FileController } from './FileController.ts';
import { openNewProjectWindow } from './file-windows.ts';
import type { PageSize, ProjectFileKind } from './kinds.ts';

/** New files, each in a window of its own. The first save asks where they lie: by then there is something to name. */
export const fileCreatingOperations = {
  createNewFileHandler(category = ''): Promise<void> {
    return this.createFile('wire', category);
  },

  createFile(kind: ProjectFileKind, category = '', start: { title?: string; size?: PageSize } = {}): Promise<void> {
    return openNewProjectWindow(kind, category || this.selectedCategory, start);
  },
} satisfies ThisType<FileController>;
