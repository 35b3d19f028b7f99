import { QZ_NavBar } from './QZ_NavBar.ts';

/** The navigation bar of newer pages. */
export class QZ_NavBar_html extends QZ_NavBar {}
