import { amount } from './benchmark.ts';
import { opening } from './support/opening.ts';
import { storedPage } from './support/stored-page.ts';

/** Opening a page of 5,000 components, against the bare browser inserting the same finished markup in the same place. */
export default await opening(storedPage(amount(5000, 200)), 1);
