import { QZ_MenuBar } from '../../navigation/bars/QZ_MenuBar.ts';
import { boxOf, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** The menus of a window or a web page, side by side. */
export class QZ_SketchMenuBar extends twinOf(QZ_MenuBar, filled()) {
  override draw() {
    return sketch(this, [boxOf(this)], super.draw());
  }
}
