import { getCorner, type Point } from '#common/utils/geometry.ts';
import { distance, linesThrough } from '#common/utils/points.ts';
import type { Handle } from '../../model/Handle.ts';
import { drawHead, placeHead } from '../base/heads.ts';
import { alignedText, cutBox, QZ_Component, withProperties } from '../base/kind.ts';
import { strokeAlong } from '../base/stroke.ts';
import { paperEdge, paperFill } from './paper.ts';

const own = {
  lineHeight: 1.3,
  textPadding: 10,
  /** The place on the page that it points at and the side that the pointer leaves, as in "320,140,left"; empty without one. */
  notePointer: '',
  esize: { width: 160, height: 120 },
};

/** How far beside the note the handles of its pointer stand. */
const aside = 44;

/** The sticky note of older pages, which can point at something. */
export class QZ_Note extends withProperties(QZ_Component, paperFill(), paperEdge(), alignedText(), own) {
  override readonly hasThemes = true;
  override readonly isSheet = true;
  /** The pointer of a note may be in view when the note is not. */
  override readonly isAlwaysDrawn = true;

  override draw() {
    const sheet = {
      padding: `${this.textPadding}px`,
      overflowWrap: 'break-word',
    };
    return [this.drawPointer(), cutBox(this, sheet)];
  }

  /** The pointer keeps its aim wherever the note goes. */
  override render(changed = ''): void {
    super.render(this.notePointer ? '' : changed);
  }

  override handles(): Handle[] {
    return (['left', 'right'] as const).map((side) => {
      const start = this.turned({ x: this.x + (side === 'left' ? -aside : this.width + aside), y: this.y + this.height / 2 }, 1);
      const pull = (to: Point) => {
        this.notePointer = distance(start, to) < 5 ? '' : `${to.x},${to.y},${side}`;
      };
      return { ...start, look: 'point', label: 'Drag to point at something', cursor: 'crosshair', pull, click: () => pull(start) };
    });
  }

  private drawPointer(): unknown {
    const [x, y, side] = this.notePointer.split(',');
    const aim = this.turned({ x: Number(x), y: Number(y) }, -1);
    if (!side || Number.isNaN(aim.x)) return '';
    const start = { x: side === 'left' ? 0 : this.width, y: this.height / 2 };
    const head = placeHead('triangle', { x: aim.x - this.x, y: aim.y - this.y }, start, 2);
    return strokeAlong(this, linesThrough([start, head.neck]), { color: '#E5484D', width: 2 }, drawHead(head));
  }

  /** A point of the page turned with the note, or against it. */
  private turned({ x, y }: Point, way: 1 | -1): Point {
    return getCorner(this.x + this.width / 2, this.y + this.height / 2, x, y, (way * this.angle * Math.PI) / 180);
  }
}
