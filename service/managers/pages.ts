/*
 * Answers the calls about a project's pages and their trash. Reading asks for the Reviewer role
 * and changing for Editor, and most calls go straight on to service.pages. A save passes through
 * service.rooms first, and a read adds the edits that are not yet saved.
 */
import { QZ_ProjectManager } from '../../contract/managers/QZ_ProjectManager.ts';
import { answer, inProject, type Manager } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';

/** The pages of projects, and their trash. */
export default {
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      getPageData: inProject('Reviewer', ({ service }, project, { eid }) => {
        const page = service.pages.find(project, eid);
        const unsaved = service.edits.unsaved(project.id, eid);
        // A page that has only unsaved edits still counts as there; null needs both to be missing.
        if (!page && unsaved.edits.length === 0) return null;
        const unsavedPage = { eid, name: '', projectid: project.id, clientid: project.company, data: '' };
        // The stored page is spread over the defaults, so they show only where no page is stored:
        // an empty name and data, and an updateDate of 1970.
        return { ...unsavedPage, updateDate: new Date(0), deletedBy: null, deleteDate: null, ...page, unsaved };
      }),
      savePage: inProject('Editor', (caller, project, { page }) => {
        const { rooms, pages } = caller.service;
        const isSaved = rooms.save(caller, project.id, page.eid, page.position, () => pages.save(project, page));
        // Read again after the save, so that the caller gets the date that was stored. Null means
        // that the room did not save.
        return isSaved ? (pages.find(project, page.eid)?.updateDate ?? null) : null;
      }),
      createPageScreenshotChrome: inProject('Editor', () => {
        throw new Refusal('This service cannot draw pages.');
      }),
      getOrphanedPages: inProject('Reviewer', ({ service }, project, { pageIds }) => service.pages.listOrphaned(project, pageIds)),

      deletePage: inProject('Editor', ({ service, user }, project, { page }) => service.pages.delete(project, page.eid, user.username)),
      restorePage: inProject('Editor', ({ service }, project, { page }) => service.pages.restore(project, page.eid)),
      listDeletedPages: inProject('Reviewer', ({ service }, project) => service.pages.listDeleted(project)),
      deletePageForever: inProject('Editor', ({ service }, project, { page }) => service.pages.deleteForever(project, [page.eid])),
      emptyPageTrash: inProject('Editor', ({ service }, project, { pages }) => {
        const eids = pages.map(({ eid }) => eid);
        service.pages.deleteForever(project, eids);
      }),
    }),
  },

  copyProject: ({ pages }, from, to) => pages.copy(from, to),
} satisfies Manager;
