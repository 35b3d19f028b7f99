/*
 * Answers what a window sends about the team chat: messages, signs of typing, requests for history
 * and invitations. The main path is `textmsg`, which stores a message through `Chats`, relays it,
 * confirms it to its sender and hands it to `Mentions` if Veka is addressed. The author is taken
 * from the caller, whatever name the window gives.
 */
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import {
  type ChatMessage,
  forVeka,
  handoffReport,
  historyRequest,
  missedRequest,
  newChatMessage,
  typingReport,
} from '#contract/rooms/chat.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, command, inProject, type Manager } from '../../base/manager.ts';
import { checkShape } from '../../base/rights.ts';
import { Alerts } from '../../notices/Alerts.ts';
import { Refusal } from '../../Refusal.ts';
import { Chats, chatTables } from './Chats.ts';
import { cleanMessage } from './clean-message.ts';
import { Mentions } from './Mentions.ts';

/** The team chat of a project, in which every member writes. A copy of the project starts without it. */
export default {
  tables: chatTables,
  commands: {
    /** Sent again, a message is kept once. The sender too is told how it was kept. */
    textmsg: command('Reviewer', newChatMessage, (rooms, socket, given) => {
      const { caller, projectId } = socket.data;
      if (rooms.service.projects.isInTrash(caller.project(projectId))) throw new Refusal('This project is in the trash.');
      const chats = rooms.service.use(Chats);
      // The table allows an id once in a project, so a repeat has to be found before anything is
      // inserted.
      const known = chats.find(projectId, given.id);
      if (known && known.creator !== caller.user.username) throw new Refusal('This message belongs to somebody else.');
      const stamp = { ...authorOf(caller), createDate: new Date().toISOString() };
      // A known message is used as it was stored, so a repeat with other words changes nothing. In
      // a new one the stamp is spread last and wins over the author and date that were given.
      const message: ChatMessage = known ?? { ...newChatMessage.parse(given), message: cleanMessage(given.message), ...stamp };
      // Looked at after cleaning: a message of nothing but a script has become empty by now.
      if (!message.message) throw new Refusal('The message is empty.');
      if (!known) rooms.service.gate.keepRoomForText(rooms.service.folder, caller, message.message.length);
      const sent = { ...message, cmd: given.cmd, sessionID: given.sessionID };
      if (!known) {
        chats.add(projectId, message);
        rooms.relay(socket, sent);
      }
      // A repeat is confirmed too, for the sender may have missed the first confirmation.
      rooms.confirm(socket, sent);
      const { veka } = given as { veka?: unknown };
      // Not awaited, so the sender need not wait for the model. A repeat does not ask Veka a
      // second time.
      if (!known && veka) void rooms.service.use(Mentions).answer(socket, message, checkShape(forVeka, veka));
      return undefined;
    }),

    teamchathandoff: command('Reviewer', handoffReport, (rooms, socket, report) => {
      rooms.service.use(Mentions).report(socket, report);
      return undefined;
    }),

    teamchattyping: command('Reviewer', typingReport, (rooms, socket, report) => {
      // The author comes last in the spread and so replaces a name that the report brings along.
      rooms.relay(socket, { ...report, ...authorOf(socket.data.caller) });
      return undefined;
    }),

    teamchatmissed: command('Reviewer', missedRequest, (rooms, socket, { during }) => {
      // Looks through the newest page alone, at most 50 messages. With `during` at 60000, those of
      // the last minute are sent again, oldest first.
      const { messages } = rooms.service.use(Chats).historyFor(socket.data.caller, socket.data.projectId);
      for (const message of messages)
        if (Date.parse(message.createDate) >= Date.now() - during) rooms.answer(socket, { ...message, cmd: 'textmsg' });
      return undefined;
    }),

    teamchathistory: command('Reviewer', historyRequest, (rooms, socket, { cmd, before }) => {
      const { caller, projectId } = socket.data;
      // `before` is the cursor of the page that the window has; without it the newest page comes.
      rooms.answer(socket, { cmd, ...rooms.service.use(Chats).historyFor(caller, projectId, before) });
      return undefined;
    }),
  },
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      sendInvite: inProject('Reviewer', ({ service, user }, { id, title, drawingType }, { userid }) => {
        const member = service.accounts.find(userid);
        // An account is not enough: the project must be found with the rights of the invited
        // member.
        if (!member || !service.projects.find(member, id)) throw new Refusal('Only who has joined the project can be invited to its chat.');
        const message = `Invites you to the team chat of “${title}”`;
        const logdata = { projectid: id, projectname: title, drawingType };
        service.use(Alerts).add(user, [member.username], { logcmd: 'CHAT-INVITE', logdata, message });
        const subject = `${user.firstName} invites you to the team chat of “${title}”`;
        service.mails.send({ to: member.username, subject, text: 'Open the invitation among your notifications in Quazel to join.' }, user);
      }),
    }),
  },
} satisfies Manager;

const authorOf = ({ user }: Caller) => ({ creator: user.username, creatorFirstName: user.firstName });
