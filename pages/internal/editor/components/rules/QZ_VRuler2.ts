import { QZ_VRuler } from './QZ_VRuler.ts';

/** The vertical line of newer pages. */
export class QZ_VRuler2 extends QZ_VRuler {}
