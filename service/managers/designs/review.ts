/*
 * Checks who may write, answer, change, move or delete a comment, then hands the change to
 * `Markers`. `writable` gives the markers out only while the project is outside the trash. Calls
 * that touch an existing message find it through its marker in the project and pass it to
 * `checkAuthor`, so a refusal throws before anything is changed.
 */
import { QZ_DesignFileManager } from '#contract/managers/QZ_DesignFileManager.ts';
import type { MessageRecord } from '#contract/records/DesignFileRecord.ts';
import type { ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { reachesRole } from '../../store/members.ts';
import { DesignFiles } from './DesignFiles.ts';
import { Markers } from './Markers.ts';

/** Every member comments, reviewers too. */
export const reviewCalls = answer(QZ_DesignFileManager, {
  saveComments: inProject('Reviewer', (caller, project, { marker, message }) => {
    // The result is dropped; the call stands first so that a throw here leaves no comment behind.
    caller.service.use(DesignFiles).version(project, marker.designfileversionid);
    writable(caller, project).add(project, caller.user, marker, message);
  }),
  saveReplyComments: inProject('Reviewer', (caller, project, { marker, message }) => {
    const markers = writable(caller, project);
    markers.reply(markers.get(project, marker.id).id, caller.user, message);
  }),
  updateComment: inProject('Reviewer', (caller, project, { marker, message }) => {
    const markers = writable(caller, project);
    // No role is passed, so not even an Admin rewrites the words of somebody else.
    checkAuthor(
      caller,
      project,
      markers.get(project, marker.id).messages.find(({ id }) => id === message.id),
    );
    markers.rewrite(message);
  }),
  updateCommentMarker: inProject('Reviewer', (caller, project, { marker }) => {
    const markers = writable(caller, project);
    // The first message stands for the whole marker: its author may move it, and so may an Editor.
    // A marker without messages gives undefined here and is refused.
    checkAuthor(caller, project, markers.get(project, marker.id).messages[0], 'Editor');
    markers.move(marker.id, marker.marker);
  }),
  deleteComments: inProject('Reviewer', (caller, project, { marker, message }) => {
    const markers = writable(caller, project);
    const found = markers.get(project, marker.id).messages.find(({ id }) => id === message.id);
    markers.deleteMessage(project, checkAuthor(caller, project, found, 'Admin'));
  }),
});

/** The message, when it is the caller's own or the caller has the role `orRole`. */
export function checkAuthor({ user }: Caller, project: ProjectRecord, message: MessageRecord | undefined, orRole?: Role): MessageRecord {
  if (!message) throw new Refusal('This comment is gone.');
  const isOwn = message.creator.toLowerCase() === user.username.toLowerCase();
  // Without `orRole` the bracket is false whatever the caller's role, which leaves only the
  // author.
  if (!isOwn && !(orRole && reachesRole(project.permissionType, orRole))) throw new Refusal('This comment belongs to somebody else.');
  return message;
}

function writable({ service }: Caller, project: ProjectRecord): Markers {
  if (service.projects.isInTrash(project)) throw new Refusal('This project is in the trash.');
  return service.use(Markers);
}
