import type { AtelionRecord } from '../records/AtelionRecord.ts';
import type { ActivityRecord } from '../records/LogRecord.ts';
import type { MemberRecord, ProjectRecord } from '../records/ProjectRecord.ts';
import type { LinkPermissions } from '../records/SharingRecord.ts';
import type { LogData } from './log-messages.ts';

/** The path of the socket on which members of workspaces hear of each other's changes. */
export const noticePath = '/rtc_dashboard.io';

/** One message of the channel. Dates in it arrive as texts. */
export interface Notice {
  cmd: string;
  sessionID: string;
  sender?: string;
  senderName?: string;
  profileImage?: string;
  /** The user names of those who receive it. */
  collaborators?: string[];
  /** The collaborators who are alerted; none means all. */
  notifyCollaborators?: string[];
  /** An addition: members who hear it otherwise. Who may not see the members names only some, and reaches all the others. */
  except?: string[];
  message?: string | null;
  logcmd?: string;
  logdata?: LogData | string;
  space?: NoticeSpace | null;
  project?: NoticeProject | null;
  activity?: ActivityRecord | null;
  /** The member whom it is about. */
  userObj?: Pick<MemberRecord, 'userid'>;
  projectType?: string;
  projectid?: string;
  /** The workspace from which an item was moved. */
  fromSpaceId?: string;
  /** What editor windows name instead of whole records. */
  spaceId?: string;
  /** Ids; the records of imported items. */
  projects?: (string | NoticeProject)[];
  type?: string;
  powerupId?: string;
  clientId?: string;
  /** What only one command has. */
  [field: string]: unknown;
}

/** `projects` gives the order of its items. */
export type NoticeSpace = Partial<AtelionRecord> & { id: string; projects?: (string | { id: string })[] };
export type NoticeProject = Partial<ProjectRecord & Pick<LinkPermissions, 'enableComments' | 'enableExport'>> & { id: string };

export interface NoticeClientEvents {
  adduser(join: { sessionid: string; username: string }): void;
  sendmsg(notice: Notice, answer?: (reply: { refused?: string }) => void): void;
}

export interface NoticeServerEvents {
  updatemsg(username: string, notice: Notice): void;
  /** What the assistant of that dashboard does now, in a word. */
  'ai-tool-start'(username: string, data: { sessionID: string; label: string }): void;
}
