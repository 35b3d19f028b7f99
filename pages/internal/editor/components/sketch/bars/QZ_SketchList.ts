import { QZ_List } from '../../navigation/lists/QZ_List.ts';
import { boxFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A hand-drawn list with an item for each line of its text. */
export class QZ_SketchList extends twinOf(QZ_List, sketchFill()) {
  override draw() {
    return sketch(this, [boxFigure(this)], super.draw());
  }
}
