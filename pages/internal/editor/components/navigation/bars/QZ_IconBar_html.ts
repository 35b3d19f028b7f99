import { QZ_IconBar } from './QZ_IconBar.ts';

/** The icon bar of newer pages. */
export class QZ_IconBar_html extends QZ_IconBar {}
