import { frame, html, inlineStyle } from '../../base/kind.ts';
import { QZ_GroupBox } from '../../containers/QZ_GroupBox.ts';
import { within } from '../../forms/field.ts';
import { fillOnly, rectangle, sketch, stretched, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A box whose title stands in a gap of its outline. */
export class QZ_SketchGroupBox extends twinOf(QZ_GroupBox, sketchFill()) {
  override draw() {
    const { width, height, textAlign } = this;
    const top = Math.min(this.fontSize * 0.65, height);
    // The title says how wide the gap is, so the top edge is laid out with it.
    const edge = (isLong: boolean) => {
      const length = isLong ? width / 2 : 10;
      const ink = stretched(this, { width: length, height: 2 * top }, [strokes(`M0 ${top}H${length}`)]);
      return html`<i class="sketch-edge" style=${inlineStyle({ flex: Number(isLong) })}>${ink}</i>`;
    };
    const title = this.heading({ flex: 'initial', padding: `0 ${this.text || this.icon ? within(this.textPadding, 0) : 0}px` });
    const head = [edge(textAlign === 'center' || textAlign === 'right'), title, edge(textAlign !== 'right')];
    const figures = [fillOnly(rectangle(0, top, width, height - top)), strokes(`M0 ${top}V${height}H${width}V${top}`)];
    return sketch(this, figures, frame(this, head, { alignItems: 'start', gap: 0, padding: 0 }));
  }
}
