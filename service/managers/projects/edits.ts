import { z } from 'zod';
import { siteMapEdits } from '#contract/records/SharingRecord.ts';
import { openProperties } from '#contract/rooms/acts.ts';
import { documentOf } from '#contract/rooms/document-of.ts';
import { type Edit, type EditFields, editShapes, editSignature } from '#contract/rooms/edits.ts';
import type { MessageReply, RoomMessage } from '#contract/rooms/room.ts';
import { isPointing, isPresenting, isTransientChange } from '#contract/rooms/transient.ts';
import { count, id, longText, text } from '#contract/shapes.ts';
import { command, type Manager, relayed } from '../../base/manager.ts';
import { checkShape } from '../../base/rights.ts';
import { Meetings } from '../../meetings/Meetings.ts';
import { Refusal } from '../../Refusal.ts';
import { checkWriter } from '../../rooms/commands.ts';
import type { RoomSocket, Rooms } from '../../rooms/Rooms.ts';
import { notAsOthers, VoteGuard } from '../votes/VoteGuard.ts';

/** What changes a project gets its number, and is kept until a saved text holds it. */
export default {
  commands: {
    ...Object.fromEntries(Object.entries(editShapes).map(([cmd, shape]) => [cmd, command<object>('Editor', shape, number)])),
    ...Object.fromEntries(
      siteMapEdits.map((cmd) => [cmd, { ...command<object>('Editor', editShapes[cmd], number), needs: 'canChangeSiteMap' as const }]),
    ),
    changesync: command('Reviewer', editShapes.changesync, (rooms, socket, message) => {
      if (isPresenting(message.changeobj.type)) checkPresenter(rooms, socket);
      else if (!isPointing(message.changeobj.type) && !isTakingPart(socket, message))
        socket.data.caller.project(socket.data.projectId, 'Editor');
      if (!isTransientChange(message.changeobj.type)) return number(rooms, socket, message);
      rooms.relay(socket, Object.assign(message, { seq: undefined }));
      return undefined;
    }),
    lockEditing: relayed('Editor', z.object({ pageid: text })),
    unlockEditing: relayed('Editor', z.object({ pageid: text })),
    savePage: relayed('Editor', z.object({ eid: id, seq: count.optional(), dueSymbols: longText.optional() })),
  },

  copyProject: ({ edits }, from, to) => edits.copy(from.id, to.id),
} satisfies Manager;

/** Every member may vote and propose, each in their own name, unless the project is locked or in the trash. */
function isTakingPart({ data: { caller, projectId } }: RoomSocket, message: EditFields['changesync']): boolean {
  const { changeobj: change, pageid } = message;
  if (change.type !== 'propSingle' || (change.act?.type !== 'vote' && change.act?.type !== 'propose')) return false;
  if (change.act.by !== caller.user.username) throw new Refusal(notAsOthers);
  const project = caller.project(projectId);
  const isOpen = !project.readonly && !caller.service.projects.isInTrash(project);
  const isOnItsPage = pageid !== '' && (!('document' in message) || message.document === pageid);
  return isOpen && isOnItsPage && openProperties.includes(change.propName);
}

function checkPresenter({ service }: Rooms, { data }: RoomSocket): void {
  const presenter = service.use(Meetings).find(data.projectId)?.presenter;
  if (presenter?.peer.userid !== data.caller.user.username) throw new Refusal('Only the presenter moves the views of the others.');
}

/** A window that does not sign its edits sends each once: the service signs for it. */
function number(rooms: Rooms, socket: RoomSocket, message: RoomMessage): MessageReply {
  const { caller, projectId } = socket.data;
  const sign = () => ({
    document: documentOf(message),
    writer: `${caller.user.username}/${socket.id}`,
    number: caller.service.edits.last(projectId) + 1,
  });
  const edit = 'writer' in message ? message : { ...message, ...sign() };
  checkWriter(caller, checkShape(editSignature, edit).writer);
  const signed = edit as Edit & RoomMessage;
  if (signed.cmd === 'changesync') {
    const place = { project: caller.project(projectId), pageid: signed.document, username: caller.user.username };
    caller.service.use(VoteGuard).check(place, signed.changeobj);
  }
  return rooms.edit(socket, signed);
}
