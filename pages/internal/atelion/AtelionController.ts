import { withOperations } from '#common/with-operations.ts';
import { AtelionState } from './AtelionState.ts';
import { followingOperations } from './live/following.ts';
import { listingOperations } from './operations/listing.ts';
import { managingOperations } from './operations/managing.ts';
import { openingOperations } from './operations/opening.ts';
import { searchingOperations } from './operations/searching.ts';
import { sideBarOperations } from './operations/side-bar.ts';

/** The workspaces of the dashboard. Each topic is one file of `operations/`. */
export class AtelionController extends withOperations(
  AtelionState,
  listingOperations,
  openingOperations,
  searchingOperations,
  managingOperations,
  sideBarOperations,
  followingOperations,
) {}
