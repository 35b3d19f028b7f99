import { withOperations } from '#common/with-operations.ts';
import { aligningOperations } from './aligning.ts';
import { arrivingOperations } from './arriving.ts';
import { contentOperations } from './content.ts';
import { copyingOperations } from './copying.ts';
import { EditState } from './EditState.ts';
import { lockingOperations } from './locking.ts';
import { pageSizeOperations } from './page-size.ts';
import { repeatingOperations } from './repeating.ts';
import { stackingOperations } from './stacking.ts';
import { stylingOperations } from './styling.ts';

/** Edits what is selected: the commands of menus and keys. Each topic is one file beside this. */
export class EditManager extends withOperations(
  EditState,
  arrivingOperations,
  copyingOperations,
  contentOperations,
  repeatingOperations,
  stackingOperations,
  aligningOperations,
  lockingOperations,
  stylingOperations,
  pageSizeOperations,
) {}
