import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { isInApplication, shell, userAtStart } from '#common/shell.ts';
import type { OpenProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { PublicView } from '#contract/records/SharingRecord.ts';
import { checkWindowKey } from '#subjects/account/window-key.ts';
import { readPublicPage, returnToDoor } from '#subjects/public-page.ts';
import { lastPageOf } from '../canvas/project/last-page.ts';
import { addressPart } from '../canvas/view/address.ts';
import { type Drafts, openDrafts } from '../store/Drafts.ts';
import { firstViewport } from '../store/last-view.ts';
import { type NextProject, takeNext } from '../store/next-project.ts';

interface Asked {
  /** What the key of the window says that it begins with. */
  start: Promise<string>;
  /** Rejects when this window may not open the project. */
  project: Promise<OpenProjectRecord>;
  drafts: Promise<Drafts | null>;
  lacksDrafts: boolean;
  /** The kinds of components that the page will show at once, where that is known. */
  kinds: readonly string[];
}

/**
 * What the window is opened for. The build runs this file by itself and before all others, so the service answers while they load.
 * Resolves once the question is on its way, with nothing for a window that shows no project of the service.
 */
export const askedAhead: Promise<Asked | undefined> = isInApplication ? ask() : Promise.resolve(undefined);
// The code that needs the answer hears of a failure.
askedAhead.catch(() => {});

/** What the browser of a visitor shows; undefined in the application. */
export const visitedAhead = isInApplication ? undefined : visit();

function visit(): { readonly view: PublicView; readonly project: Promise<OpenProjectRecord> } | undefined {
  const view = readPublicPage<PublicView>();
  if (!view) return undefined;
  const page = addressPart('page') ?? new URLSearchParams(location.search).get('pageid') ?? '';
  const project = QZ_ProjectManager.getProjectInfoData(view.company, view.id, page, true);
  project.catch(returnToDoor);
  return { view, project };
}

async function ask(): Promise<Asked | undefined> {
  const user = userAtStart ?? (await shell.signedInUser());
  if (user) QZ_UserSession.setUser(user as never);
  const given = new URLSearchParams(location.search);
  if (given.has('file') || given.has('new')) return undefined;
  const id = given.get('project') ?? '';
  const next = takeNext(id);
  if (next && !addressPart('page')) return takeOver(next);
  const start = checkWindowKey();
  const page = addressPart('page') ?? lastPageOf(id);
  const answer = QZ_ProjectManager.getProjectInfoData(given.get('company') ?? '', id, page, true, firstViewport(id, page), true);
  const project = start.then(() => answer);
  const drafts = openDrafts(id);
  for (const asked of [answer, project, drafts]) asked.catch(() => {});
  return { start, project, drafts, lacksDrafts: false, kinds: [] };
}

/** The page before has asked, as the same user and for this window. The key in the address stays good for loading the page again. */
function takeOver({ project, hasDrafts, kinds }: NextProject): Asked {
  const drafts = openDrafts(project.id);
  drafts.catch(() => {});
  return { start: Promise.resolve(''), project: Promise.resolve(project), drafts, lacksDrafts: !hasDrafts, kinds };
}
