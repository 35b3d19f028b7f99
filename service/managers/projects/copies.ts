import { randomUUID } from 'node:crypto';
import { cutText } from '#contract/cut-text.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { getLogMessage } from '#contract/notices/log-messages.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { longestTitle, type ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { type Caller, needsExportRight } from '../../base/Caller.ts';
import { answer, inProject, type Manager } from '../../base/manager.ts';
import { Alerts } from '../../notices/Alerts.ts';
import { Refusal } from '../../Refusal.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { projectFolder } from '../../store/Files.ts';
import { reachesRole } from '../../store/members.ts';
import { isConfirmed } from '../sharing/Members.ts';

/** Copies of whole projects, with their pages and files. Whoever makes one owns it, and exports it as they like. */
export default {
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      duplicateSharedProject: inProject('Reviewer', (caller, original) => copy(caller, original, caller.user), needsExportRight),

      duplicate: inProject(
        'Reviewer',
        async (caller, original, { newId }) => {
          const { service, user } = caller;
          const space = service.spaces.find(user, original.spaceId);
          const mayTake = space && !space.isdeleted && reachesRole(space.permissionType, 'Editor');
          return copy(caller, original, user, { id: newId, space: mayTake ? space : undefined });
        },
        needsExportRight,
      ),

      copyProject: inProject('Admin', async (caller, original, { email }) => {
        const { service, user } = caller;
        const receiver = service.accounts.find(email);
        if (!receiver) return 'notexist';
        if (!isConfirmed(receiver))
          throw new Refusal('Nobody has confirmed this address yet. Share the project instead, and hand over the link of the invitation.');
        const project = await copy(caller, original, receiver, { title: original.title });
        const logdata = { spaceid: 'default', projectid: project.id, projectname: project.title, projectType: project.projectType };
        const log = { logcmd: 'PROJECT-COPIED', logdata, message: getLogMessage('PROJECT-COPIED', logdata) };
        service.use(Alerts).add(user, [receiver.username], log);
        const notice = { cmd: 'atelionproject_copy', sessionID: '', sender: user.username, senderName: user.firstName, project, ...log };
        service.notices.tell(receiver.username, () => notice);
        return 'success';
      }),
    }),
  },
} satisfies Manager;

async function copy(
  caller: Caller,
  original: ProjectRecord,
  owner: UserRow,
  { id = randomUUID(), title = `Copy of ${original.title}`, space }: { id?: string; title?: string; space?: AtelionRecord } = {},
): Promise<ProjectRecord> {
  const { service } = caller;
  const { projects, pages, files, database, registry, rooms, gate } = service;
  if (/^design(file|embed)$/.test(original.projectType)) throw new Refusal('Design files and embeds cannot be copied.');
  await rooms.finishWork(original.id);
  // The files are there once for all copies.
  gate.keepRoomForText(service.folder, caller, pages.sizeOf(original));
  database.transaction(() => {
    const opened = projects.open(original);
    const made = projects.create(owner, { ...opened, id, title: cutText(title, longestTitle) }, space);
    projects.setCategory(made, opened.category, opened.packOrder ?? '');
    for (const manager of registry.managers) manager.copyProject?.(service, original, made);
    files.copyFolder(projectFolder(original), projectFolder(made));
  });
  return projects.find(owner, id) as ProjectRecord;
}
