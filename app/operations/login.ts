/*
 * Connects what pages may ask about signing in with the functions of the login folder. An entry
 * takes the shell or window it needs from the asker and passes the page's arguments on. Keeping a
 * login also announces it to the pages, and forgetting one also clears the storage of the asking
 * window.
 */
import type { LoginOperations } from '#contract/main/login.ts';
import { askProvider, cancelProvider } from '../login/ask-provider.ts';
import { awaitBrowser, browserCameBack, forgetBrowser } from '../login/await-browser.ts';
import { findStartPage, forgetLogin, isProviderLogin, keepLogin, keepLoginInFile, signedInUser, takeWaitingLogin } from '../login/login.ts';
import { findOwnMail } from '../login/own-mails.ts';
import type { Implementation } from './asker.ts';

export const loginOperations: Implementation<LoginOperations> = {
  findStartPage: ({ shell }) => findStartPage(shell),
  keepLogin({ shell }, user, isFromProvider) {
    const isKept = keepLogin(user, isFromProvider);
    shell.bridge.tell('signed-in', null);
    return isKept;
  },
  keepLoginInFile,
  // A function, so that the imported binding is read at each call and not once when this table is
  // built.
  signedInUser: () => signedInUser,
  isProviderLogin: () => isProviderLogin,
  takeWaitingLogin,
  askProvider: ({ window }, attempt, username) => askProvider(window, attempt, username),
  cancelProvider,
  awaitBrowser: ({ window }, state) => awaitBrowser(window, state),
  browserCameBack: ({ window }, state) => browserCameBack(window, state),
  findOwnMail: (_asker, ...about) => findOwnMail(...about),
  forgetBrowser: (_asker, state) => forgetBrowser(state),
  async forgetLogin({ shell, window }) {
    await forgetLogin(shell.bridge.values.service.url);
    // Runs after the login is forgotten: if that rejects, the storage stays as it is. A failure to
    // clear is only logged, and the page still gets its answer.
    await window.clearStorage().catch((error) => console.error(error));
  },
};
