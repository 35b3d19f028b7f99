import { boxAround, outerBox, type TurnedBox } from '../../model/box-around.ts';
import { isGroup, isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** The outline around a component or a group, or around several of them. */
export class QZ_Selector {
  constructor(
    readonly items: readonly Owner[],
    private made?: HTMLElement,
  ) {}

  /** Made when it is first asked for: of a large selection, few outlines ever show. */
  get element(): HTMLElement {
    this.made ??= Object.assign(document.createElement('div'), { className: 'qz-selection' });
    return this.made;
  }

  get item(): Owner {
    return this.items[0] as Owner;
  }

  /** Null for the outline of a group or of several items. */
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

  draw(scale: number, { x, y, width, height, angle } = this.box): void {
    const turn = angle ? ` rotate(${angle}deg)` : '';
    const transform = `translate(${x * scale}px, ${y * scale}px)${turn}`;
    Object.assign(this.element.style, { transform, width: `${width * scale}px`, height: `${height * scale}px` });
  }
}

const turnedBox = ({ x, y, width, height, angle }: QZ_Component): TurnedBox => ({ x, y, width, height, angle });
