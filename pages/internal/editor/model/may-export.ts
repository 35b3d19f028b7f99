import { QZ_Permission } from '#common/QZ_Permission.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';

/** Whether the user, or a visitor, may export anything from the project. Tells them when not. */
export function mayExport(project: QZ_Project | null): boolean {
  const isDenied = qz_main.PUBLIC ? !project?.enableExport : QZ_Permission.deny(project, 'canExportData');
  if (isDenied) display_ActionIndicator('Permission denied by project owner: To export');
  return !isDenied;
}
