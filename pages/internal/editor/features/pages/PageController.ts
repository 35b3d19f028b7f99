import './pages.css';
import { withOperations } from '#common/with-operations.ts';
import { addingOperations } from './adding.ts';
import { changingOperations } from './changing.ts';
import { generatingOperations } from './generating.ts';
import { listingOperations } from './listing.ts';
import { masterOperations } from './masters.ts';
import { overviewOperations } from './overview.ts';
import { PageState } from './PageState.ts';
import { panelOperations } from './panel.ts';
import { trashOperations } from './trash.ts';

/** The pages and folders of the open project as the user orders them, `qz_main.pageController`. */
export class PageController extends withOperations(
  PageState,
  listingOperations,
  addingOperations,
  changingOperations,
  generatingOperations,
  masterOperations,
  trashOperations,
  overviewOperations,
  panelOperations,
) {}

declare global {
  interface QZ_Main {
    pageController?: PageController;
  }
}
