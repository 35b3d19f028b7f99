/*
 * Inks the tooltip's outline and sets the words over it.
 */
import { tones, words } from '../../base/kind.ts';
import { QZ_Tooltip } from '../../labels/QZ_Tooltip.ts';
import { pathFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A short text with a pointer on one side. */
export class QZ_SketchTooltip extends twinOf(QZ_Tooltip, { ...sketchFill(), fontColor: tones.ink, borderRadius: 6 }) {
  override draw() {
    // Path and word place are read together from `shape`, so the text keeps to the outline that is
    // drawn.
    const [path, place] = this.shape;
    return sketch(this, [pathFigure(path)], words(this, { position: 'absolute', ...place }));
  }
}
