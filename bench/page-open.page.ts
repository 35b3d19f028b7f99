import { storedPage } from './support/editor.ts';
import { opening } from './support/opening.ts';

/** Opening a page of 5,000 components, against the bare browser inserting the same finished markup in the same place. */
export default await opening(storedPage(5000), 1.13);
