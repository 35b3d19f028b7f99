import type { ComponentList } from './ComponentList.ts';
import type { QZ_CompCategory } from './ComponentListState.ts';
import { catalogue } from './catalogue.ts';

/** The sets of components that the palette can show, and their order in this project. */
export const categoryOperations = {
  get categories(): readonly QZ_CompCategory[] {
    return [{ id: 'featured', name: 'Lattico essentials' }];
  },

  /** Shows a category; one that this window does not have gives way to what comes with the editor. */
  addComponents(category: string): void {
    this.currentCategory = this.categories.some(({ id }) => id === category) ? category : 'featured';
    this.groups = catalogue;
    this.redraw();
  },

  /** Reads the stored order: "bootstrap3--||--1--__--featured--||--2". */
  loadSortPacks(text: string): void {
    this.sortPacks.clear();
    for (const entry of text.split('--__--')) {
      const [id, order] = entry.split('--||--');
      if (id) this.sortPacks.set(id, Number(order) || 0);
    }
  },

  unloadSortPacks(): string {
    return Array.from(this.sortPacks, (entry) => entry.join('--||--')).join('--__--');
  },

  /** The pack from the store that takes the place of a built-in category; without one, the category itself. */
  switch2TradeloftPack(category: string): string {
    return category;
  },
} satisfies ThisType<ComponentList>;
