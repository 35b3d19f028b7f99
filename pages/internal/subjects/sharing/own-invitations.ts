import { QZ_UserManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { isWriting } from '#common/utils/in-words.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import { isDialogOpen } from '#common/widgets/dialog.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { MemberLink } from '#contract/member-links.ts';
import type { Notice } from '#contract/notices/channel.ts';
import { type InvitationRecord, invitationSubject } from '#contract/records/SharingRecord.ts';
import { wordsOfMail } from '../account/about-service.ts';
import type { NoticeChannel } from '../notices/NoticeChannel.ts';
import type { SharingAlerts } from '../notices/SharingAlerts.ts';

/** What the user has left for later in this window, with the time: its page is another one with each board. */
const laterKey = 'qzInvitationsForLater';

const somethingShared = 'Something was shared with you';

/** How long an invitation waits before it looks again whether the user is done with a dialog or with writing, in milliseconds. */
const pause = 1000;

/**
 * Asks the user to join what others have shared with their address before it was confirmed: now, as soon as they are invited, and whenever
 * they come back to the window. What they leave for later waits among the alerts. Where mails stay on this computer, this is where they are
 * read.
 */
export function offerInvitations(
  channel: Pick<NoticeChannel, 'follow' | 'onJoin'>,
  alerts: Pick<SharingAlerts, 'leaveQuestion'>,
  open: (link: MemberLink) => Promise<unknown>,
  lifetime: AbortSignal,
): void {
  const asked = new Set<string>();
  /** Ends the question once the user has joined elsewhere, or nothing invites them any more. */
  let answered = new AbortController();
  const leftForLater = () => readStored<Record<string, number>>(laterKey, 'sessionStorage') ?? {};
  const look = async () => {
    if (lifetime.aborted) return;
    const { signal } = answered;
    const user = QZ_UserSession.getUser();
    const count = await QZ_UserManager.countInvitations(user).catch(() => undefined);
    if (count === 0) {
      answered.abort();
      answered = new AbortController();
      alerts.leaveQuestion();
    }
    if (!count) return;
    if (isDialogOpen() || isWriting()) return void setTimeout(look, pause);
    const mail = await shell.findOwnMail(user.username, invitationSubject);
    const about = mail?.path ?? `${user.username} ${count}`;
    if (asked.has(about)) return;
    asked.add(about);
    const key = /join\?key=(\S+)/.exec(mail?.text ?? '')?.[1] ?? '';
    const invitation = key ? await readInvitation(key) : undefined;
    const answer = async () => {
      if (!invitation) await tellOfMail(user.username);
      if (!invitation || !(await ask(invitation, count, signal))) return false;
      await QZ_UserManager.acceptInvitation(user, key).then(() => open({ ...invitation, hash: '' }), tellProblem);
      return true;
    };
    const { [about]: before } = leftForLater();
    if (before === undefined && !signal.aborted && (await answer())) return;
    if (signal.aborted) return;
    const time = before ?? Date.now();
    writeStored(laterKey, { ...leftForLater(), [about]: time }, 'sessionStorage');
    const logMessage = invitation ? `invites you to “${invitation.title}”` : somethingShared;
    alerts.leaveQuestion({ creatorName: invitation?.sender || 'Somebody', logMessage, createDate: new Date(time) }, answer);
  };
  addEventListener('focus', () => void look(), { signal: lifetime });
  const lookAfterJoining = ({ userObj }: Notice) => QZ_UserSession.isUser(userObj?.userid ?? '') && void look();
  const joined = { atelion_addcollaborator: lookAfterJoining, ateliondefault_addcollaborator: lookAfterJoining };
  channel.follow({ invited: () => void look(), ...joined }, lifetime);
  channel.onJoin((isAgain) => void (isAgain && look()), lifetime);
  void look();
}

async function readInvitation(key: string): Promise<InvitationRecord | undefined> {
  const answer = await fetch(`${QZ_Global.serverURL()}invitation?${new URLSearchParams({ key })}`).catch(() => undefined);
  return answer?.ok ? answer.json() : undefined;
}

async function tellOfMail(username: string): Promise<void> {
  const sent = `A mail to ${username} has the link: open it there to join. Whoever shares it can send it again.`;
  await alert(somethingShared, { detail: await wordsOfMail(sent, username, invitationSubject) });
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
