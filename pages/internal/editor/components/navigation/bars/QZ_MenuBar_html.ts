import { QZ_MenuBar } from './QZ_MenuBar.ts';

/** The menu bar of newer pages. */
export class QZ_MenuBar_html extends QZ_MenuBar {}
