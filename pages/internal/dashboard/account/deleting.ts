/*
 * Leads through the deletion of an account in a fixed order: find out what is shared, tell the
 * consequences, have the user prove the wish, delete, and sign out. Each step can end the whole,
 * and nothing is deleted before the last proof is accepted. Both kinds of proof have the same
 * shape, a check and a sending, so one dialog serves them.
 */
import { QZ_AccountManager, QZ_Authentication } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { SharedWorkRecord } from '#contract/records/SharingRecord.ts';
import type { AccountController } from './AccountController.ts';
import { askAndSend, refuse } from './parts.ts';

/** Asks twice: whether, and then for the password. A user who signed in with a provider has none, and types a word. */
export async function deleteAccountHandler(account: AccountController): Promise<void> {
  const { user, main } = account;
  const question = `Do you want to delete this Quazel Account: "${user.username}" ? `;
  const work = await QZ_AccountManager.listSharedWork(user).catch(tellProblem);
  // Without the list the consequences could not be told, so nothing is asked. An empty list is an
  // answer and goes on.
  if (!work) return;
  const erasing = 'This will Erase all your data and account details from All Quazel services permanently';
  const staying = 'What you have said and done in the work of others stays there, under your name.';
  const detail = [erasing, staying, ...aboutShared(work)].join('\n\n');
  if (!(await confirm(question, { detail, action: 'Continue', danger: true }))) return;
  const byWord = {
    label: 'Type delete word in the below box to permanently erase your Quazel account',
    type: 'text',
    // Spaces around the word are forgiven, but capitals are not: “ delete ” passes and “Delete” is
    // refused.
    accepts: (word: string) => word.trim() === 'delete' || refuse('Error! incorrect text entered'),
    send: () => QZ_AccountManager.deleteAccount(user, user.password),
  } as const;
  const byPassword = {
    label: 'Enter Password to permanently delete all your data at Quazel: ',
    type: 'password',
    // A blank password is refused without asking the service. Any other is checked there, where
    // null means that it does not fit, and only an accepted one is sent on, exactly as typed.
    async accepts(password: string) {
      if (!password.trim()) return refuse('Error! Password cannot be blank');
      return (await QZ_Authentication.checkUser(user.username, password)) !== null || refuse('Your Password is wrong. Try again.');
    },
    send: (password: string) => QZ_AccountManager.deleteAccount(user, password),
  } as const;
  const step = { title: 'Delete your account', action: 'Delete account', danger: true, progress: 'Deleting your account' };
  const answer = await askAndSend({ ...step, ...(main.thirdPartyAuthAccess ? byWord : byPassword) });
  // No answer means that the deletion was not carried through, and ends without a word. Any answer
  // but “success” is told as a failure, and the settings stay open.
  if (answer === undefined) return;
  if (answer !== 'success') return alert('Error! Account cannot be deleted');
  // The ordinary close would have the framing window told at once, though the message below still
  // has to show in this frame. Signing out waits until that message is answered.
  account.closeQuietly();
  await alert('Quazel Account deleted');
  await main.logoutSession();
}

/** What goes on without the user, with whom, and what the others lose. */
function aboutShared(work: SharedWorkRecord[]): string[] {
  if (work.length === 0) return [];
  // Keyed by username, so an heir of several works is listed once.
  const heirs = new Map(work.flatMap(({ heir }) => (heir ? [[heir.username, heir.name]] : [])));
  // Two works “A” and “B” that go to Ann with the username ann give one line: • “A”, “B”: Ann
  // (ann). Without a name the username stands alone.
  const kept = [...heirs].map(([username, name]) => {
    const titles = work.filter(({ heir }) => heir?.username === username).map(({ title }) => `“${title}”`);
    return `• ${titles.join(', ')}: ${name ? `${name} (${username})` : username}`;
  });
  // Work without an heir is what the others lose, so each line counts how many they are.
  const lost = work
    .filter(({ heir }) => !heir)
    .map(({ title, others }) => `• “${title}”, which ${others === 1 ? 'one other person has' : `${others} others have`}`);
  // A part that does not apply is false and is filtered out. The hint about spaces comes with any
  // shared space, whether it has an heir or not.
  return [
    kept.length > 0 && `Your team works in these, so they go on with a new owner:\n${kept.join('\n')}`,
    lost.length > 0 && `Nobody of your team works in these, so they are erased for the others, too:\n${lost.join('\n')}`,
    work.some(({ kind }) => kind === 'space') && 'To decide otherwise, hand a space over first: its settings have “Ownership”.',
  ].filter((part) => part !== false);
}
