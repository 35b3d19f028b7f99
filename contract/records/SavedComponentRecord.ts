import type { ImageRecord } from './ImageRecord.ts';

/** An item of a pack, or a symbol of a project. */
export interface SavedComponentRecord {
  /** The id; `l` is the name. */
  n: string;
  l: string;
  pack: true;
  packid: string;
  clientid: string;
  masterClientid: string;
  /** The id of one of its pack's filters, or empty. */
  filter: string;
  /** The higher comes first. */
  sort: number;
  /** A picture that was chosen for it; without one it is drawn. */
  thumbnail: string;
  /** The component as a library document, to draw it: the pictures in it are those of its pack. */
  data: string;
}

export interface PackFilter {
  id: string;
  name: string;
  sort: number;
}

/** A set of saved components: a team's own, one from the store, several merged, or a project's symbols. */
export interface PackRecord {
  id: string;
  name: string;
  clientid: string;
  masterClientid: string;
  builtin: boolean;
  /** Whether the asking user may change it. */
  modify: boolean;
  custompack: boolean;
  importcategory: string;
  isMaster: boolean;
  /** The store offers the pack. */
  isShared: boolean;
  /** The `modeType` of the entry in the store. */
  modeType?: string;
  /** The pack was added from the store, where it is `packId`. */
  tradeloft: boolean;
  packId: string;
  /** The list of the pack also has what comes with the editor. */
  includeCommon: boolean;
  linkedSkillId: string;
  filterList: PackFilter[];
  isMergeablePack: boolean;
  mergeablePackData: { id: string; qzClientId: string; customPack: boolean }[];
  /** An address, or empty. */
  icon: string;
}

export interface SiteMapTemplateRecord {
  id: string;
  name: string;
  description: string;
  /** A line for each page, with a blank for each level that it lies under others. */
  outline: string;
}

/** A link of its components names another one by `screenId`, in the place of the page that it becomes. */
export interface ScreenRecord {
  name: string;
  width: number;
  height: number;
  data: string;
}

export const screenId = (index: number): string => `screen--${index}`;

/** The components of a screen, whose links lead to these pages. */
export const withPages = (data: string, eids: readonly string[]): string =>
  data.replaceAll(/screen--(\d+)/g, (id, index) => eids[Number(index)] ?? id);

/** Components on their way into a project, which has got their pictures and fonts. A project in a file fetches those from `url`. */
export interface DBComponentRecord {
  id: string;
  name: string;
  data: string;
  /** The screens of a template that has several: each is a page of its own. */
  screens?: readonly ScreenRecord[];
  theme?: boolean;
  /** The asking user may add no pictures to the project: it has got only those that it had. */
  lacksPictures?: boolean;
  images?: (ImageRecord & { url: string })[];
  customFonts?: { id: string; filename: string; projectid: string; clientid: string; url: string }[];
  /** The files of recorded comments, by their names in a project file, for which they are. */
  recordings?: { id: string; url: string }[];
}

/** A template or a UI pack of the store. */
export interface StoreItemRecord {
  id: string;
  name: string;
  description: string;
  /** The categories with commas between them, the main one first. */
  type: string;
  itemType: 'template' | 'uipack';
  /** "ideamode" for a board's template; for a pack the modes that offer it, with commas between them. */
  modeType: string;
  approved: boolean;
  featured: boolean;
  packId: string;
  /** The name of its maker. */
  author: string;
  /** The asking user may take it out of the store. */
  isOwn: boolean;
  createDate: Date;
  downloads: number;
  /** Empty where it has no such picture. */
  thumbnailURL: string;
  imageURL: string;
  featuredURL: string;
}
