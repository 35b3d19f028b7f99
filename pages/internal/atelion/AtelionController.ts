import { withOperations } from '#common/with-operations.ts';
import { AtelionState } from './AtelionState.ts';
import { spaceFollowingOperations } from './live/following.ts';
import { spaceListingOperations } from './operations/listing.ts';
import { managingOperations } from './operations/managing.ts';
import { spaceOpeningOperations } from './operations/opening.ts';
import { searchingOperations } from './operations/searching.ts';
import { sideBarOperations } from './operations/side-bar.ts';

/** The workspaces of the dashboard. Each topic is one file of `operations/`. */
export class AtelionController extends withOperations(
  AtelionState,
  spaceListingOperations,
  spaceOpeningOperations,
  searchingOperations,
  managingOperations,
  sideBarOperations,
  spaceFollowingOperations,
) {}
