/*
 * Takes uploaded design files and the pictures that belong to them. New items and new versions
 * both run through `addVersion`, which checks the file, draws a small picture where it can, and
 * stores item, version and file in one transaction. The other two paths store a picture drawn from
 * an upload, under a path made from a version or a marker.
 */
import { randomUUID } from 'node:crypto';
import { cutText } from '#contract/cut-text.ts';
import { faultsOf, getCategoryByMimeType, largestDesignFile } from '#contract/records/DesignFileRecord.ts';
import { longestTitle, type ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { id, projectId, spaceId } from '#contract/shapes.ts';
import type { Caller } from '../../base/Caller.ts';
import { inProject, type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';
import { DesignFiles, thumbnailPath, versionPath } from './DesignFiles.ts';
import { framePath, Markers } from './Markers.ts';
import { makeSmallPicture, smallType } from './pictures.ts';
import { checkAuthor } from './review.ts';

export const uploadPaths: Manager['paths'] = {
  /** Both answer the item's id and the new version's. */
  'POST /designfileupload': uploadPath(
    { spaceid: spaceId },
    signedIn((caller, { spaceid, file }) => {
      // Asked before any work on the file, and again when the item is created, because drawing the
      // picture takes time in between.
      caller.place(spaceid);
      // Only the last ending goes: `home.final.png` becomes `home.final`, while `.png` leaves
      // nothing and becomes `Untitled`.
      const title = cutText(file.name.replace(/\.\w+$/, '').trim(), longestTitle) || 'Untitled';
      return addVersion(caller, file, undefined, (category) => {
        const item = { id: randomUUID(), title, projectType: 'designfile', drawingType: '', category };
        return caller.service.projects.create(caller.user, item, caller.place(spaceid));
      });
    }),
    largestDesignFile,
  ),

  'POST /designversionupload': uploadPath(
    { designfileid: projectId },
    inProject('Editor', (caller, { id, projectType, category }, { file }) => {
      if (projectType !== 'designfile') throw new Refusal('This is no design file.');
      // The project is fetched anew inside the transaction, so the role counts as it is then, not
      // as it was when the upload began.
      return addVersion(caller, file, category, () => caller.project(id, 'Editor'));
    }),
    largestDesignFile,
  ),

  /** The service cannot draw a video or a PDF: the window that uploads one brings its picture. */
  'POST /designposterupload': uploadPath(
    { designfileid: projectId, versionid: id },
    inProject('Editor', async ({ service, user }, project, { versionid, file }) => {
      const designs = service.use(DesignFiles);
      const path = `${projectFolder(project)}/${thumbnailPath(designs.version(project, versionid).id)}`;
      await service.files.save(path, smallType, (await makeSmallPicture(user, file.location)).content);
      return designs.noteChange(project);
    }),
    largestDesignFile,
  ),

  /** What a video shows at the second of a comment. */
  'POST /designframeupload': uploadPath(
    { designfileid: projectId, markerid: id },
    inProject('Reviewer', async (caller, project, { markerid, file }) => {
      const { service } = caller;
      // No role is passed, so only the author of the marker's first message may set its picture,
      // not even an Editor.
      checkAuthor(caller, project, service.use(Markers).get(project, markerid).messages[0]);
      await service.files.save(framePath(project, markerid), smallType, (await makeSmallPicture(caller.user, file.location)).content);
      return 'success';
    }),
    largestDesignFile,
  ),
};

/** The item is asked for when the file has been read, which takes time. */
async function addVersion(caller: Caller, file: ReceivedFile, category: string | undefined, item: (category: string) => ProjectRecord) {
  const { service, user } = caller;
  const filetype = aliases[file.type] ?? file.type;
  // The type is checked after the alias is applied, so `image/apng` is judged and stored as
  // `image/png`. Of several faults only the first is told.
  const [fault] = Object.values(faultsOf({ type: filetype, size: file.size }, category));
  if (fault) throw new Refusal(fault);
  // `image/png` gets a picture, but `image/svg+xml`, videos and PDFs do not; their width and
  // height are stored as 0.
  const small = /^image\/(?!svg)/.test(filetype) ? await makeSmallPicture(user, file.location) : undefined;
  const version = { id: randomUUID(), filetype, width: small?.width ?? 0, height: small?.height ?? 0 };
  const designs = service.use(DesignFiles);
  // The callback awaits nothing, so drawing has to come before it and saving the thumbnail after
  // it. A throw inside takes back the rows of item and version together.
  const project = service.database.transaction(() => {
    const project = item(getCategoryByMimeType(filetype) ?? '');
    designs.addVersion(project, version);
    service.files.keep(`${projectFolder(project)}/${versionPath(version.id)}`, { ...file, type: filetype }, user);
    return project;
  });
  // The path needs the project, which for a new item exists only once the transaction has run.
  if (small) await service.files.save(`${projectFolder(project)}/${thumbnailPath(version.id)}`, smallType, small.content);
  designs.noteChange(project);
  return { designfileid: project.id, versionid: version.id };
}

/** What the content of a supported file is sometimes taken for. */
const aliases: Record<string, string> = { 'image/apng': 'image/png', 'video/x-m4v': 'video/mp4', 'application/ogg': 'video/ogg' };
