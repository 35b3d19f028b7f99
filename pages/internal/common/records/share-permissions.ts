import { record } from './record.ts';

/** The advanced permissions of a project member. */
export class QZ_SharePerm extends record({
  /** Cloning the project. */
  canDuplicateProject: false,
  /** The team chat. */
  canChat: true,
  /** The project's activity log. */
  canViewLog: true,
  canViewMembers: true,
  /** Adding assets to the project. */
  canUploadImage: true,
  /** Deleting the project's assets. */
  canDeleteImage: true,
  canPreviewRevision: true,
  /** Deleting revisions and trashed pages. */
  canDeleteRevision: true,
  /** Renaming, adding and moving pages. */
  canChangeSiteMap: true,
  canExportData: false,
}) {}
