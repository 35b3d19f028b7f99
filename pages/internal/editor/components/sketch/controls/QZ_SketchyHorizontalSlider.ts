import { tones } from '../../base/kind.ts';
import { within } from '../../forms/field.ts';
import { QZ_HorizontalSlider } from '../../forms/values/QZ_HorizontalSlider.ts';
import { oval, sketch, strokes, using } from '../figures.ts';
import { twinOf, wobble } from '../twin.ts';

/** A track with a round thumb, in the colours of the clean slider. */
export class QZ_SketchyHorizontalSlider extends twinOf(QZ_HorizontalSlider, { ...wobble(), lineThickness: 2, lineColor: tones.line }) {
  override draw() {
    const [x, y] = [(within(this.percentage, 0, 100) / 100) * this.width, this.height / 2];
    const track = (end: number, stroke: string) => using({ stroke, strokeWidth: within(this.lineThickness, 0) }, strokes(`M0 ${y}H${end}`));
    const thumb = using({ stroke: this.btnColor, fill: this.btnColor }, oval(x, y, 2 * within(this.btnSize, 0)));
    return sketch(this, [track(this.width, this.lineColor), track(x, this.progressColor), thumb]);
  }
}
