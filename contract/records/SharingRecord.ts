import type { MemberRecord, ProjectRecord, Role } from './ProjectRecord.ts';

/** What can be withheld from an Editor, each with the words that name it. */
export const editorPermissions = {
  canChangeSiteMap: 'Change the site map',
  canUploadImage: 'Upload images',
  canDeleteImage: 'Delete images',
  canPreviewRevision: 'Preview revisions',
  canDeleteRevision: 'Delete revisions',
};
export type EditorPermission = keyof typeof editorPermissions;
/** What a Reviewer may do only where an administrator has allowed it, each with the words that name it. */
export const reviewerPermissions = {
  canExportData: 'Copy or export anything',
  canPreviewRevision: 'Preview revisions',
  canViewLog: 'See the activity',
  canViewMembers: 'See the members',
};
export type Permission = EditorPermission | keyof typeof reviewerPermissions;
/** What an Editor without `canChangeSiteMap` may not send to a room. */
export const siteMapEdits = ['addPage', 'delPage', 'renamePage', 'updatePageParent'] as const;

/** The permissions of a share. A missing one is granted to an Editor, and not to a Reviewer. */
export type SharePermRecord = Partial<Record<Permission, boolean>>;

/** The people who share a workspace or a project. Its administrators also learn who was invited and has no account yet. */
export interface MembersRecord {
  collaborators: MemberRecord[];
  invited?: MemberRecord[];
}

export interface TeamMemberRecord {
  id: string;
  userid: string;
  name: string;
  type: string;
  license: string;
}

/** A workspace or project of the user that others have too. */
export interface SharedWorkRecord {
  kind: 'space' | 'project';
  title: string;
  /** How many they are. */
  others: number;
  /** Who owns it once the account is deleted; null for what is erased with that. */
  heir: { username: string; name: string } | null;
}

/** What the link of an invitation says of it. */
export interface InvitationRecord {
  /** The invited address. */
  userid: string;
  hasAccount: boolean;
  role: Role;
  kind: 'board' | 'space';
  id: string;
  title: string;
  /** The name of the user who invites; empty when that account is gone. */
  sender: string;
  /** Whoever joins belongs to the team. */
  hasSeat: boolean;
}

/** How the subjects of the mails with such a link end. */
export const invitationSubject = 'with you';

/** What the visitors of a public link may do. */
export interface LinkPermissions {
  /** Whether there is a link now. */
  share: boolean;
  enableExport: boolean;
  enableComments: boolean;
  enableDocs: boolean;
  enablePublicEncrypt: boolean;
  /** Empty for all but the project's administrators. */
  publicLinkKey: string;
}

/** What a link shows besides the drawing, as far as its permissions let it. */
export interface LinkContents {
  comments: number;
  hasDocument: boolean;
  /** The links of what was pinned from the project. They lead by way of its own, and end with that. */
  pins: Pick<ProjectRecord, 'id' | 'publicURL'>[];
}

/** What the service writes into the page of a public project, as the JSON of the element "public-view". */
export interface PublicView extends Pick<ProjectRecord, 'id' | 'company' | 'urlview'> {
  isEmbedded: boolean;
}

/** What the service writes into the page of a public workspace. */
export interface PublicSpace {
  title: string;
  boards: Pick<ProjectRecord, 'id' | 'title' | 'projectType' | 'drawingType' | 'category' | 'publicURL' | 'powerupId'>[];
}

export type SlugFault = 'characters' | 'short' | 'long';

/** The one rule for the last part of a public address. */
export function slugFault(slug: string): SlugFault | undefined {
  if (/[^\w-]/.test(slug)) return 'characters';
  if (slug.length < 5) return 'short';
  return slug.length > 200 ? 'long' : undefined;
}
