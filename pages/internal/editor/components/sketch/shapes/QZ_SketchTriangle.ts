import { words } from '../../base/kind.ts';
import { polygonPath } from '../../base/outline.ts';
import { corners, QZ_Triangle } from '../../shapes/QZ_Triangle.ts';
import { shape, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A triangle that points to a side or fills a corner of its box, with a text. */
export class QZ_SketchTriangle extends twinOf(QZ_Triangle, filled()) {
  override draw() {
    return sketch(this, [shape(polygonPath(this, corners[this.triangleType] ?? corners.top))], words(this, this.wordPlace));
  }
}
