/** The views in which an installed power-up is offered: all, only while editing, or only outside the editor. */
export type PowerupMode = 'all' | 'editor' | 'review';

/** A power-up of the store: a small application that others wrote. */
export interface PowerupRecord {
  id: string;
  name: string;
  /** "url" for a page that runs in a frame, the only kind there is. */
  source: string;
  /** The folder of its page in the service's `powerups/`. */
  slug: string;
  description: string;
  detailsMarkdown: string;
  /** The categories, as the store names them. */
  category: string;
  mode: PowerupMode;
  /** Visitors of a public link may see its data. */
  isPublic: boolean;
  /** The address of the icon; empty for none, as is that of the thumbnail. */
  iconURL: string;
  thumbnailURL: string;
}

/** A power-up that is installed in a project. */
export interface InstalledPowerupRecord extends PowerupRecord {
  installationid: string;
  /** The position in the project's list, from 1. */
  sortorder: number;
  /** The address of the page, under a host that no other installation has. */
  pageURL: string;
}

export interface PowerupScreenshotRecord {
  id: string;
  powerupid: string;
  mediatype: 'image' | 'video';
  filetype: string;
  sortorder: number;
  creator: string;
}

export const powerupCategories = [
  'Analytics & Reporting',
  'Collaboration',
  'Content',
  'Design',
  'Development',
  'Planning',
  'Productivity',
] as const;
