/*
 * Adds nothing to `QZ_Hotspot`; the catalogue offers the area by this name.
 */
import { QZ_Hotspot } from './QZ_Hotspot.ts';

export class QZ_Hotspot_html extends QZ_Hotspot {}
