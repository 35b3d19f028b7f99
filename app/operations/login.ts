import type { LoginOperations, SignedInUser } from '../../contract/main/login.ts';
import type { Implementation } from './asker.ts';

/** The user who signed in last, for the local agent endpoints. */
export let signedInUser: SignedInUser | undefined;

export const loginOperations: Implementation<LoginOperations> = {
  reportLogin(_asker, user) {
    signedInUser = user;
  },
  signedInUser: () => signedInUser,
};
