import { withOperations } from '#common/with-operations.ts';
import { creatingOperations } from './creating.ts';
import { FileState } from './FileState.ts';
import { listingOperations } from './listings.ts';
import { openingOperations } from './opening.ts';
import { savingOperations } from './saving.ts';

/** The local project file of a window. Each topic is one file beside this one; the main process does the work on the disk. */
export class FileController extends withOperations(FileState, openingOperations, creatingOperations, savingOperations, listingOperations) {}
