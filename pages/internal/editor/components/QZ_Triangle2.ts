/*
 * Gives the triangle and its two panel classes further names, without adding any behaviour.
 */
import { QZ_Triangle, QZ_TriangleQuickSettings, QZ_TriangleSettings } from './QZ_Triangle.ts';

/** The triangle of newer pages. */
export class QZ_Triangle2 extends QZ_Triangle {}
export class QZ_Triangle2Settings extends QZ_TriangleSettings {}
export class QZ_Triangle2QuickSettings extends QZ_TriangleQuickSettings {}
