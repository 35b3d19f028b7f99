import { date, givenDate } from './dates.ts';
import { jsonObject } from './json.ts';
import { avatarURL } from './people.ts';
import type { QZ_Project } from './QZ_Project.ts';
import type { QZ_ProjectLabel } from './QZ_ProjectLabel.ts';
import { list, record, text } from './record.ts';

const event = {
  id: '',
  creator: '',
  creatorName: '',
  /** The event's command, such as "DEL-MEMBER". */
  logtype: '',
  /** JSON text of what describes the event. */
  logdata: text,
  projectid: '',
  projectName: '',
  projectType: '',
};

/** An entry of the activity log, written by the page where it happened. */
export class QZ_Log extends record({
  ...event,
  /** The message for people. */
  log: '',
  clientid: '',
  spaceid: '',
  spaceName: '',
  /** The user ids of the audience. */
  collaborators: list<string>(),
  /** The address of the workspace's cover, for the notice by e-mail. */
  coverArt: text,
}) {}

/** The alert that one receiver sees for a log entry; it counts as unread until it is `opened`. */
export class QZ_LogShared extends record(
  { ...event, receiver: '', logMessage: '', createDate: date, opened: false },
  { logDataObj: ({ logdata }) => jsonObject(logdata) },
) {}

/** An entry of the user's own account log. */
export class QZ_UserLog extends record(
  { id: text, email: text, ip: text, createDate: givenDate, logtype: text, log: text, projectid: text, internal: false },
  { profileImage: ({ email }) => avatarURL(email, 30) },
) {}

/** The listing that the dashboard starts with. */
export class QZ_DashboardData extends record({
  logshared: null as QZ_LogShared[] | null,
  labels: null as QZ_ProjectLabel[] | null,
  projects: null as QZ_Project[] | null,
  sitemapCount: 0,
  wireframeCount: 0,
  mindcoveCount: 0,
  ownedProjectsCount: 0,
  sharedProjectsCount: 0,
  totalProjectsCount: 0,
  publicProjectsCount: 0,
  trashProjectsCount: 0,
  readonlyProjectsCount: 0,
}) {}
