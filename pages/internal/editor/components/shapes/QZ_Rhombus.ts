import { border, fill, insetWords, polygon, QZ_Component, shadow, text, withProperties } from '../base/kind.ts';

/** A rhombus with its corners in the middle of the box's sides, and a text in its middle. */
export class QZ_Rhombus extends withProperties(QZ_Component, fill(), border(), shadow(), text({ textAlign: 'center' })) {
  override readonly hasThemes = true;

  override get growsAroundText() {
    return 'whole' as const;
  }

  override draw() {
    return polygon(this, '50 0, 100 50, 50 100, 0 50', this.wordPlace);
  }

  protected get wordPlace() {
    return insetWords(this, [25, 20, 25, 20]);
  }
}
