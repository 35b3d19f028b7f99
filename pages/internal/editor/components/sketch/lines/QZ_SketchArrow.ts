/*
 * Draws a line between the twin's ends through `sketchLine`, with a head at the left, the right or
 * both, as the panel's choice says.
 */
import { dropDown, PropertiesPanel } from '../../base/kind.ts';
import { directions } from '../../lines/arrow.ts';
import { QZ_Arrowa } from '../../lines/QZ_Arrowa.ts';
import { inked, twinOf } from '../twin.ts';
import { sketchLine } from './line.ts';

export { QZ_Line2QuickSettings as QZ_SketchArrowQuickSettings } from '../../lines/QZ_Line2.ts';

const own = { ...inked(2), arrowDirection: 'right' as keyof typeof directions };

/** A straight arrow with a choice of the ends that have a head. */
export class QZ_SketchArrow extends twinOf(QZ_Arrowa, own, ['arrowColor', 'arrowWidth']) {
  override draw() {
    // `sketchLine` takes the start's head first, so the order left, right matters. With `right`
    // the pair is `noArrow` and `this.head`; with `both` it is `this.head` twice.
    const headAt = (end: string) => (['both', end].includes(this.arrowDirection) ? this.head : 'noArrow');
    return sketchLine(this, [headAt('left'), headAt('right')]);
  }
}

export class QZ_SketchArrowSettings extends PropertiesPanel<QZ_SketchArrow> {
  override controls() {
    return [dropDown('Heads', this.property('arrowDirection'), directions, { width: 'wide' })];
  }
}
