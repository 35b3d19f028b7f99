import { date } from './dates.ts';
import { jsonObject } from './json.ts';
import { list, nullText, record } from './record.ts';

const event = {
  id: '',
  creator: '',
  creatorName: '',
  /** The event's command, such as "DEL-MEMBER". */
  logtype: '',
  /** JSON text of what describes the event. */
  logdata: nullText,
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
  coverArt: nullText,
}) {}

/** The alert that one receiver sees for a log entry; it counts as unread until it is `opened`. */
export class QZ_LogShared extends record(
  { ...event, receiver: '', logMessage: '', createDate: date, opened: false },
  { logDataObj: ({ logdata }) => jsonObject(logdata) },
) {}
