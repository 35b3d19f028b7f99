import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { onMessage, shell } from '#common/shell.ts';

/** The same user has signed in anew, in whichever window: from then on this one asks the service with the new proof. */
export function onSignedIn(listener: () => void, lifetime: AbortSignal): void {
  const follow = async () => {
    const user = await shell.signedInUser();
    if (lifetime.aborted || !user || !QZ_UserSession.isUser(user.username)) return;
    QZ_UserSession.setUser(user as never);
    listener();
  };
  onMessage('signed-in', () => void follow(), lifetime);
}
