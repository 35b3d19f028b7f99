import { QZ_Triangle } from './QZ_Triangle.ts';

/** The triangle of newer pages. */
export class QZ_Triangle2 extends QZ_Triangle {}
