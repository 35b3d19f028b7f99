import { accountOf, keyOf, takeOverKeys } from './kept/own-keys.ts';
import { QZ_User } from './records/QZ_User.ts';

const user = new QZ_User();

/** The session of the user who is signed in to this page. */
export const QZ_UserSession = {
  /** The same object for the page's life; its texts are empty while nobody is signed in. */
  getUser: (): QZ_User => user,

  /** Names the user in what this machine keeps for them. */
  getAccount: (): string => accountOf(user),

  /** The storage key for something that only this user may find here. `name` says where it belongs. */
  ownKey: (kind: string, name?: string): string => keyOf(user, kind, name),

  isSignedIn: (): boolean => Boolean(user.username),

  /** Whether a user id is the signed-in user's, in whatever spelling. */
  isUser: (userid: string | null): boolean => Boolean(userid) && userid?.toLowerCase() === user.username?.toLowerCase(),

  /** Takes the answer of a sign-in, whose e-mail alert settings may come as text and leave as an object. */
  setUser(answer: Parameters<QZ_User['cast']>[0]): void {
    user.cast(answer);
    answer.emailAlert = user.emailAlert;
    takeOverKeys(user);
  },
};
