/*
 * Draws a curly bracket as one stroked path that follows the size of its box, and lets the user
 * choose the side to which its tip points.
 */
import { choice, PropertiesPanel, QZ_Component, withProperties } from '../base/kind.ts';
import { penOf, stroke, strokeAlong } from '../base/stroke.ts';

const directions = { left: 'Points left', right: 'Points right' };
const own = { directionType: 'left' as keyof typeof directions, esize: { width: 24, height: 160 } };

/** A curly bracket over the height of its box. */
export class QZ_VerticalBracket extends withProperties(QZ_Component, stroke(), own) {
  override readonly kindTitle = 'Bracket';
  override readonly alwaysHasBorder = true;

  override draw() {
    return strokeAlong(this, this.path, penOf(this));
  }

  protected get path(): string {
    const { width, height } = this;
    const [tip, open] = this.directionType === 'left' ? [0, width] : [width, 0];
    // A quarter of the height at most, so that the four bends fit above one another. At 24 by 160
    // the bow is 12; at 24 by 20 it is 5 and the straight pieces vanish.
    const [back, middle, bow] = [width / 2, height / 2, Math.min(width / 2, height / 4)];
    const upper = `M${open} 0Q${back} 0 ${back} ${bow}V${middle - bow}Q${back} ${middle} ${tip} ${middle}`;
    const lower = `Q${back} ${middle} ${back} ${middle + bow}V${height - bow}Q${back} ${height} ${open} ${height}`;
    return upper + lower;
  }
}

export class QZ_VerticalBracketSettings extends PropertiesPanel<QZ_VerticalBracket> {
  override controls() {
    const direction = this.property('directionType');
    // Any value but 'left' shows as right, just as `path` draws it.
    return [choice('Direction', { ...direction, value: direction.value === 'left' ? 'left' : 'right' }, directions)];
  }
}
