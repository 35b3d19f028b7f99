import { expect, test } from 'vitest';
import { QZ_Permission } from './QZ_Permission.ts';

const restricted = { checkPermission: true };

test.each([
  { project: { ...restricted, permissionType: 'Reviewer' }, permission: 'canUploadImage', denied: true },
  { project: { ...restricted, permissionType: 'Reviewer' }, permission: 'canManageRevisions', denied: false },
  {
    project: { ...restricted, permissionType: 'Reviewer', sharePerm: { canExportData: true } },
    permission: 'canExportData',
    denied: false,
  },
  { project: { ...restricted, permissionType: 'Admin' }, permission: 'canUploadImage', denied: false },
  { project: { ...restricted, permissionType: '' }, permission: 'canUploadImage', denied: false },
  { project: { checkPermission: false, permissionType: 'Reviewer' }, permission: 'canUploadImage', denied: false },
  { project: null, permission: 'canUploadImage', denied: false },
  { project: null, permission: 'canChat', isPublic: true, denied: true },
] as const)('$permission in $project', ({ project, permission, denied, ...view }) => {
  globalThis.qz_main = { PUBLIC: 'isPublic' in view };
  expect(QZ_Permission.deny(project, permission)).toBe(denied);
});
