import { type Box, getRotatedSize } from '../../../common/utils/geometry.ts';
import { boxAround } from '../../model/box-around.ts';
import { isGroup, isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** A box in page units, turned about its middle by `angle` degrees. */
export type TurnedBox = Readonly<Box> & { readonly angle: number };

/** The frame around a component or a group, or around several of them. */
export class QZ_Selector {
  readonly element = Object.assign(document.createElement('div'), { className: 'qz-selection' });

  constructor(readonly items: readonly Owner[]) {}

  get item(): Owner {
    return this.items[0] as Owner;
  }

  /** Null for the frame of a group or of several items. */
  get component(): QZ_Component | null {
    return this.items.length > 1 || isGroup(this.item) ? null : this.item;
  }

  get GROUPID(): string {
    return this.items.length === 1 ? this.item.GROUPID : '';
  }

  /** Whether nothing in it may be moved or resized. */
  get locked(): boolean {
    return this.items.every(isLocked);
  }

  get box(): TurnedBox {
    if (this.component) return turnedBox(this.component);
    return { ...boxAround(this.items.map(outerBox)), angle: 0 };
  }

  draw(scale: number): void {
    const { x, y, width, height, angle } = this.box;
    const turn = angle ? ` rotate(${angle}deg)` : '';
    const transform = `translate(${x * scale}px, ${y * scale}px)${turn}`;
    Object.assign(this.element.style, { transform, width: `${width * scale}px`, height: `${height * scale}px` });
  }
}

const turnedBox = ({ x, y, width, height, angle }: QZ_Component): TurnedBox => ({ x, y, width, height, angle });

/** The upright box around all that an item shows. */
export const outerBox = (item: Owner): Box => (isGroup(item) ? item.box : uprightBox(item));

export const uprightBox = ({ x, y, width, height, angle }: TurnedBox): Box =>
  angle ? getRotatedSize(x, y, width, height, angle) : { x, y, width, height };
