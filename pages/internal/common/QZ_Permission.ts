import type { QZ_Project } from './records/QZ_Project.ts';

/** What a Reviewer may do anyway, and what only where the owner has allowed it. */
const reviewerMay = {
  canChat: true,
  canDuplicateProject: true,
  canManageRevisions: true,
  canViewLog: false,
  canViewMembers: false,
  canUploadImage: false,
  canDeleteImage: false,
  canUploadFont: false,
  canPreviewRevision: false,
  canDeleteRevision: false,
  canChangeSiteMap: false,
  canExportData: false,
};

export const QZ_Permission = {
  /** Whether the signed-in user may not do this in the project; the caller then says so and stops. */
  deny(
    project: (Pick<QZ_Project, 'checkPermission' | 'permissionType'> & Partial<Pick<QZ_Project, 'sharePerm'>>) | null,
    permission: keyof typeof reviewerMay,
  ): boolean {
    if (qz_main.PUBLIC) return true;
    if (project?.permissionType === 'Editor') return Reflect.get(project.sharePerm ?? {}, permission) === false;
    if (!project?.checkPermission || project.permissionType !== 'Reviewer' || reviewerMay[permission]) return false;
    return Reflect.get(project.sharePerm ?? {}, permission) !== true;
  },
};
