/*
 * Inks a box and a dividing line, with the heading laid over them.
 */
import { PropertiesPanel } from '../../base/kind.ts';
import { QZ_Panel } from '../../containers/QZ_Panel.ts';
import { boxFigure, sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A box with a line below its title. */
export class QZ_SketchPanel extends twinOf(QZ_Panel, sketchFill(), ['headerColor']) {
  override draw() {
    // Sets both the line and the heading's height, so they stay aligned; font size 14 gives 49, or
    // less in a lower box.
    const band = Math.min(Math.trunc(this.fontSize) + 35, this.height);
    return sketch(this, [boxFigure(this), strokes(`M0 ${band}H${this.width}`)], this.banded(this.heading(), { height: `${band}px` }));
  }
}

export class QZ_SketchPanelSettings extends PropertiesPanel {}
