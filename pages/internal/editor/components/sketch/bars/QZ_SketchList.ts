import { QZ_List } from '../../navigation/lists/QZ_List.ts';
import { boxOf, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** One item for each line of the text. */
export class QZ_SketchList extends twinOf(QZ_List, filled()) {
  override draw() {
    return sketch(this, [boxOf(this)], super.draw());
  }
}
