/*
 * Puts one controller together from the state in `PageState` and groups of operations that are
 * kept by topic in their own modules. Because they end up in one class, the operations of one
 * topic can reach the state and the methods of the others through `this`.
 */
import './pages.css';
import { withOperations } from '#common/with-operations.ts';
import { pageAddingOperations } from './adding.ts';
import { pageChangingOperations } from './changing.ts';
import { generatingOperations } from './generating.ts';
import { pageListingOperations } from './listing.ts';
import { masterOperations } from './masters.ts';
import { overviewOperations } from './overview.ts';
import { PageState } from './PageState.ts';
import { pagePanelOperations } from './panel.ts';
import { pageTrashOperations } from './trash.ts';

/** The pages and folders of the open project as the user orders them, `qz_main.pageController`. */
export class PageController extends withOperations(
  PageState,
  pageListingOperations,
  pageAddingOperations,
  pageChangingOperations,
  generatingOperations,
  masterOperations,
  pageTrashOperations,
  overviewOperations,
  pagePanelOperations,
) {}

/**
 * Optional, so whoever reads it from `qz_main` must allow for its absence.
 */
declare global {
  interface QZ_Main {
    pageController?: PageController;
  }
}
