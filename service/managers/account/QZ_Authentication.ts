import { writeStart } from '#contract/ai/start-prompt.ts';
import { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { Credentials } from '#contract/records/UserRecord.ts';
import { Requests } from '../../ai/Requests.ts';
import { signInAgain } from '../../base/Caller.ts';
import { guestOf } from '../../base/guest.ts';
import { answer, anybody, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';

export default {
  calls: {
    QZ_Authentication: answer(QZ_Authentication, {
      checkUserDesktop: anybody(({ accounts }, { username, password }, _caller, cookies) =>
        accounts.signIn(username, password, guestOf(cookies)),
      ),
      checkUser: anybody(({ accounts }, { username, secret, decrypt = true }, _caller, cookies) =>
        decrypt ? accounts.signIn(username, secret, guestOf(cookies)) : accounts.resume({ username, password: secret }),
      ),
      send2faOTP: anybody((service, { user }) => service.accounts.sendCode(checkSignIn(service, user), user)),
      addSecureKeyHash: anybody((service, { user, publicId }) => {
        checkSignIn(service, user);
        service.accounts.addWindowKey(user, publicId);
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

/** Unlike other calls, these two also take a credential that still waits for its code. */
function checkSignIn({ accounts }: Service, user: Credentials): UserRow {
  const row = accounts.check(user, true);
  if (!row) throw new Refusal(signInAgain);
  return row;
}
