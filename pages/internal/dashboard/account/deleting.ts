import { QZ_AccountManager, QZ_Authentication } from '#common/managers.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { AccountController } from './AccountController.ts';
import { askAndSend, refuse } from './parts.ts';

/** Asks twice: whether, and then for the password. A user who signed in with a provider has none, and types a word. */
export async function deleteAccountHandler(account: AccountController): Promise<void> {
  const { user, main } = account;
  const question = `Do you want to delete this Quazel Account: "${user.username}" ? `;
  const detail = 'This will Erase all your data and account details from All Quazel services permanently';
  if (!(await confirm(question, { detail, action: 'Continue', danger: true }))) return;
  const byWord = {
    label: 'Type delete word in the below box to permanently erase your Quazel account',
    type: 'text',
    accepts: (word: string) => word.trim() === 'delete' || refuse('Error! incorrect text entered'),
    send: () => QZ_AccountManager.deleteAccount(user, user.password),
  } as const;
  const byPassword = {
    label: 'Enter Password to permanently delete all your data at Quazel: ',
    type: 'password',
    async accepts(password: string) {
      if (!password.trim()) return refuse('Error! Password cannot be blank');
      return (await QZ_Authentication.checkUser(user.username, password)) !== null || refuse('Your Password is wrong. Try again.');
    },
    send: (password: string) => QZ_AccountManager.deleteAccount(user, password),
  } as const;
  const step = { title: 'Delete your account', action: 'Delete account', danger: true, progress: 'Deleting your account' };
  const answer = await askAndSend({ ...step, ...(main.thirdPartyAuthAccess ? byWord : byPassword) });
  if (answer === undefined) return;
  if (answer !== 'success') return alert('Error! Account cannot be deleted');
  account.closeQuietly();
  await alert('Quazel Account deleted');
  await main.logoutSession();
}
