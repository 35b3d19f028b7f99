import { bubbleOutline } from '../base/bubble.ts';
import {
  alignedText,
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
  withProperties,
} from '../base/kind.ts';

const directions = { top: 'Tail at the top', bottom: 'Tail at the bottom', left: 'Tail on the left', right: 'Tail on the right' };

const own = {
  directionType: 'bottom' as keyof typeof directions,
  face: 'left' as 'left' | 'right',
  /** The position of the tail on its side, from 0 at the end that the bubble faces to 1 at the other. */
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
  alignedText({ text: 'Hello! How can we help?' }),
  own,
) {
  /** The outline, and the place of the text. */
  protected get shape(): ReturnType<typeof bubbleOutline> {
    const { directionType: side, tailPosition: position } = this;
    return bubbleOutline(this, { side, position, isMirrored: this.face === 'right', length: 14 });
  }

  override get growsAroundText() {
    return 'height' as const;
  }

  override draw() {
    return outline(this, ...this.shape);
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
