/*
 * Draws a bubble with a pointer whose side and place the user chooses. `shape` turns these
 * properties into an outline by way of `bubbleOutline`, and `draw` passes its parts on to
 * `outline`. The panel and the quick toolbar edit the same properties, so a change in either leads
 * through `shape` again when the tooltip is next drawn.
 */
import { bubbleOutline } from '../base/bubble.ts';
import {
  alignedText,
  border,
  choice,
  corners,
  dropDown,
  fill,
  numberBox,
  outline,
  PropertiesPanel,
  QuickToolbar,
  QZ_Component,
  shadow,
  slider,
  tones,
  withProperties,
} from '../base/kind.ts';
import { percent, sized } from '../forms/field.ts';

/**
 * The keys are the values that `tipDirection` can have, and both panels build their choices from
 * them; a new key must also be a side that `bubbleOutline` accepts.
 */
const directions = {
  top: { label: 'Points up', icon: 'chevron-up' },
  bottom: { label: 'Points down', icon: 'chevron-down' },
  left: { label: 'Points left', icon: 'chevron-left' },
  right: { label: 'Points right', icon: 'chevron-right' },
} as const;

const pointer = {
  tipDirection: 'bottom' as keyof typeof directions,
  /** The place of the tip in per cent of its side, from the left or the top. */
  tipPosition: 50,
};

/** A short text with a pointer on one side. */
export class QZ_Tooltip extends withProperties(
  QZ_Component,
  fill({ fillColors: [tones.ink, tones.faint] }),
  { ...border({ borderColor: tones.ink }), ...corners(), ...shadow() },
  alignedText({ text: 'A helpful hint', textAlign: 'center', fontSize: 13, fontColor: tones.paper }),
  { ...pointer, textPadding: 6, lineHeight: 1.3 },
  sized(130, 40),
) {
  override readonly hasThemes = true;

  /** The outline, and the place of the text. */
  protected get shape(): ReturnType<typeof bubbleOutline> {
    // The outline wants a share of the side and not per cent: a `tipPosition` of 50 becomes 0.5.
    return bubbleOutline(this, { side: this.tipDirection, position: this.tipPosition / 100, length: 7, isEven: true });
  }

  override draw() {
    return outline(this, ...this.shape);
  }
}

export class QZ_TooltipSettings extends PropertiesPanel<QZ_Tooltip> {
  override controls() {
    return [
      dropDown('Direction', this.property('tipDirection'), directions, { width: 'wide' }),
      slider('Position', this.property('tipPosition'), percent),
    ];
  }
}

export class QZ_TooltipQuickSettings extends QuickToolbar<QZ_Tooltip> {
  override controls() {
    return [
      choice('Direction', this.property('tipDirection'), directions),
      numberBox('Padding', this.property('textPadding'), { icon: 'box-padding', decimals: 0 }),
      numberBox('Position', this.property('tipPosition'), { icon: 'arrows-horizontal', max: 100, decimals: 0 }),
      numberBox('Line height', this.property('lineHeight'), { icon: 'line-height', step: 0.1 }),
    ];
  }
}
