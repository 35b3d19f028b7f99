import { QZ_VerticalBracket } from './QZ_VerticalBracket.ts';

/** The bracket of newer pages. */
export class QZ_VerticalBracket_html extends QZ_VerticalBracket {}
