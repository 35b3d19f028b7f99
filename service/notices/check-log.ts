import { cutText } from '#contract/cut-text.ts';
import { getLogMessage, type LogData, type LogType } from '#contract/notices/log-messages.ts';
import { longestTitle, type Role } from '#contract/records/ProjectRecord.ts';
import { parseJSON } from '../base/parse-json.ts';
import { reachesRole } from '../store/members.ts';
import type { Subject } from './Subject.ts';

/** An action in the service's own words. */
export interface CheckedLog {
  logcmd: string;
  logdata: LogData;
  message: string;
}

/** Nothing when the sender cannot have done this. Of what the sender wrote, only an old title, a page, a comment and the words of that are taken. */
export function checkLog(subject: Subject, sender: string, logcmd: string, given: LogData): CheckedLog | undefined {
  const isOfSpace = logcmd.includes('SPACE');
  if (subject.isGone || isOfSpace === Boolean(subject.project) || !mayLog(subject, sender, logcmd as LogType)) return undefined;
  return writeLog(subject, logcmd, given);
}

/** An action that the service itself knows of. */
export function writeLog({ space, project }: Subject, logcmd: string, given: LogData): CheckedLog | undefined {
  const logdata: LogData = { spaceid: space?.id ?? 'default', spacename: space?.title ?? 'Default space' };
  if (project) {
    const { id: projectid, title: projectname, drawingType } = project;
    Object.assign(logdata, {
      projectid,
      projectname,
      drawingType,
      projectType: drawingType === 'mindcove' ? drawingType : project.projectType,
    });
  }
  if (logcmd.endsWith('RENAMED')) Object.assign(logdata, { oldtitle: short(given.oldtitle), newtitle: (project ?? space)?.title });
  if (given.pageid) logdata.pageid = short(given.pageid);
  if (given.feedbackid) logdata.feedbackid = short(given.feedbackid);
  if (/COMMENT|MENTION|MEETING/.test(logcmd)) logdata.words = short(given.words);
  const message = getLogMessage(logcmd, logdata);
  return message ? { logcmd, logdata, message } : undefined;
}

/** What a page wrote as log data, be it an object or its JSON text. */
export function readLogData(given: unknown): LogData {
  try {
    return Object(typeof given === 'string' ? parseJSON(given) : given);
  } catch {
    return {};
  }
}

function mayLog(subject: Subject, sender: string, type: LogType): boolean {
  const role = subject.roleOf(sender);
  if (type === 'SPACE-LEFT' || type === 'PROJECT-LEFT') return !role && subject.formerRoleOf(sender) !== undefined;
  if (type === 'ADD-SPACE-OWNER') return subject.formerRoleOf(sender) === 'Owner';
  // Only the service knows of a copy that it has made.
  if (type === 'PROJECT-COPIED') return false;
  return /TRASHED|DELETED/.test(type) === subject.isInTrash && reachesRole(role, neededRoles[type] ?? 'Admin');
}

const neededRoles: Partial<Record<LogType, Role>> = {
  'ADD-COMMENT': 'Reviewer',
  'ADD-COMMENT-REPLY': 'Reviewer',
  'ADD-MENTION': 'Reviewer',
  'DESIGNFILE-COMMENT-ADD': 'Reviewer',
  'DESIGNFILE-COMMENT-ADDREPLY': 'Reviewer',
  'ADD-UIDRAWING': 'Editor',
  'ADD-MINDCOVE': 'Editor',
  'ADD-FLOW': 'Editor',
  'ADD-DOC': 'Editor',
  'PROJECT-RENAMED': 'Editor',
  'ZOOMMEETING-CREATE': 'Editor',
  'ADD-PINPOWERUP': 'Editor',
  UNPINPOWERUP: 'Editor',
};

const short = (text: unknown) => (typeof text === 'string' ? cutText(text, longestTitle) : '');
