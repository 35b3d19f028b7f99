import { QZ_UserManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { isWriting } from '#common/utils/in-words.ts';
import { LastQuestion } from '#common/utils/LastQuestion.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import { isDialogOpen } from '#common/widgets/dialog.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { MemberLink } from '#contract/member-links.ts';
import { type InvitationRecord, invitationSubject } from '#contract/records/SharingRecord.ts';
import { wordsOfMail } from '../account/about-service.ts';
import type { NoticeChannel } from '../notices/NoticeChannel.ts';
import type { SharingAlerts } from '../notices/SharingAlerts.ts';

/** What the user has left for later in this window, with the time: its page is another one with each board. */
const laterKey = 'qzInvitationsForLater';

const somethingShared = 'Something was shared with you';

/** How long an invitation waits before it looks again whether the user is done with a dialog or with writing, in milliseconds. */
const pause = 1000;

/** What waits for the user. Whatever is new changes `about`. */
interface Waiting {
  readonly about: string;
  readonly count: number;
  /** The newest that still holds, where its mail lies on this computer. */
  readonly invitation?: InvitationRecord & { readonly key: string };
}

/**
 * Asks the user to join what others have shared with their address before it was confirmed: now, as soon as they are invited, and whenever
 * they come back to the window. The question ends once they have joined elsewhere, or are no longer invited. What they leave for later waits
 * among the alerts. Where mails stay on this computer, this is where they are read.
 */
export function offerInvitations(
  channel: Pick<NoticeChannel, 'follow' | 'onJoin'>,
  alerts: Pick<SharingAlerts, 'leaveQuestion'>,
  open: (link: MemberLink) => Promise<unknown>,
  lifetime: AbortSignal,
): void {
  const looking = new LastQuestion();
  // All that is known of it: the question names the role, which may become another one.
  let [found, question] = ['', new AbortController()];
  const look = async () => {
    const waiting = await looking.ask(findWaiting);
    if (!waiting || waiting instanceof Error || lifetime.aborted) return;
    const now = waiting.about && JSON.stringify(waiting);
    if (now === found) return;
    question.abort();
    [found, question] = [now, new AbortController()];
    if (now) await offer(waiting, AbortSignal.any([question.signal, lifetime]));
    else alerts.leaveQuestion();
  };
  const offer = async (waiting: Waiting, until: AbortSignal) => {
    const { invitation } = waiting;
    const answer = async () => {
      if (!invitation) await tellOfMail(until);
      if (!invitation || !(await ask(invitation, waiting.count, until))) return false;
      try {
        await QZ_UserManager.acceptInvitation(QZ_UserSession.getUser(), invitation.key);
      } catch (error) {
        tellProblem(error);
        // It may have ended with the right of whoever has sent it.
        void look();
        return false;
      }
      await open({ ...invitation, hash: '' });
      return true;
    };
    const before = leftForLater()[waiting.about];
    if (before === undefined) {
      while (!until.aborted && (isDialogOpen() || isWriting())) await new Promise((resolve) => setTimeout(resolve, pause));
      if (until.aborted || (await answer())) return;
    }
    if (until.aborted) return;
    const time = before ?? Date.now();
    leaveForLater(waiting, time);
    const logMessage = invitation ? `invites you to “${invitation.title}”` : somethingShared;
    alerts.leaveQuestion({ creatorName: invitation?.sender || 'Somebody', logMessage, createDate: new Date(time) }, answer);
  };
  addEventListener('focus', () => void look(), { signal: lifetime });
  channel.follow({ invited: () => void look() }, lifetime);
  channel.onJoin((isAgain) => void (isAgain && look()), lifetime);
  void look();
}

async function findWaiting(): Promise<Waiting> {
  const user = QZ_UserSession.getUser();
  const count = await QZ_UserManager.countInvitations(user);
  if (count === 0) return { about: '', count };
  const find = (before?: string) => shell.findOwnMail(user.username, invitationSubject, before);
  for (let mail = await find(); mail; mail = await find(mail.path)) {
    const key = /join\?key=(\S+)/.exec(mail.text)?.[1];
    const invitation = key && (await readInvitation(key));
    if (invitation) return { about: mail.path, count, invitation: { ...invitation, key } };
  }
  return { about: aboutSome(count), count };
}

const aboutSome = (count: number) => `${QZ_UserSession.getUser().username} ${count}`;

const leftForLater = () => readStored<Record<string, number>>(laterKey, 'sessionStorage') ?? {};

/** Whoever has left some for later is not asked again when they are fewer. */
function leaveForLater({ about, count, invitation }: Waiting, time: number): void {
  const abouts = invitation ? [about] : Array.from({ length: count }, (_, index) => aboutSome(index + 1));
  writeStored(laterKey, { ...leftForLater(), ...Object.fromEntries(abouts.map((each) => [each, time])) }, 'sessionStorage');
}

async function readInvitation(key: string): Promise<InvitationRecord | undefined> {
  const answer = await fetch(`${QZ_Global.serverURL()}invitation?${new URLSearchParams({ key })}`).catch(() => undefined);
  return answer?.ok ? answer.json() : undefined;
}

async function tellOfMail(until: AbortSignal): Promise<void> {
  const { username } = QZ_UserSession.getUser();
  const sent = `A mail to ${username} has the link: open it there to join. Whoever shares it can send it again.`;
  await alert(somethingShared, { detail: await wordsOfMail(sent, username, invitationSubject), until });
}

function ask({ sender, title, kind, role, userid, hasSeat }: InvitationRecord, count: number, until: AbortSignal): Promise<boolean> {
  const others = count === 2 ? ' One more invitation comes with it.' : ` ${count - 1} more invitations come with it.`;
  return confirm(`${sender || 'Somebody'} invites you to “${title}”`, {
    detail: `You join the ${kind} as ${role}${hasSeat ? ', and its team' : ''}, with the address ${userid}.${count > 1 ? others : ''}`,
    action: 'Join',
    refusal: 'Not now',
    isUnasked: true,
    until,
  });
}
