/*
 * Invites a user to a project as an editor, by email. The notice, the sync message to the
 * dashboard and the log entry follow only when the service has accepted the call, and the last two
 * carry the same `messageStr`.
 */
import { getLogMessage } from '../../../contract/notices/log-messages.ts';
import { QZ_ProjectManager } from './managers.ts';
import { tellProblem } from './problems.ts';
import { QZ_UserSession } from './QZ_UserSession.ts';
import type { QZ_Project } from './records/QZ_Project.ts';
import { notice } from './widgets/notice.ts';
import { askText } from './widgets/questions.ts';

export const mayShare = ({ permissionType }: QZ_Project): boolean => permissionType === 'Owner' || permissionType === 'Admin';

/** Asks for the email of another user, who can then open and edit the project. */
export async function shareProject(project: QZ_Project): Promise<void> {
  const { id, title } = project;
  const email = await askText(`Share “${title}”`, { label: 'Email of who will edit it with you', action: 'Share' });
  // An empty answer ends it before anything is sent.
  if (!email) return;
  // The `catch` stands last, so it also tells of an error thrown in the steps after the call.
  await QZ_ProjectManager.addCollaborator(QZ_UserSession.getUser(), id, email, 'Editor')
    .then(() => {
      notice(`${email} can edit this project now, and finds it on the dashboard.`);
      const logdata = { projectid: id, projectname: title };
      const messageStr = getLogMessage('ADD-MEMBER', logdata);
      qz_main.dashboardRtcController?.projectShareSync('project_share', {
        collaborators: [email],
        messageStr,
        logcmd: 'ADD-MEMBER',
        logdata,
      });
      qz_main.logController?.logNewMember(email, 'ADD-MEMBER', messageStr, id, title);
    })
    .catch(tellProblem);
}
