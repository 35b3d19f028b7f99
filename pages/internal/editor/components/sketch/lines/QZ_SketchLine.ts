/*
 * Draws a headless line through `sketchLine`, and gives the outline colour as its ink.
 */
import { QZ_Line2 } from '../../lines/QZ_Line2.ts';
import { inked, shading, twinOf } from '../twin.ts';
import { sketchLine, unfilled } from './line.ts';

/** A plain line. */
export class QZ_SketchLine extends twinOf(QZ_Line2, { ...shading(), ...inked(2) }) {
  /**
   * These settings are still stored, but a line has no area to show them on.
   */
  override readonly hiddenControls = unfilled;

  override inkColor(): string | undefined {
    return this.borderColor;
  }

  override draw() {
    return sketchLine(this);
  }
}
