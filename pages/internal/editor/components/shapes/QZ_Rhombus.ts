import {
  alignedText,
  border,
  fill,
  insetWords,
  leavesOutWords,
  polygon,
  polygonPath,
  QZ_Component,
  shadow,
  withProperties,
} from '../base/kind.ts';

const corners = '50 0, 100 50, 50 100, 0 50';

/** A rhombus with its corners in the middle of the box's sides, and a text in its middle. */
export class QZ_Rhombus extends withProperties(QZ_Component, fill(), border(), shadow(), alignedText({ textAlign: 'center' })) {
  override readonly hasThemes = true;

  override get growsAroundText() {
    return 'whole' as const;
  }

  override leavesOut(name: string): boolean {
    return leavesOutWords(this, name);
  }

  override draw() {
    return polygon(this, corners, this.wordPlace);
  }

  override outlinePath(): Path2D {
    return new Path2D(polygonPath(this, corners));
  }

  protected get wordPlace() {
    return insetWords(this, [25, 20, 25, 20]);
  }
}
