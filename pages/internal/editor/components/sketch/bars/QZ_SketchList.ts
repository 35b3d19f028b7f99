import { QZ_List } from '../../navigation/lists/QZ_List.ts';
import { boxOf, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A hand-drawn list with an item for each line of its text. */
export class QZ_SketchList extends twinOf(QZ_List, filled()) {
  override draw() {
    return sketch(this, [boxOf(this)], super.draw());
  }
}
