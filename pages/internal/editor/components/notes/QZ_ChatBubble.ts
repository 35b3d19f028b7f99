import type { Point } from '../../../common/utils/geometry.ts';
import { roundedThrough } from '../../../common/utils/points.ts';
import {
  border,
  corners,
  dropDown,
  fill,
  outline,
  PropertiesPanel,
  QZ_Component,
  shadow,
  slider,
  switchBox,
  text,
  withProperties,
} from '../base/kind.ts';

const directions = { top: 'Tail at the top', bottom: 'Tail at the bottom', left: 'Tail on the left', right: 'Tail on the right' };

const own = {
  directionType: 'bottom' as keyof typeof directions,
  face: 'left' as 'left' | 'right',
  /** Where the tail stands on its side, from 0 at the end that the bubble faces to 1 at the other. */
  tailPosition: 0.1,
  lineHeight: 1.3,
  textPadding: 12,
  esize: { width: 200, height: 84 },
};

/** A speech bubble with a tail on one side. */
export class QZ_ChatBubble extends withProperties(
  QZ_Component,
  fill(),
  shadow(),
  border(),
  corners({ borderRadius: 12 }),
  text({ text: 'Hello! How can we help?' }),
  own,
) {
  override draw() {
    const { width, height, directionType: side } = this;
    const isUpright = side === 'left' || side === 'right';
    // It is laid out with its tail at the top, then turned.
    const [along, across] = isUpright ? [height, width] : [width, height];
    const tail = Math.min(14, along / 4, across / 4);
    const radius = Math.min(this.borderRadius, (along - tail) / 2, (across - tail) / 2);
    const start = radius + (along - 2 * radius - tail) * Math.min(1, Math.max(0, this.tailPosition));
    const point = (x: number, y: number, round = 0): Point & { radius: number } => {
      const [length, depth] = [this.face === 'right' ? along - x : x, side === 'top' || side === 'left' ? y : across - y];
      return { x: isUpright ? depth : length, y: isUpright ? length : depth, radius: round };
    };
    const spike = [point(start, tail), point(start, 0), point(start + tail, tail)];
    const body = [point(along, tail, radius), point(along, across, radius), point(0, across, radius), point(0, tail, radius)];
    const inset = ['top', 'right', 'bottom', 'left'].map((each) => `${each === side ? tail : 0}px`).join(' ');
    const place = { inset, width: 'auto', height: 'auto', alignContent: 'center', padding: `${this.textPadding}px` };
    return outline(this, roundedThrough([...spike, ...body], 0, 'closed'), place);
  }
}

export class QZ_ChatBubbleSettings extends PropertiesPanel<QZ_ChatBubble> {
  override controls() {
    const { value, write } = this.property('face');
    return [
      dropDown('Tail', this.property('directionType'), directions, { width: 'wide' }),
      slider('Position', this.property('tailPosition')),
      switchBox('Faces right', { value: value === 'right', write: (isRight) => write(isRight ? 'right' : 'left') }, { width: 'wide' }),
    ];
  }
}
