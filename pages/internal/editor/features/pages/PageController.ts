import { withOperations } from '../../../common/with-operations.ts';
import { addingOperations } from './adding.ts';
import { changingOperations } from './changing.ts';
import { listingOperations } from './listing.ts';
import { PageState } from './PageState.ts';

/** The pages and folders of the open project as the user orders them, `editorController.pageController`. */
export class PageController extends withOperations(PageState, listingOperations, addingOperations, changingOperations) {}
