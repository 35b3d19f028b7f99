import type { AlertRecord } from './LogRecord.ts';
import type { MemberRecord, ProjectRecord, Role } from './ProjectRecord.ts';
import type { SharePermRecord } from './SharingRecord.ts';

/** A workspace as the service answers it. */
export interface AtelionRecord {
  /** "default" stands for the projects in no workspace, "trash" for what was deleted. */
  id: string;
  title: string;
  icon: boolean;
  coverArt: string;
  creator: string;
  clientid: string;
  createDate: Date;
  updateDate: Date;
  share: boolean;
  publicURL: string;
  urlslug: string;
  permissionType: Role;
  /** What a Reviewer was allowed. */
  sharePerm?: SharePermRecord;
  membersCount: number;
  projectsCount: number;
  /** The deleted workspaces, counted on "trash". */
  spaceDeletedCount: number;
  builtIn: boolean;
  /** The workspace holds the boards that the user shares with nobody. */
  privateSpace: boolean;
  isdeleted: boolean;
  deletedon: Date | null;
  /** The place in the asking user's list. */
  sort: number;
  sections: string;
}

export interface OpenAtelionRecord extends AtelionRecord {
  projects: ProjectRecord[];
  collaborators: (MemberRecord & { spaceid: string })[];
}

/** What the dashboard shows when it opens. */
export interface DashboardListing {
  showDefault: boolean;
  sitemapCount: number;
  wireframeCount: number;
  mindcoveCount: number;
  totalProjectCount: number;
  spaces: AtelionRecord[];
  recentProjects: ProjectRecord[];
  /** The newest first. */
  logshared: AlertRecord[];
}
