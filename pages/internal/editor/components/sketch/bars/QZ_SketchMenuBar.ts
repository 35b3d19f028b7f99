import { QZ_MenuBar } from '../../navigation/bars/QZ_MenuBar.ts';
import { boxFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** The menus of a window or a web page, side by side. */
export class QZ_SketchMenuBar extends twinOf(QZ_MenuBar, sketchFill()) {
  override draw() {
    return sketch(this, [boxFigure(this)], super.draw());
  }
}
