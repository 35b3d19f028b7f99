/*
 * Draws one of eight triangles with words in it, and offers the choice in the panel and in the
 * quick toolbar. The value of `triangleType` is the key to three tables: the corner points, the
 * labels of the lists and the room for the words.
 */
import {
  alignedText,
  border,
  dropDown,
  fill,
  insetWords,
  leavesOutWords,
  PropertiesPanel,
  polygon,
  polygonPath,
  QuickToolbar,
  QZ_Component,
  shadow,
  withProperties,
} from '../base/kind.ts';

/**
 * Each corner is x and y in per cent of the box, counted from the top left: `top` has its tip at
 * 50 0 and its base along the lower edge. A new key needs an entry in `rooms` too, or the code
 * does not compile.
 */
export const trianglePoints = {
  bottomLeft: '0 0, 100 100, 0 100',
  bottomRight: '100 0, 100 100, 0 100',
  topLeft: '0 0, 100 0, 0 100',
  topRight: '0 0, 100 0, 100 100',
  top: '50 0, 100 100, 0 100',
  bottom: '0 0, 100 0, 50 100',
  left: '100 0, 100 100, 0 50',
  right: '0 0, 100 50, 0 100',
};

const types = {
  bottomLeft: 'Bottom Left',
  bottomRight: 'Bottom Right',
  topLeft: 'Top Left',
  topRight: 'Top Right',
  top: 'Top',
  bottom: 'Bottom',
  left: 'Left',
  right: 'Right',
};

/** The place with the most room for words in each triangle: the distance from the top, right, bottom and left, in per cent. */
const rooms: Record<keyof typeof trianglePoints, readonly number[]> = {
  bottomLeft: [45, 45, 5, 5],
  bottomRight: [45, 5, 5, 45],
  topLeft: [5, 45, 45, 5],
  topRight: [5, 5, 45, 45],
  top: [45, 20, 5, 20],
  bottom: [5, 20, 45, 20],
  left: [20, 5, 20, 45],
  right: [20, 45, 20, 5],
};

/**
 * Without the cast the property would be a plain string, which is no key of the tables.
 */
const type = { triangleType: 'top' as keyof typeof trianglePoints };

/** A triangle that points to a side or fills a corner of its box, with a text in it. */
export class QZ_Triangle extends withProperties(QZ_Component, fill(), shadow(), border(), alignedText({ textAlign: 'center' }), type) {
  override readonly hasThemes = true;

  override get growsAroundText() {
    return 'whole' as const;
  }

  override leavesOut(name: string): boolean {
    return leavesOutWords(this, name);
  }

  override draw() {
    // An unknown type is drawn as `top`. The outline and the place of the words fall back in the
    // same way, so that all three still match.
    return polygon(this, trianglePoints[this.triangleType] ?? trianglePoints.top, this.wordPlace);
  }

  override outlinePath(): Path2D {
    return new Path2D(polygonPath(this, trianglePoints[this.triangleType] ?? trianglePoints.top));
  }

  protected get wordPlace() {
    // For `top` the insets are 45, 20, 5 and 20, which leaves a place 60 per cent wide and 50 per
    // cent high.
    return insetWords(this, rooms[this.triangleType] ?? rooms.top);
  }
}

export class QZ_TriangleSettings extends PropertiesPanel<QZ_Triangle> {
  override controls() {
    return [dropDown('Triangle', this.property('triangleType'), types, { width: 'wide', id: `qzTriangleType_${this.eid}` })];
  }
}

export class QZ_TriangleQuickSettings extends QuickToolbar<QZ_Triangle> {
  override controls() {
    return [dropDown('Triangle', this.property('triangleType'), types, { id: `qzTriangleType_${this.eid}` })];
  }
}
