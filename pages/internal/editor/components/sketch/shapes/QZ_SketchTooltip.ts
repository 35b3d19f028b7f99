import { tones, words } from '../../base/kind.ts';
import { QZ_Tooltip } from '../../labels/QZ_Tooltip.ts';
import { shape, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A short text with a pointer on one side. */
export class QZ_SketchTooltip extends twinOf(QZ_Tooltip, { ...filled(), fontColor: tones.ink, borderRadius: 6 }) {
  override draw() {
    const [path, place] = this.shape;
    return sketch(this, [shape(path)], words(this, { position: 'absolute', ...place }));
  }
}
