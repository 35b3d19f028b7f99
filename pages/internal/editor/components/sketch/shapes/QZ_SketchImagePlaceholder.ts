/*
 * Inks a box and its two diagonals, with no text over them.
 */
import { sized } from '../../forms/field.ts';
import { QZ_Rectangle } from '../../shapes/QZ_Rectangle.ts';
import { boxFigure, sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A crossed box that stands for a picture. */
export class QZ_SketchImagePlaceholder extends twinOf(QZ_Rectangle, { ...sketchFill(), ...sized(200, 140) }) {
  override draw() {
    const { width, height } = this;
    // The diagonals go through `strokes`, which drops the fill; only the box carries the fill
    // colour.
    return sketch(this, [boxFigure(this), strokes(`M0 0L${width} ${height}M${width} 0L0 ${height}`)]);
  }
}
