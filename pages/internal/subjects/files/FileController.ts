import { withOperations } from '#common/with-operations.ts';
import { fileCreatingOperations } from './creating.ts';
import { FileState } from './FileState.ts';
import { fileListingOperations } from './listings.ts';
import { fileOpeningOperations } from './opening.ts';
import { fileSavingOperations } from './saving.ts';

/** The local project file of a window. Each topic is one file beside this one; the main process does the work on the disk. */
export class FileController extends withOperations(
  FileState,
  fileOpeningOperations,
  fileCreatingOperations,
  fileSavingOperations,
  fileListingOperations,
) {}
