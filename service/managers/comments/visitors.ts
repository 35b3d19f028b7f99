import type { NewFeedback } from '#contract/managers/QZ_FeedbackManager.ts';
import { inOneLine } from '#contract/one-line.ts';
import type { FeedbackRecord } from '#contract/records/FeedbackRecord.ts';
import { askerNetwork } from '../../base/asker.ts';
import { Alerts } from '../../notices/Alerts.ts';
import { writeLog } from '../../notices/check-log.ts';
import { Subject } from '../../notices/Subject.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { Allowance } from '../../store/Allowance.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';
import { Comments } from './Comments.ts';

/** The most comments in one project and hour: of all visitors, and of one network, so that nobody closes the door to the others. */
const [mostComments, mostOfNetwork] = [500, 100];
/** How much of a comment its alert says, in characters. */
const mostWords = 80;

class NetworkShares extends Allowance {
  constructor() {
    super(mostOfNetwork, 60);
  }
}

/** Whether visitors have the comments of this page. Those of a page in the trash went with it. */
export const visitorsHaveComments = ({ database }: Service, project: VisitedProject, pageid: string): boolean =>
  project.enableComments &&
  !database.get('SELECT 1 FROM pages WHERE projectid = ? AND eid = ? AND deleteDate IS NOT NULL', project.id, pageid);

/** The comments as visitors see them: with the names of their authors, without the addresses. */
export const shownToVisitors = ({ enableComments }: VisitedProject, comments: FeedbackRecord[]): FeedbackRecord[] | null =>
  enableComments ? comments.map((comment) => ({ ...comment, creator: null })) : null;

/** Adds the comment of a visitor: only a text, under a name that cannot be taken for a member's. */
export function addAsVisitor(service: Service, project: VisitedProject, given: NewFeedback): FeedbackRecord {
  const comments = service.use(Comments);
  const firstName = [...inOneLine(given.creatorName ?? '')].slice(0, 60).join('');
  const recent = 'SELECT 1 FROM comments WHERE projectid = ? AND creator IS NULL AND createDate > ?';
  const { pageid } = given.reply ? comments.get(project, given.reply) : given;
  if (!visitorsHaveComments(service, project, pageid)) throw new Refusal('This link does not allow comments.');
  if (!firstName) throw new Refusal('Name is required');
  if (comments.find(project, given.id)) throw new Refusal('This comment has been posted already.');
  const isFull = service.database.all(recent, project.id, Date.now() - 3_600_000).length >= mostComments;
  if (isFull || !service.use(NetworkShares).take(`${project.id} ${askerNetwork()}`))
    throw new Refusal('Too many comments. Please try again later.');
  const author = { username: null, firstName, lastName: '(visitor)' };
  const feedback = comments.add(project, author, { ...given, attached: null, arrow: null, pos: null }, null);
  // A visitor is in no room, and cannot tell the open editors.
  service.rooms.tell(project.id, { cmd: 'addComment', pageid, msg: feedback.message, creatorName: feedback.creatorName, feedback });
  ring(service, feedback);
  return feedback;
}

/** Alerts all who have the project, as a member's own window does. */
function ring(
  service: Service,
  { id: feedbackid, projectid, pageid, message: said, reply, creatorName: senderName }: FeedbackRecord,
): void {
  const subject = new Subject(service.database, '', projectid);
  const letters = Array.from(said);
  const words = letters.length > mostWords ? `${letters.slice(0, mostWords).join('')}…` : said;
  const log = writeLog(subject, reply ? 'ADD-COMMENT-REPLY' : 'ADD-COMMENT', { pageid, feedbackid, words });
  if (!log) return;
  const { logcmd, logdata, message } = log;
  service.use(Alerts).addOfVisitor(senderName, subject.everybody, log);
  const notice = { cmd: 'notification_sync', sessionID: '', sender: '', senderName, message, logcmd, logdata };
  for (const userid of subject.everybody) service.notices.tell(userid, () => notice);
}
