/*
 * Handles signing in, the second step by code, and the keys for project windows, with the accounts
 * doing the work. Most calls are open, as they come before a full sign-in; two of these check the
 * credential themselves.
 */
import type { QZ_Authentication as Contract } from '../../contract/managers/QZ_Authentication.ts';
import type { Credentials } from '../../contract/records/UserRecord.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { type Implementation, open } from './manager.ts';

/**
 * In checkUser a missing or true decrypt means that the secret is a password to sign in with. With
 * false it goes to resume as part of an existing credential.
 */
export const QZ_Authentication: Implementation<Contract> = {
  checkUserDesktop: open(({ accounts }, username, password) => accounts.signIn(username, password)),
  checkUser: open(({ accounts }, username, secret, decrypt = true) =>
    decrypt ? accounts.signIn(username, secret) : accounts.resume({ username, password: secret }),
  ),
  send2faOTP: open((service, user) => {
    checkSignIn(service, user);
    service.accounts.sendCode(user);
  }),
  addSecureKeyHash: open((service, user, publicId) => {
    checkSignIn(service, user);
    service.accounts.addWindowKey(user, publicId);
  }),
  // Not wrapped in open, so this one receives a caller with its user. Success is an empty text,
  // failure a refusal.
  checkSecureKeyHash({ service, user }, publicId) {
    if (!service.accounts.spendWindowKey(user, publicId)) throw new Refusal('Please open the project again from the dashboard.');
    return '';
  },
  verifyOTP: open(({ accounts }, username, publicId, code) => accounts.verifyCode(username, publicId, code)),
};

/** Unlike other calls, these two also take a credential that still waits for its code. */
function checkSignIn({ accounts }: Service, user: Credentials): void {
  if (!accounts.check(user, true)) throw new Refusal('Please sign in again.');
}
