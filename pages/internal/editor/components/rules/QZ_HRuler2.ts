import { QZ_HRuler } from './QZ_HRuler.ts';

/** The horizontal line of newer pages. */
export class QZ_HRuler2 extends QZ_HRuler {}
