import { QZ_ProjectManager } from './managers.ts';
import { tellProblem } from './problems.ts';
import { QZ_UserSession } from './QZ_UserSession.ts';
import type { QZ_Project } from './records/QZ_Project.ts';
import { notice } from './widgets/notice.ts';
import { askText } from './widgets/questions.ts';

export const mayShare = ({ permissionType }: QZ_Project): boolean => permissionType === 'Owner' || permissionType === 'Admin';

/** Asks for the email of another user, who can then open and edit the project. */
export async function shareProject({ id, title }: QZ_Project): Promise<void> {
  const email = await askText(`Share “${title}”`, { label: 'Email of who will edit it with you', action: 'Share' });
  if (!email) return;
  await QZ_ProjectManager.addCollaborator(QZ_UserSession.getUser(), id, email, 'Editor')
    .then(() => notice(`${email} can edit this project now, and finds it on the dashboard.`))
    .catch(tellProblem);
}
