import { QZ_AccountManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { isInApplication, shell } from '#common/shell.ts';
import type { DashboardListing } from '#contract/records/AtelionRecord.ts';
import { isKnownAsClassic } from '#subjects/workspaces/layout.ts';

/**
 * Whether somebody is signed in, who is the user of the page from then on. The build runs this file by itself and before all others, so
 * the service lists their workspaces while the dashboard loads.
 */
export const isSignedIn: Promise<boolean> = isInApplication ? ask() : Promise.resolve(false);
// Whoever needs it hears of a failure.
isSignedIn.catch(() => {});

let listing: Promise<DashboardListing> | undefined;

/** What was asked ahead, once. */
export function takeListing(): Promise<DashboardListing> | undefined {
  const asked = listing;
  listing = undefined;
  return asked;
}

async function ask(): Promise<boolean> {
  const user = await shell.signedInUser();
  if (!user) return false;
  QZ_UserSession.setUser(user as never);
  // Anybody else goes on to a board. The frames that other windows show of this page list nothing.
  if (isKnownAsClassic() && top === self) listing = QZ_AccountManager.getDashboardListing(QZ_UserSession.getUser(), false);
  listing?.catch(() => {});
  return true;
}
