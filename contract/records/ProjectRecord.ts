import type { Unsaved } from '../rooms/edits.ts';
import type { OpenPageRecord } from './PageRecord.ts';
import type { SharePermRecord } from './SharingRecord.ts';

/** The longest title of a project or workspace, in characters. */
export const longestTitle = 200;
/** Of a comment, or of the notes of a file. */
export const longestWords = 20_000;
/** Of what an item keeps besides: every list has it, also those of whoever it is shared with. */
export const longestOptions = 8000;

/** How many of the projects that were opened last the sidebar lists. */
export const mostRecents = 5;

/** What boards are called that nobody has named yet. */
export const unnamedBoards = ['Board', 'Untitled board'] as const;

/** How long the trash keeps a project or workspace. */
export const trashDays = 30;

/** How many pages one search finds at most. */
export const mostFoundPages = 200;

/** The roles from least to most: each also has the rights of those before it. */
export const roles = ['Reviewer', 'Editor', 'Admin', 'Owner'] as const;
export type Role = (typeof roles)[number];

export interface MemberRecord {
  id: string;
  userid: string;
  name: string;
  type: Role;
  sharePerm?: SharePermRecord | null;
}

/** A project, or another item of a workspace, as the service answers it. */
export interface ProjectRecord {
  id: string;
  title: string;
  projectType: string;
  drawingType: string;
  category: string;
  powerupId: string;
  company: string;
  /** "default" for a project in no workspace. */
  spaceId: string;
  creator: string;
  createDate: Date;
  updateDate: Date;
  collaborators: MemberRecord[];
  /** The asking user's role. */
  permissionType: Role;
  /** What is withheld from the asking user as an Editor, or allowed to them as a Reviewer. */
  sharePerm?: SharePermRecord;
  /** The asking user is a Reviewer, who may only do what is allowed to them. */
  checkPermission?: boolean;
  share: boolean;
  publicURL: string;
  urlview: string;
  /** The picture of the first page that has one, else empty. */
  thumbnailURL: string;
  /** JSON text. */
  options: string;
  sort: number;
  /** Locked: it opens read-only for everyone. */
  readonly: boolean;
  isdeleted: boolean;
  deletedon: Date | null;
}

/** A project with its XML, and the changes that co-editors have made to the list of pages since it was saved. */
export interface OpenProjectRecord extends ProjectRecord {
  data: string;
  /** The order of the palettes that it was made with; what the XML says comes first. */
  packOrder?: string;
  /** Missing where the service does not number edits. */
  unsaved?: Unsaved;
  /** The service cannot draw pages, and takes their pictures from the application. */
  takesPictures?: boolean;
  /** The pages that were saved since their last picture: whoever has changed them may have signed out before the next was taken. */
  outdatedPictures?: string[];
  /** The service takes the texts of pages and revisions as `compressedData` too: long ones would be larger than a request may be. */
  takesCompressed?: boolean;
  /** Opens the applications of the project for this window, for a time. */
  frameKey?: string;
  /** The page that was asked for with the project. */
  page?: OpenPageRecord | null;
}
