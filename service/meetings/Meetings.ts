import { meetingTag, meetingTitle } from '#contract/notices/push.ts';
import type { LiveMeeting, MeetingState } from '#contract/rooms/meetings.ts';
import { Happenings } from '../automations/Happenings.ts';
import { Chats } from '../managers/chat/Chats.ts';
import { chatMessageText } from '../managers/chat/Mentions.ts';
import { Pushes } from '../managers/push/Pushes.ts';
import type { RoomSocket } from '../rooms/Rooms.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { type Tables, userColumn } from '../store/Database.ts';
import { Meeting } from './Meeting.ts';

export const meetingTables: Tables = {
  meetingStarters: `CREATE TABLE meetingStarters (
    projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
    username ${userColumn}
  ) WITHOUT ROWID;`,
};

/** The running meetings, and what the rooms hear of them. */
export class Meetings {
  private readonly byProject = new Map<string, Meeting>();

  constructor(private readonly service: Service) {}

  find(projectId: string): Meeting | undefined {
    return this.byProject.get(projectId);
  }

  /** The meeting of the project, which starts if there is none. */
  open(projectId: string, starter: UserRow, presentmode = false): Meeting {
    const running = this.find(projectId);
    if (running) return running;
    const { database } = this.service;
    database.run('INSERT OR REPLACE INTO meetingStarters (projectid, username) VALUES (?, ?)', projectId, starter.username);
    const meeting = this.begin(projectId, starter, presentmode);
    this.announce(meeting, true);
    this.push(meeting, starter);
    return meeting;
  }

  /** The meeting for a window that was in it before an outage. It still belongs to whoever started it, and nobody is called again. */
  resume(projectId: string): Meeting {
    const running = this.find(projectId);
    if (running) return running;
    const { database, accounts } = this.service;
    const row = database.get<{ username: string }>('SELECT username FROM meetingStarters WHERE projectid = ?', projectId);
    const meeting = this.begin(projectId, row && accounts.find(row.username));
    // Once the window is in it, so that its user's other windows do not call.
    queueMicrotask(() => this.announce(meeting, true));
    return meeting;
  }

  tellState(socket: RoomSocket): void {
    const { projectId, caller } = socket.data;
    const meeting = this.find(projectId);
    const state: MeetingState = meeting
      ? {
          isMeetingExist: true,
          meetingId: meeting.id,
          presentmode: meeting.presentmode,
          startuser: nameOf(meeting.starter),
          startuseremail: meeting.starter?.username,
          currentUserJoined: hasJoined(meeting, caller.user),
          meetingMembers: meeting.members,
          membercount: meeting.members.length,
        }
      : { isMeetingExist: false, currentUserJoined: false, meetingMembers: [], membercount: 0 };
    this.service.rooms.answer(socket, { cmd: 'ismeetingexist', ...state });
  }

  /** The meetings on the other boards that the window's user may open. */
  elsewhere({ data }: RoomSocket): LiveMeeting[] {
    const others = [...this.byProject.values()].filter(({ projectId }) => projectId !== data.projectId);
    return others.flatMap((meeting) => this.describe(meeting, data.caller.user) ?? []);
  }

  close(): void {
    const meetings = [...this.byProject.values()];
    this.byProject.clear();
    for (const meeting of meetings) meeting.end();
  }

  private begin(projectId: string, starter: UserRow | undefined, presentmode = false): Meeting {
    const meeting = new Meeting(projectId, starter, presentmode, () => this.announce(meeting));
    this.byProject.set(projectId, meeting);
    return meeting;
  }

  private announce(meeting: Meeting, isNew = false): void {
    if (meeting.isOver && this.byProject.delete(meeting.projectId) && meeting.guests.size > 0) this.noteEnd(meeting);
    for (const socket of this.service.rooms.joined) {
      const isHere = socket.data.projectId === meeting.projectId;
      const live = !isHere && this.describe(meeting, socket.data.caller.user);
      if (isHere) this.tellState(socket);
      else if (live && (isNew || live.state !== 'started')) this.service.rooms.answer(socket, { cmd: 'livemeeting', ...live });
    }
  }

  private describe(meeting: Meeting, user: UserRow): LiveMeeting | undefined {
    const project = this.service.projects.find(user, meeting.projectId);
    if (!project) return undefined;
    const joined = hasJoined(meeting, user);
    return {
      meetingId: meeting.id,
      state: meeting.isOver || joined ? 'ended' : 'started',
      joined,
      startuser: nameOf(meeting.starter),
      presentmode: meeting.presentmode,
      projectid: project.id,
      title: project.title,
      stamp: project.drawingType === 'mindcove' ? 'mindcove' : '',
    };
  }

  /** Tells the automations that wait for the end of a meeting, with what was written meanwhile. */
  private noteEnd({ projectId, guests, start }: Meeting): void {
    const minutes = Math.max(1, Math.round((Date.now() - start) / 60_000));
    const { messages } = this.service.use(Chats).historyForAll(projectId);
    const written = messages.filter(({ createDate }) => Date.parse(createDate) >= start);
    const chat = written.map(({ creatorFirstName, message }) => `${creatorFirstName}: ${chatMessageText(message)}`).join('\n');
    const words = `A meeting of ${[...guests].join(', ')} has ended after ${minutes} min.${chat && `\nThey wrote:\n${chat}`}`;
    this.service.use(Happenings).note('meeting', projectId, words);
  }

  private push({ projectId, presentmode }: Meeting, starter: UserRow): void {
    const data = {
      type: 'meeting-start',
      projectid: projectId,
      tag: meetingTag(projectId),
      boardAlerts: true,
      title: meetingTitle(nameOf(starter), presentmode),
      body: this.service.projects.find(starter, projectId)?.title,
      path: `dashboard.html?${new URLSearchParams({ projectid: projectId, joinmeeting: '1' })}`,
    };
    void this.service.use(Pushes).sendToMembers(projectId, starter, data);
  }
}

const nameOf = (user: UserRow | undefined) => (user ? `${user.firstName} ${user.lastName}`.trim() : '');

/** The starter is not called in the moment before the window has come in. */
const hasJoined = ({ members, starter, isOver }: Meeting, { username }: UserRow) =>
  members.includes(username) || (!isOver && members.length === 0 && starter?.username === username);
