/*
 * Draws tabs with cut corners through `drawTabs`. The cut is a third of the height but at most 8:
 * a height of 15 gives 5, one of 30 gives 8.
 */
import { QZ_TabBar } from '../../navigation/bars/QZ_TabBar.ts';
import { twinOf } from '../twin.ts';
import { barKeys, barLacks, drawTabs, SketchBarSettings } from './bar.ts';

/** Tabs whose top corners are cut off. */
export class QZ_SketchTabBar extends twinOf(QZ_TabBar, barKeys(), barLacks) {
  override draw() {
    const { height } = this;
    const cut = Math.min(8, height / 3);
    return drawTabs(this, cut, (width) => `M0 ${height}V${cut}L${cut} 0H${width - cut}L${width} ${cut}V${height}`);
  }
}

export class QZ_SketchTabBarSettings extends SketchBarSettings {}
