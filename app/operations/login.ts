import type { LoginOperations } from '../../contract/main/login.ts';
import { findStartPage, forgetLogin, keepLogin, signedInUser } from '../login/login.ts';
import type { Implementation } from './asker.ts';

export const loginOperations: Implementation<LoginOperations> = {
  findStartPage: ({ shell }) => findStartPage(shell),
  keepLogin: (_asker, user, isFromProvider) => keepLogin(user, isFromProvider),
  signedInUser: () => signedInUser,
  async forgetLogin({ shell, window }) {
    await forgetLogin(shell.bridge.values.service.url);
    await window.clearStorage().catch((error) => console.error(error));
  },
};
