import { words } from '../../base/kind.ts';
import { QZ_Rhombus } from '../../shapes/QZ_Rhombus.ts';
import { pathFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A rhombus with its corners in the middle of the box's sides, and a text. */
export class QZ_SketchRhombus extends twinOf(QZ_Rhombus, sketchFill()) {
  override draw() {
    const { width, height } = this;
    return sketch(
      this,
      [pathFigure(`M0 ${height / 2}L${width / 2} 0L${width} ${height / 2}L${width / 2} ${height}Z`)],
      words(this, this.wordPlace),
    );
  }
}
