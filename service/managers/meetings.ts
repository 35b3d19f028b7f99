import { z } from 'zod';
import { flag } from '#contract/shapes.ts';
import { command, type Manager } from '../base/manager.ts';
import { Meetings, meetingTables } from '../meetings/Meetings.ts';

const report = z.object({ presentmode: flag.optional() });

/** What a project's room says about meetings. The members of one are known from the meeting's own sockets. */
export default {
  tables: meetingTables,

  commands: {
    startmeeting: command('Reviewer', report, ({ service }, { data }, { presentmode }) => {
      service.use(Meetings).open(data.projectId, data.caller.user, presentmode);
      return undefined;
    }),

    ismeetingexist: command('Reviewer', report, ({ service }, socket) => void service.use(Meetings).tellState(socket)),

    livemeetings: command('Reviewer', report, (rooms, socket) => {
      rooms.answer(socket, { cmd: 'livemeetings', meetings: rooms.service.use(Meetings).elsewhere(socket) });
      return undefined;
    }),

    /** The starter may give up before the window has come in. */
    leavemeeting: command('Reviewer', report, ({ service }, { data }) => {
      const meeting = service.use(Meetings).find(data.projectId);
      if (meeting?.participants.size === 0 && meeting.starter?.username === data.caller.user.username) meeting.end();
      return undefined;
    }),
  },
} satisfies Manager;
