import { QZ_ButtonBar } from './QZ_ButtonBar.ts';

/** The button bar of newer pages. */
export class QZ_ButtonBar_html extends QZ_ButtonBar {}
