import type { QZ_Project } from './records/QZ_Project.ts';

/** What a Reviewer may do in a project whose owner restricts reviewers. */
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
    return Boolean(project?.checkPermission) && project?.permissionType === 'Reviewer' && reviewerMay[permission] === false;
  },
};
