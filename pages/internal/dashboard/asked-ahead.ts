import { QZ_AccountManager, QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { isInApplication, shell, userAtStart } from '#common/shell.ts';
import type { DashboardListing } from '#contract/records/AtelionRecord.ts';
import type { LandingRecord } from '#contract/records/LandingRecord.ts';
import { isKnownAsClassic } from '#subjects/workspaces/layout.ts';

const asked: { listing?: Promise<DashboardListing>; landing?: Promise<LandingRecord> } = {};

/**
 * Whether somebody is signed in, who is the user of the page from then on. The build runs this file by itself and before all others, so
 * the service says where they go on, or lists their workspaces, while the dashboard loads.
 */
export const isSignedIn: Promise<boolean> = isInApplication ? ask() : Promise.resolve(false);
// The code that needs the answer hears of a failure.
isSignedIn.catch(() => {});

/** Takes the answer to what was asked ahead, once. */
export function takeAsked<Name extends keyof typeof asked>(name: Name): (typeof asked)[Name] {
  const answer = asked[name];
  delete asked[name];
  return answer;
}

/** What was asked without a connection is asked anew. */
export function forgetAsked(): void {
  delete asked.listing;
  delete asked.landing;
}

async function ask(): Promise<boolean> {
  const user = userAtStart ?? (await shell.signedInUser());
  if (!user) return false;
  QZ_UserSession.setUser(user as never);
  // The frames that other windows show of this page need neither.
  if (top !== self) return true;
  const given = QZ_UserSession.getUser();
  asked.landing = QZ_DerezManager.getWorkspaceLanding(given);
  // Anybody else goes on to a board.
  if (isKnownAsClassic()) asked.listing = QZ_AccountManager.getDashboardListing(given, false);
  for (const answer of Object.values(asked)) answer.catch(() => {});
  return true;
}
