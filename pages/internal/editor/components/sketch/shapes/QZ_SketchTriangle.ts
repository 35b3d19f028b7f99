import { words } from '../../base/kind.ts';
import { polygonPath } from '../../base/outline.ts';
import { QZ_Triangle, trianglePoints } from '../../shapes/QZ_Triangle.ts';
import { pathFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A triangle that points to a side or fills a corner of its box, with a text. */
export class QZ_SketchTriangle extends twinOf(QZ_Triangle, sketchFill()) {
  override draw() {
    return sketch(
      this,
      [pathFigure(polygonPath(this, trianglePoints[this.triangleType] ?? trianglePoints.top))],
      words(this, this.wordPlace),
    );
  }
}
