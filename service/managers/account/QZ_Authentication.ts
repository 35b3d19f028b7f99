import { writeStart } from '#contract/ai/start-prompt.ts';
import { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { Credentials, UserRecord } from '#contract/records/UserRecord.ts';
import { Requests } from '../../ai/Requests.ts';
import { guestOf } from '../../base/guest.ts';
import { answer, anybody, type Manager, signedIn } from '../../base/manager.ts';
import { NotSignedIn, Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';

export default {
  calls: {
    QZ_Authentication: answer(QZ_Authentication, {
      checkUserDesktop: anybody((service, { username, password }, _caller, cookies) => signIn(service, username, password, cookies)),
      checkUser: anybody((service, { username, secret, decrypt = true }, _caller, cookies) =>
        decrypt ? signIn(service, username, secret, cookies) : service.accounts.resume({ username, password: secret }),
      ),
      send2faOTP: anybody(async (service, { user }) => {
        const { accounts, mails } = service;
        const row = checkSignIn(service, user);
        accounts.sendCode(row, user);
        const fate = await mails.fateOf(row.username, row);
        if (fate.state === 'refused') throw new Refusal(`The mail server refuses the mail with your login code: ${fate.reply}`);
        return fate;
      }),
      addSecureKeyHash: anybody((service, { user, publicId, before }) => {
        checkSignIn(service, user);
        service.accounts.addWindowKey(user, publicId, before && service.accounts.startOfWindow(user, before));
      }),
      checkSecureKeyHash: signedIn(({ service, user }, { publicId }) => {
        const start = service.accounts.spendWindowKey(user, publicId);
        if (start === undefined) throw new Refusal('Please open the project again from the dashboard.');
        return start;
      }),
      addSecureKeyHashAIStart: signedIn(async ({ service, credentials }, { publicId, start }) => {
        // A persona and a dialog open in any case: nobody is asked yet.
        if (!start.persona && !start.dialog) await service.use(Requests).check(credentials.username);
        service.accounts.addWindowKey(credentials, publicId, writeStart(start));
      }),
      verifyOTP: anybody(({ accounts }, { username, publicId, code }) => accounts.verifyCode(username, publicId, code)),
    }),
  },
} satisfies Manager;

function signIn({ gate, accounts }: Service, username: string, password: string, cookies?: string): Promise<UserRecord | null> {
  const guest = guestOf(cookies);
  return gate.guess(accounts.knows(username, guest), () => accounts.signIn(username, password, guest));
}

/** Unlike other calls, these two also take a credential that still waits for its code. */
function checkSignIn({ accounts }: Service, user: Credentials): UserRow {
  const row = accounts.check(user, true);
  if (!row) throw new NotSignedIn();
  return row;
}
