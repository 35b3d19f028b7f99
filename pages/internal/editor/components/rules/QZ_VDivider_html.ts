import { QZ_VDivider } from './QZ_VDivider.ts';

/** The splitter of newer pages. */
export class QZ_VDivider_html extends QZ_VDivider {}
