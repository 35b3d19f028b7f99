import { QZ_SearchBox } from './QZ_SearchBox.ts';

/** The search box of newer pages. */
export class QZ_SearchBox_html extends QZ_SearchBox {}
