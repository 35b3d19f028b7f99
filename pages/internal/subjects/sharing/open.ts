import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { holdKeysFor } from '#common/utils/keys.ts';
import type { Privacy } from './Privacy.ts';

/** The target of sharing: a workspace, or one project. */
export type ShareTarget =
  { space: QZ_Atelion; project?: undefined; privacy?: undefined } | { project: QZ_Project; space?: undefined; privacy?: Privacy };

export const mayShare = ({ permissionType }: QZ_Project | QZ_Atelion): boolean => permissionType === 'Owner' || permissionType === 'Admin';

/** Whether the project is the user's own. One of their company may be a colleague's: those whom a team's provider signs in are all of one. */
export const isOwnProject = ({ company, permissionType }: QZ_Project): boolean =>
  company === QZ_UserSession.getUser().company && (permissionType || 'Owner') === 'Owner';

/** Opens the dialog that shares something. Those whose addresses are given are invited at once. */
export async function openSharing(target: ShareTarget, emails = ''): Promise<void> {
  const { QZ_SharingController } = await holdKeysFor(import('./QZ_SharingController.ts'));
  qz_main.sharingController ??= new QZ_SharingController();
  await qz_main.sharingController.open(target, emails);
}
