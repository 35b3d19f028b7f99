import { setImmediate as letOthersIn } from 'node:timers/promises';
import { type NewPage, QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { largestPage, type OpenPageRecord } from '#contract/records/PageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { askerNetwork } from '../../base/asker.ts';
import { Beside } from '../../base/Beside.ts';
import type { Caller } from '../../base/Caller.ts';
import { smallText } from '../../base/Gate.ts';
import { TooTangled } from '../../base/in-time.ts';
import { answer, countingGrowth, inProject, inProjectOrPublic, type Manager } from '../../base/manager.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { isWithoutWhole } from '../../rooms/EditLog.ts';
import type { Service } from '../../Service.ts';
import { projectFolder } from '../../store/Files.ts';
import { longestPlain, type PackedText } from '../../store/Pages.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';
import { Revisions } from '../../store/Revisions.ts';
import { Trash } from '../../store/Trash.ts';
import { showPageToVisitors } from '../pins/show-to-visitors.ts';
import { checkPage } from '../sharing/site-map.ts';
import { VoteGuard } from '../votes/VoteGuard.ts';
import { toSend, withText } from './with-text.ts';

const ofSiteMap = { needs: 'canChangeSiteMap' } as const;
const ofHistory = { needs: 'canDeleteRevision' } as const;

/** The pages of projects, and their trash. */
export default {
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      getPageData: inProjectOrPublic(
        (caller, project, { eid, revisionId, takesCompressed, takesPatches }) =>
          openPage(caller, project, eid, takesPatches || revisionId !== null, () =>
            toSend(caller, readPageToOpen(caller, project, eid, revisionId), takesCompressed),
          ),
        (service, project, { eid, takesCompressed }) => readPageForVisitors(service, project, eid, takesCompressed),
      ),
      savePage: countingGrowth(
        inProject('Editor', (caller, before, { page }) => {
          checkPage(caller.service, before, page.eid);
          const savePacked = (compressedData: string) => savePackedPage(caller, before, page, compressedData);
          return withText(caller, page, (text) => savePage(caller, before, page, text), savePacked);
        }),
      ),
      createPageScreenshotChrome: inProject('Editor', () => {
        throw new Refusal('This service cannot draw pages.');
      }),
      getOrphanedPages: inProjectOrPublic(
        ({ service }, project, { pageIds }) => service.pages.listOrphaned(project, pageIds),
        () => [],
      ),

      deletePage: inProject(
        'Editor',
        ({ service, user }, project, { page }) => service.pages.delete(project, page.eid, user.username, page.name),
        ofSiteMap,
      ),
      restorePage: inProject('Editor', ({ service }, project, { page }) => service.pages.restore(project, page.eid), ofSiteMap),
      // The text of a deleted page is an earlier state of the project.
      listDeletedPages: inProject('Reviewer', ({ service }, project) => {
        if (project.sharePerm?.canPreviewRevision !== false) return service.pages.listDeleted(project);
        return project.permissionType === 'Reviewer' ? [] : service.pages.listDeleted(project, 0);
      }),
      deletePageForever: inProject('Editor', ({ service }, project, { page }) => deleteForever(service, project, [page]), ofHistory),
      emptyPageTrash: inProject('Editor', ({ service }, project, { pages }) => deleteForever(service, project, pages), ofHistory),
    }),
  },

  copyProject: ({ pages }, from, to) => pages.copy(from, to),
} satisfies Manager;

async function savePage(caller: Caller, before: ProjectRecord, page: NewPage, text: string): Promise<Date | null> {
  const place = { project: before, pageid: page.eid, username: caller.user.username };
  const data = await caller.service.use(VoteGuard).withoutForged(place, text);
  return store(caller, before, { ...page, data }, Buffer.byteLength(data));
}

/** A very long text is read and mended beside, and stored as it came: unpacked, it would hold up the others, and take several times its size. */
async function savePackedPage(caller: Caller, before: ProjectRecord, page: NewPage, sent: string): Promise<Date | null> {
  const { service, user } = caller;
  const [beside, votes] = [service.use(Beside), service.use(VoteGuard)];
  const { size, ballots, isBroken } = await beside.run('readPackedPage', sent).catch(tellOfMemory);
  const place = { project: before, pageid: page.eid, username: user.username };
  const mends = await votes.mendsFor(place, ballots);
  const isWhole = mends.length === 0 && !isBroken;
  const compressedData = isWhole ? sent : await beside.run('mendPackedPage', { text: sent, mends }).catch(tellOfMemory);
  if (isWhole) votes.remember(place, compressedData, ballots);
  return store(caller, before, page, size, { compressedData, size });
}

function store(caller: Caller, before: ProjectRecord, page: NewPage, size: number, packed?: PackedText): Date | null {
  const { service, user } = caller;
  const { rooms, pages } = service;
  makeRoom(caller, before, size - pages.sizeOf(before, page.eid));
  // The right may have ended meanwhile.
  const project = caller.project(before.id, 'Editor');
  checkPage(service, project, page.eid);
  const write = () => pages.save(project, page, user.username, packed);
  const isSaved = rooms.save(caller, project.id, page.eid, page.position, write);
  return isSaved ? pages.dateOf(project, page.eid) : null;
}

/**
 * On a service of many, all pages of a project are together no larger than the largest page: while a longer one is copied or exported,
 * nobody would get an answer. Edits have half as much again, so that nobody is stopped in the middle of a sentence.
 */
export function makeRoom(caller: Caller, project: ProjectRecord, growth: number): void {
  const { pages, gate, folder } = caller.service;
  if (!publicAddress || growth <= 0) return;
  if (pages.sizeOf(project) + growth > (growth > smallText ? 1 : 1.5) * largestPage)
    throw new Refusal('This project is too large for the service. Empty its trash, or go on in another project.');
  gate.keepRoomForText(folder, caller, growth);
}

/**
 * Reads a page in its turn. Windows of older versions would pass over the edits that lack their whole text, and save the page without them:
 * for those it is saved before.
 */
export async function openPage(
  { service, user }: Caller,
  project: ProjectRecord,
  eid: string,
  takesPatches: boolean | undefined,
  read: () => Promise<OpenPageRecord | null>,
): Promise<OpenPageRecord | null> {
  const lacksWholes = () => !takesPatches && service.edits.unsaved(project.id, eid).edits.some(isWithoutWhole);
  // Somebody who goes on writing may be ahead of the saved text again.
  for (let tries = 0; tries < 3 && lacksWholes(); tries++) await service.rooms.finishWork(project.id);
  return readInTurn(service, project, eid, user.username, async () => {
    if (lacksWholes()) throw new Refusal(newerEdits);
    await packIfLong(service, project, eid);
    return read();
  });
}

/** One that came as a part of an import, or was stored before such pages were packed. */
async function packIfLong(service: Service, project: ProjectRecord, eid: string): Promise<void> {
  const { pages, database } = service;
  if (pages.sizeOfPlain(project, eid) <= longestPlain) return;
  const packing = service.use(Beside).run('packStoredPage', { path: database.path, projectid: project.id, eid });
  const packed = await packing.catch(tellOfMemory);
  if (packed) pages.pack(project, eid, packed);
}

/** What becomes of a text that its reader had no memory for. */
export function tellOfMemory(error: unknown): never {
  throw error instanceof TooTangled ? new Refusal('This page takes more memory than the service has. Please try again later.') : error;
}

const newerEdits = 'Somebody has written here in a newer version of Quazel, and it is not saved yet. Try again later, or update yours.';

/** Opens a page with what its editors have done since it was saved, or as it was in a revision. */
export function readPageToOpen(
  caller: Caller,
  project: ProjectRecord,
  eid: string,
  revisionId: string | null = null,
): OpenPageRecord | null {
  const { service } = caller;
  const { pages } = service;
  if (revisionId !== null) caller.project(project.id, 'Reviewer', { needs: 'canPreviewRevision' });
  const page = pages.find(project, eid);
  const revision = revisionId === null ? null : service.use(Revisions).find(project, { id: revisionId, pageid: eid });
  if (revision === undefined) return null;
  // Somebody may vote on it soon, and that is checked at once. A text that cannot be read is refused then.
  const votes = service.use(VoteGuard);
  if (page && !revision) votes.readAhead({ project, pageid: eid }, page).catch(() => {});
  const unsaved = service.edits.unsaved(project.id, eid);
  if (!page && !revision && unsaved.edits.length === 0) return null;
  const [writer] = unsaved.edits.at(-1)?.writer.split(/\/(?=[^/]*$)/) ?? [pages.writerOf(project, eid)];
  const unsavedPage = { eid, name: '', projectid: project.id, clientid: project.company, data: '' };
  const record = {
    ...unsavedPage,
    updateDate: new Date(0),
    deletedBy: null,
    deleteDate: null,
    ...page,
    updatedBy: writer,
    unsaved,
  };
  if (!revision) return record;
  const { createDate, ...text } = revision;
  return { ...record, ...text, updateDate: new Date(createDate), unsaved: { ...unsaved, edits: [] } };
}

export const readPageForVisitors = (
  service: Service,
  project: VisitedProject,
  eid: string,
  takesCompressed?: boolean,
): Promise<OpenPageRecord | null> =>
  readInTurn(service, project, eid, askerNetwork(), () => showPageToVisitors(service, project, eid, takesCompressed));

/** In bytes: of longer pages few are read at once, and of the longest one, as each takes several times its size until it is on its way. */
const [long, longest] = [2 ** 22, 2 ** 26] as const;
const [inFewTurns, inOneTurn] = [inTurns(4, 1000), inTurns(1, 1000)];

/** Whoever asks for many long pages at once waits behind all others. */
export function readInTurn<Page>(
  { pages, edits }: Service,
  project: ProjectRecord,
  eid: string,
  asker: string,
  read: () => Promise<Page>,
): Promise<Page> {
  const size = pages.sizeOf(project, eid) + edits.unsavedSize(project.id, eid);
  if (size < long) return read();
  if (size < longest) return inFewTurns(read, asker);
  return inOneTurn(async () => {
    const page = await read();
    // Only then its text is free, and the memory may not hold a second one.
    await letOthersIn();
    return page;
  }, asker);
}

/** Deletes pages with their pictures, attachments and pins; triggers remove what other tables hold of them. */
function deleteForever(service: Service, project: ProjectRecord, pages: { eid: string }[]): void {
  const eids = pages.map(({ eid }) => eid);
  for (const eid of service.pages.deleteForever(project, eids)) {
    service.files.deleteFolder(`${projectFolder(project)}/pages/${eid}`);
    service.use(Trash).deletePins(project, eid);
  }
}
