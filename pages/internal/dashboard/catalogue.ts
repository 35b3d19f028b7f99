import type { PageSize } from '../common/files/kinds.ts';

/** What a new wireframe can start from. */
export interface ProjectCategory {
  readonly id: string;
  readonly name: string;
  /** The types under which the catalogue lists it. */
  readonly type: readonly CategoryType[];
  /** The palette that the project opens with. */
  readonly palette: string;
  /** Without one the pages grow with their content. */
  readonly size?: PageSize;
}

export const categoryTypes = { all: 'All', mobile: 'Mobile', desktop: 'Desktop' };
export type CategoryType = keyof typeof categoryTypes;

const palette = 'featured';

export const blank: ProjectCategory = { id: 'featured', name: 'Blank', type: ['mobile', 'desktop'], palette };

/** In the order of the catalogue. */
export const categories: readonly ProjectCategory[] = [
  blank,
  { id: 'phone', name: 'Phone', type: ['mobile'], palette, size: { width: 390, height: 844 } },
  { id: 'tablet', name: 'Tablet', type: ['mobile'], palette, size: { width: 820, height: 1180 } },
  { id: 'website', name: 'Website', type: ['desktop'], palette, size: { width: 1280, height: 800 } },
  { id: 'desktop', name: 'Desktop', type: ['desktop'], palette, size: { width: 1920, height: 1080 } },
  { id: 'presentation', name: 'Presentation', type: ['desktop'], palette, size: { width: 1600, height: 900 } },
];

export function findCategories(type: CategoryType, text: string): readonly ProjectCategory[] {
  const term = text.trim().toLowerCase();
  return categories.filter((category) => (type === 'all' || category.type.includes(type)) && category.name.toLowerCase().includes(term));
}

/** The palettes of a new project in their order, as the project keeps them. */
export const packOrder = ({ palette }: ProjectCategory): string => `${palette}--||--1`;
