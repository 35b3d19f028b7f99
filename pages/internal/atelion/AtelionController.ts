import { withOperations } from '../common/with-operations.ts';
import { AtelionState } from './AtelionState.ts';
import { listingOperations } from './operations/listing.ts';
import { managingOperations } from './operations/managing.ts';
import { openingOperations } from './operations/opening.ts';
import { searchingOperations } from './operations/searching.ts';

/** The workspaces of the dashboard. Each topic is one file of `operations/`. */
export class AtelionController extends withOperations(
  AtelionState,
  listingOperations,
  openingOperations,
  searchingOperations,
  managingOperations,
) {}
