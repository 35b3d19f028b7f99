import type { IconName } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { capitalizeWords } from '#common/utils/text.ts';
import type { AIStart } from '#contract/ai/start.ts';
import type { PowerupRecord } from '#contract/records/PowerupRecord.ts';
import { unnamedBoards } from '#contract/records/ProjectRecord.ts';
import type { SiteMapTemplateRecord, StoreItemRecord } from '#contract/records/SavedComponentRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import { boardCategories, boardMode, storeCategories } from '#contract/store.ts';
import type { PageSize, ProjectFileKind } from '../../files/kinds.ts';
import type { StartWish } from './ai/keep-start.ts';

/** The start of a new project: nothing but its kind and size, a UI kit, or a template. */
export interface Start {
  readonly id: string;
  readonly name: string;
  readonly kind: ProjectFileKind;
  /** The categories under which it is listed. */
  readonly type: readonly string[];
  /** A quieter line under its name. */
  readonly detail: string;
  readonly description?: string;
  /** The size of the pages; without one they grow with their content. */
  readonly size?: PageSize;
  readonly icon?: IconName;
  readonly thumbnailURL?: string;
  readonly imageURL?: string;
  /** The id is that of a pack of the store. */
  readonly tradeloft?: boolean;
  /** The id is that of a template of the store. */
  readonly isTemplate?: boolean;
  /** The view of the editor that the project opens on. */
  readonly opensOn?: 'sitemap' | 'styleguide';
  /** The project's pages, as a site map of the store has them. */
  readonly outline?: string;
  /** What lies on its first page, as that stores it. */
  readonly components?: string;
  /** The project is nothing but this power-up. */
  readonly powerupId?: string;
  /** What Veka is asked as soon as it is open. */
  readonly wish?: StartWish;
  /** What its window opens with, where Veka is asked nothing. */
  readonly opening?: AIStart;
}

export const blankTypes = { all: 'All', mobile: 'Mobile', desktop: 'Desktop' };

export const blankWireframe: Start = {
  id: 'featured',
  name: 'Wireframe',
  kind: 'wire',
  type: ['mobile', 'desktop'],
  detail: 'Grows as you draw',
};
export const blankBoard: Start = {
  id: 'mindcove',
  name: unnamedBoards[0],
  kind: 'board',
  type: [],
  detail: 'Ideas and workshops',
  icon: 'sticker-2',
};
export const blankSitemap: Start = {
  id: 'sitemap',
  name: 'Sitemap',
  kind: 'wire',
  type: ['desktop'],
  detail: 'Pages as a tree',
  icon: 'hierarchy',
  opensOn: 'sitemap',
};

const sized = (name: string, type: string, width: number, height: number): Start => {
  return { id: name.toLowerCase(), name, kind: 'wire', type: [type], detail: `${width} × ${height}`, size: { width, height } };
};

export const blankStarts: readonly Start[] = [
  blankWireframe,
  blankBoard,
  { id: 'flow', name: 'Flowchart', kind: 'flow', type: [], detail: 'Shapes that connect', icon: 'sitemap' },
  { id: 'designer', name: 'Design', kind: 'dsgn', type: [], detail: 'Graphics and banners', icon: 'palette' },
  { id: 'docs', name: 'Document', kind: 'ddoc', type: [], detail: 'Text beside pages', icon: 'file-text' },
  sized('Phone', 'mobile', 390, 844),
  sized('Tablet', 'mobile', 834, 1112),
  sized('Website', 'desktop', 1280, 800),
  sized('Full HD', 'desktop', 1920, 1080),
  sized('Presentation', 'desktop', 1600, 900),
  blankSitemap,
  {
    id: 'styleguide',
    name: 'Style guide',
    kind: 'wire',
    type: ['desktop'],
    detail: 'Colours, fonts, pictures',
    icon: 'color-swatch',
    opensOn: 'styleguide',
  },
];

/** Those of a type that have the text. */
export function findStarts(starts: readonly Start[], type: string, text: string): Start[] {
  const found = (start: Start) => text.trim() === '' || matchesSearch(`${start.name} ${start.description ?? ''}`, text);
  return starts.filter((start) => (type === 'all' || start.type.includes(type)) && found(start));
}

type Stored = Pick<StoreItemRecord, 'id' | 'name' | 'description' | 'type' | 'modeType' | 'thumbnailURL' | 'imageURL'>;

export function templateStart({ id, name, description, type, modeType, thumbnailURL, imageURL }: Stored): Start {
  const types = type.split(',').flatMap((each) => each.trim() || []);
  const [kind, detail] = [modeType === boardMode ? 'board' : 'wire', categoryName(types[0] ?? '')] as const;
  return { id, name, description, kind, type: types, detail, thumbnailURL, imageURL, isTemplate: true };
}

export const siteMapStart = ({ id, name, description, outline }: SiteMapTemplateRecord): Start => {
  const detail = counted(outline.split('\n').length, 'page');
  return { ...blankSitemap, id, name, description, detail, type: [], outline };
};

export const powerupStart = ({ id, name, description, category, thumbnailURL }: PowerupRecord): Start => {
  const pictures = { icon: 'plug', thumbnailURL, imageURL: thumbnailURL } as const;
  return { id, name, description, kind: 'wire', type: [category], detail: category, ...pictures, powerupId: id };
};

export const kitStart = (item: StoreItemRecord): Start => ({ ...templateStart(item), id: item.packId, isTemplate: false, tradeloft: true });

const categoryNames = new Map(Object.entries({ ...storeCategories, ...boardCategories }));

export const categoryName = (id: string): string => categoryNames.get(id) ?? capitalizeWords(id);

/** "All", and the categories that these are listed under. */
export const categoriesOf = (starts: readonly Start[]): Record<string, string> => ({
  all: 'All categories',
  ...Object.fromEntries(starts.flatMap(({ type }) => type.map((id) => [id, categoryName(id)]))),
});
