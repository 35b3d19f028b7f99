/*
 * Draws slanted tabs through `drawTabs`. The slant is a third of the height but at most 12: at a
 * height of 24, a tab 100 wide has its top from 8 to 92.
 */
import { QZ_WedgeBar } from '../../navigation/bars/QZ_WedgeBar.ts';
import { twinOf } from '../twin.ts';
import { barKeys, barLacks, drawTabs, SketchBarSettings } from './bar.ts';

/** Tabs with slanted sides. */
export class QZ_SketchWedgeBar extends twinOf(QZ_WedgeBar, barKeys(), barLacks) {
  override draw() {
    const { height } = this;
    const slant = Math.min(12, height / 3);
    return drawTabs(this, slant, (width) => `M0 ${height}L${slant} 0H${width - slant}L${width} ${height}`);
  }
}

export class QZ_SketchWedgeBarSettings extends SketchBarSettings {}
