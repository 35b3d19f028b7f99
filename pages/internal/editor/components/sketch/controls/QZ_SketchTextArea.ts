/*
 * Inks a box, and a resize grip if `showResize` is on, under the base class's text; the panel
 * switches the grip.
 */
import { checkBox, PropertiesPanel } from '../../base/kind.ts';
import { QZ_TextArea } from '../../forms/fields/QZ_TextArea.ts';
import { boxFigure, sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A field for several lines. */
export class QZ_SketchTextArea extends twinOf(QZ_TextArea, { ...sketchFill(), showResize: true }) {
  override draw() {
    const [right, bottom] = [this.width - 7, this.height - 7];
    // Three parallel diagonals that end on the same right edge: at 100 by 60 the longest runs from
    // (84, 53) to (93, 44).
    const grip = [9, 5, 1].map((length) => `M${right - length} ${bottom}l${length} ${-length}`).join('');
    return sketch(this, [boxFigure(this), this.showResize && strokes(grip)], super.draw());
  }
}

export class QZ_SketchTextAreaSettings extends PropertiesPanel<QZ_SketchTextArea> {
  override controls() {
    return [checkBox('Resize grip', this.property('showResize'), { width: 'wide' })];
  }
}
