import { QZ_TabBar } from './QZ_TabBar.ts';

/** The tab bar of newer pages. */
export class QZ_TabBar_html extends QZ_TabBar {}
