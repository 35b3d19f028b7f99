/*
 * Draws lines with heads and offers the controls for them. Both `draw` methods hand a pen and a
 * head for each end to the inherited `straight`: the plain arrow has its head at the end point,
 * the two-way one asks its direction at either end. The panel and the toolbar edit the same pen
 * properties within the same bounds.
 */
import type { HeadName } from '../base/heads.ts';
import { colorBox, colorButton, dropDown, numberBox, PropertiesPanel, QuickToolbar, shadow, withProperties } from '../base/kind.ts';
import { Line, straighteningButtons } from './line.ts';

export const arrowPen = () => ({ arrowColor: '#333333', arrowWidth: 2 });

export abstract class Arrow extends withProperties(Line, shadow(), arrowPen()) {
  protected readonly head: HeadName = 'triangle';

  override draw() {
    return this.straight({ color: this.arrowColor, width: this.arrowWidth }, 'noArrow', this.head);
  }
}

export const directions = { both: 'Heads at both ends', left: 'Head at the start', right: 'Head at the end', none: 'No heads' };

/** An arrow with a choice of the ends that have a head. */
export abstract class TwoWayArrow extends withProperties(Arrow, { arrowDirection: 'right' as keyof typeof directions }) {
  override draw() {
    // With 'left' only the start matches and with 'both' the two ends do; 'none' matches neither,
    // so both get 'noArrow'.
    const headAt = (end: string) => (this.arrowDirection === 'both' || this.arrowDirection === end ? this.head : 'noArrow');
    return this.straight({ color: this.arrowColor, width: this.arrowWidth }, headAt('left'), headAt('right'));
  }
}

export class ArrowSettings extends PropertiesPanel<TwoWayArrow> {
  override controls(): unknown[] {
    // The choice of heads is offered only where the arrow has `arrowDirection`.
    return [
      colorBox('Arrow colour', this.property('arrowColor')),
      numberBox('Arrow width', this.property('arrowWidth'), thickness),
      this.has('arrowDirection') && dropDown('Heads', this.property('arrowDirection'), directions, { width: 'wide' }),
    ];
  }
}

export class ArrowQuickSettings extends QuickToolbar<Arrow> {
  override controls() {
    return [
      colorButton('Arrow colour', this.property('arrowColor')),
      numberBox('Arrow width', this.property('arrowWidth'), thickness),
      ...straighteningButtons(this),
    ];
  }
}

/**
 * This may stand below the classes that use it, because `controls` reads it when called and not
 * while the module loads.
 */
export const thickness = { icon: 'line', unit: 'px', max: 100 } as const;
