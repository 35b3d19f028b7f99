/*
 * Puts together the manager for items that are reviewed: its tables, its HTTP paths and its calls.
 * The calls for design files are thin: the wrapper around each settles the project and the role,
 * and DesignFiles does the work. Calls for comments come from the review module and are merged
 * into the same manager.
 */
import { QZ_DesignFileManager } from '#contract/managers/QZ_DesignFileManager.ts';
import { answer, inProject, inProjectOrPublic, type Manager, signedIn } from '../../base/manager.ts';
import { deleteForGood } from '../projects/trash.ts';
import { DesignFiles, designFileTables } from './DesignFiles.ts';
import { embedCalls, embedPaths, embedTables } from './embeds.ts';
import { markerTables } from './Markers.ts';
import { pdfPaths } from './pdf-files.ts';
import { reviewCalls } from './review.ts';
import { uploadPaths } from './uploads.ts';

/**
 * Members and visitors share one reader, and the flag tells it whom the file is for. Visitors get
 * it without the comments.
 */
const fileCalls = answer(QZ_DesignFileManager, {
  getDesignFile: inProjectOrPublic(
    ({ service }, project) => service.use(DesignFiles).read(project, true),
    (service, project) => service.use(DesignFiles).read(project, false),
  ),
  updateStatus: inProject('Editor', ({ service }, project, { file }) => service.use(DesignFiles).set(project, 'status', file.status)),
  updateOptions: inProject('Editor', ({ service }, project, { file }) => service.use(DesignFiles).set(project, 'options', file.options)),
  updateNotes: inProject('Editor', ({ service }, project, { version: { id, notes } }) =>
    service.use(DesignFiles).setOfVersion(project, id, 'notes', notes),
  ),
  updateVersionTitle: inProject('Editor', ({ service }, project, { version: { id, version } }) =>
    service.use(DesignFiles).setOfVersion(project, id, 'version', version),
  ),
  updateVersionSortingOrder: signedIn((caller, { versions }) => {
    // The call brings versions and no project, so the first version names the file and the role is
    // checked here. An empty list gives an empty id.
    const project = caller.project(versions[0]?.designfileid ?? '', 'Editor');
    const ids = versions.map(({ id }) => id);
    return caller.service.use(DesignFiles).sort(project, ids);
  }),
  updateMasterVersion: inProject('Editor', ({ service }, project, { version }) => {
    // The version is looked up in this project before it becomes the master, so a version of
    // another file cannot be chosen.
    const designs = service.use(DesignFiles);
    return designs.set(project, 'masterfileid', designs.version(project, version.id).id);
  }),
  deleteVersion: inProject('Editor', ({ service }, project, { version }) => service.use(DesignFiles).deleteVersion(project, version.id)),
  deleteProject: inProject('Admin', deleteForGood, { evenInTrash: true }),
});

/** The items of a workspace that are reviewed, not drawn: uploaded files, and embeds. */
export default {
  tables: { ...designFileTables, ...markerTables, ...embedTables },
  paths: { ...uploadPaths, ...embedPaths, ...pdfPaths },
  calls: { QZ_DesignFileManager: { ...fileCalls, ...reviewCalls }, QZ_DesignEmbedManager: embedCalls },
} satisfies Manager;
