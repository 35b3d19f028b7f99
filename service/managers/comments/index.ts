/*
 * Answers the calls for comments, deciding who may read or change them before `Comments` does the
 * work. Calls made with `inProjectOrPublic` have two answers, the first for members and the second
 * for visitors, who get less. Members' changes pass through `writable`, and changing a comment's
 * words also needs its author. A new comment is stored first and then mailed to those concerned.
 */
import { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { FeedbackRecord } from '#contract/records/FeedbackRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { commentHappenings } from '../../automations/Happenings.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, inProjectOrPublic, type Manager } from '../../base/manager.ts';
import { quoted } from '../../Mails.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { reachesRole } from '../../store/members.ts';
import { showToVisitors } from '../pins/show-to-visitors.ts';
import { Comments, commentTables } from './Comments.ts';
import { addAsVisitor, shownToVisitors, visitorsHaveComments } from './visitors.ts';

/** Every member comments, reviewers too. A copy of a project starts without comments. */
export default {
  tables: { ...commentTables, ...commentHappenings },
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      getCommentData: inProjectOrPublic(
        ({ service }, project) => service.use(Comments).count(project),
        (service, project) =>
          Object.fromEntries(
            Object.entries(service.use(Comments).count(project)).filter(([pageid]) => visitorsHaveComments(service, project, pageid)),
          ),
      ),
    }),
    QZ_FeedbackManager: answer(QZ_FeedbackManager, {
      listByPage: inProjectOrPublic(
        ({ service }, project, { pageid }) => service.use(Comments).ofPage(project, pageid),
        (service, project, { pageid }) =>
          shownToVisitors(project, visitorsHaveComments(service, project, pageid) ? service.use(Comments).ofPage(project, pageid) : []),
      ),
      listAll: inProjectOrPublic(
        ({ service }, project, { filter, start, length }) => service.use(Comments).slice(project, filter, start, length),
        (service, project, { filter, start, length }) =>
          shownToVisitors(project, service.use(Comments).slice(project, filter, start, length)),
      ),
      addFeedback: inProjectOrPublic(
        (caller, project, { feedback, design = null }) => {
          const comments = writable(caller, project);
          const known = comments.find(project, feedback.id);
          // An id that is already stored means that the comment was sent again. Its author gets a
          // quiet success, without a second row or mail; anybody else is refused.
          if (known) return checkAuthor(caller, known);
          // Reviewers may comment, but a suggested design needs an Editor, so the role is asked
          // for again here.
          if (design || feedback.attached === 'suggest') caller.project(project.id, 'Editor');
          mailMembers(caller.service, project, comments.add(project, caller.user, feedback, design));
        },
        (service, project, { feedback }) => mailMembers(service, project, addAsVisitor(service, project, feedback)),
      ),
      updateFeedback: inProject('Reviewer', (caller, project, { feedback }) => {
        const comments = writable(caller, project);
        // Read before the update, because both the author check and the handling of the old
        // attachment need the stored comment and not the one sent.
        const before = comments.get(project, feedback.id);
        checkAuthor(caller, before);
        comments.update(project, before, feedback);
      }),
      resolveFeedback: inProject('Reviewer', (caller, project, { feedback }) => {
        const comments = writable(caller, project);
        comments.resolve(comments.get(project, feedback.id), feedback.resolved);
      }),
      deleteFeedback: inProject('Reviewer', (caller, project, { feedback }) => {
        const comments = writable(caller, project);
        const comment = comments.get(project, feedback.id);
        // An Admin may delete what others wrote. Anyone below that role has to be the author.
        if (!reachesRole(project.permissionType, 'Admin')) checkAuthor(caller, comment);
        comments.delete(project, comment);
      }),
      getSuggestedDesign: inProjectOrPublic(
        ({ service }, project, { feedback }) => service.use(Comments).design(project, feedback.id),
        (service, project, { feedback }) => {
          // The comment is looked up first to learn its page, since visitors may see a design just
          // where they may see the page's comments. In other cases the answer is null.
          const comment = service.use(Comments).find(project, feedback.id);
          const design =
            comment && visitorsHaveComments(service, project, comment.pageid) ? service.use(Comments).design(project, comment.id) : null;
          return design && showToVisitors(service, project, design);
        },
      ),
    }),
  },
} satisfies Manager;

/**
 * Refuses changes in a project that is in the trash. Reading does not come through here, so it is
 * not stopped by this.
 */
function writable({ service }: Caller, project: ProjectRecord): Comments {
  if (service.projects.isInTrash(project)) throw new Refusal('This project is in the trash.');
  return service.use(Comments);
}

function checkAuthor({ user }: Caller, { creator }: FeedbackRecord): void {
  // Case does not count in usernames. A comment whose creator is null belongs to nobody, so this
  // refuses everyone.
  if (creator?.toLowerCase() !== user.username.toLowerCase()) throw new Refusal('This comment belongs to somebody else.');
}

/** The project's own members and those of the thread, unless they have switched such mails off. */
function mailMembers(service: Service, project: ProjectRecord, feedback: FeedbackRecord): void {
  const { id, reply, pageid, creator: author, creatorName, message } = feedback;
  // A visitor's record of the project names nobody.
  const members = service.database.all<{ userid: string }>('SELECT userid FROM projectMembers WHERE projectid = ?', project.id);
  const thread = service.use(Comments).thread(project, reply ?? id);
  // Comments without a creator add nothing, because `flatMap` flattens the empty array away.
  const concerned = [...members.map(({ userid }) => userid), ...thread.flatMap(({ creator }) => creator ?? [])];
  const place = project.drawingType === 'mindcove' ? '' : `#/page/${encodeURIComponent(pageid)}`;
  const text = `${quoted(message)}\n\nIt stands here:\n\n${service.url}board/${encodeURIComponent(project.id)}${place}`;
  // Visitors of one team's links take nothing from those of another.
  const subject = `${creatorName} ${reply ? 'replied to a comment' : 'commented'} on “${project.title}”`;
  // The sender's side is the author's account, or the project's company if there is no author, no
  // such user or an empty account id.
  const by = (author && service.accounts.find(author)?.accountId) || project.company;
  // Lower case makes one entry of a member who has also written in the thread under another
  // spelling, so nobody gets the same mail twice.
  for (const userid of new Set(concerned.map((each) => each.toLowerCase()))) {
    const member = service.accounts.find(userid);
    // Passes over those without an account, the author, and those who can no longer open the
    // project, such as somebody who wrote in the thread and has since left.
    if (!member || member.username === author || !service.projects.find(member, project.id)) continue;
    // Mails count as wanted unless the flag is exactly `false`: with '{}' stored the mail goes
    // out, and with '{"flag":{"lattico":false}}' it does not, except for a 'mindcove' project,
    // which has its own flag.
    const { flag = {} } = JSON.parse(member.emailAlert);
    if (flag[project.drawingType === 'mindcove' ? 'mindcove' : 'lattico'] !== false)
      service.mails.notify({ to: userid, subject, text }, by);
  }
}
