import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type PageOutline, pageOutlineOf } from '#contract/page-outline.ts';
import { isBuiltInLabel } from '#contract/records/LabelRecord.ts';
import type { OpenPageRecord } from '#contract/records/PageRecord.ts';
import type { OpenProjectRecord, ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Beside } from '../../base/Beside.ts';
import { answer, countingGrowth, inProject, inProjectOrPublic, type Manager, signedIn } from '../../base/manager.ts';
import type { Service } from '../../Service.ts';
import { FrameKeys } from '../artifacts/FrameKeys.ts';
import { projectForVisitors } from '../pins/for-visitors.ts';
import { checkSiteMap, readStoredSiteMap } from '../sharing/site-map.ts';
import { openPage, readPageForVisitors, readPageToOpen } from './pages.ts';
import { toSend } from './with-text.ts';

export default {
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      create: signedIn((caller, { project }) => {
        const { spaceId } = project;
        const space = spaceId && spaceId !== 'default' ? caller.space(spaceId, 'Editor') : undefined;
        return caller.service.projects.create(caller.user, project, space);
      }),
      listDefaultProjects: signedIn(({ service, user }, { start, length, search, label }) =>
        service.projects.listDefault(user, start, length, search, label && isBuiltInLabel(label) ? label : 'all'),
      ),
      getProjectInfoData: inProjectOrPublic(
        async (caller, project, { pageId, takesCompressed, view, takesPatches }) => {
          const { service } = caller;
          service.rooms.begin(caller, project);
          const opened = service.projects.open(project);
          const eid = pageWith(opened, pageId);
          const open = async () => toSend(caller, await partOf(service, readPageToOpen(caller, project, eid ?? ''), view), takesCompressed);
          return {
            ...opened,
            frameKey: service.use(FrameKeys).give(project.id, caller),
            isdeleted: service.projects.isInTrash(project),
            unsaved: service.edits.unsaved(project.id, ''),
            takesPictures: true,
            outdatedPictures: service.pages.listOutdatedPictures(project),
            takesCompressed: true,
            ...(eid && { page: await openPage(caller, project, eid, takesPatches, open) }),
          };
        },
        async (service, project, { pageId, takesCompressed }, cookies) => {
          const opened = service.projects.open(project);
          const eid = pageWith(opened, pageId);
          return {
            ...opened,
            data: projectForVisitors(opened.data),
            frameKey: service.use(FrameKeys).give(project.id, undefined, cookies),
            takesPictures: true,
            ...(eid && { page: await readPageForVisitors(service, project, eid, takesCompressed) }),
          };
        },
      ),
      rename: inProject('Editor', ({ service }, project, given) => {
        service.projects.rename(project, given.project.title);
        return 'updated';
      }),
      updateCategory: inProject('Editor', ({ service }, project, { category, packOrder }) =>
        service.projects.setCategory(project, category, packOrder),
      ),
      updateReadonlyProject: inProject('Admin', ({ service }, project) => setLocked(service, project, true)),
      restoreReadonlyProject: inProject('Admin', ({ service }, project) => setLocked(service, project, false)),
      saveNew: countingGrowth(
        inProject('Editor', (caller, project, { project: { data, position } }) => {
          const { rooms, projects, pages, gate, folder } = caller.service;
          gate.keepRoomForText(folder, caller, data.length - projects.open(project).data.length);
          return rooms.save(caller, project.id, '', position, () => {
            checkSiteMap(caller.service, project, data, position);
            projects.save(project, data);
            pages.rename(project, Object.fromEntries(Array.from(readStoredSiteMap(data), ([eid, { name }]) => [eid, name])));
          });
        }),
      ),
    }),
  },
} satisfies Manager;

/** The page that comes along with the project: an empty id asks for the first. */
const pageWith = ({ data }: OpenProjectRecord, pageId: string | undefined): string | undefined =>
  pageId === '' ? readStoredSiteMap(data).keys().next().value : pageId;

async function partOf(
  service: Service,
  page: OpenPageRecord | null,
  view?: Parameters<PageOutline['textWithin']>[0],
): Promise<OpenPageRecord | null> {
  if (page?.compressedData && view) {
    const { compressedData: text, ...others } = page;
    // The whole page comes soon after, or at once where there is no memory for less.
    const data = await service
      .use(Beside)
      .run('partOfPackedPage', { text, view })
      .catch(() => null);
    return data === null ? page : { ...others, data, isPart: true };
  }
  const outline = page && view && pageOutlineOf(page.data);
  return outline ? { ...page, data: outline.textWithin(view), isPart: true } : page;
}

/** A locked project takes no more. */
async function setLocked({ projects, rooms }: Service, project: ProjectRecord, isLocked: boolean): Promise<true> {
  await rooms.changeRights(() => projects.setLocked(project, isLocked));
  return true;
}
