import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { carriedWith } from '../../model/riding.ts';
import type { EditManager } from './EditManager.ts';

/** Changes the stacking order. The selected components keep their order among themselves. */
export const stackingOperations = {
  sendFront(): void {
    let place = this.page?.childComponents.size() ?? 0;
    this.restack(this.restacked.toReversed(), () => --place);
  },

  sendBack(): void {
    let place = 0;
    this.restack(this.restacked, () => place++);
  },

  sendForward(): void {
    this.restack(this.restacked.toReversed(), (place) => place + 1);
  },

  sendBackward(): void {
    this.restack(this.restacked, (place) => place - 1);
  },

  /** What lies on something stays above it. */
  get restacked(): QZ_Component[] {
    return this.page ? carriedWith(this.page, this.selected) : [];
  },

  /** Gives each component the place that `next` makes of its own. None takes the place of another one of them. */
  restack(components: readonly QZ_Component[], next: (place: number) => number): void {
    const { page } = this;
    if (!page) return;
    const { childComponents } = page;
    const chosen = new Set(components);
    const move = (component: QZ_Component) => {
      const place = next(childComponents.getItemIndex(component));
      const other = childComponents.getItemAt(place);
      if (other && !chosen.has(other)) page.place(component, place);
    };
    QZ_ChangeManager.edit(components, move, { reselect: true });
  },
} satisfies ThisType<EditManager>;
