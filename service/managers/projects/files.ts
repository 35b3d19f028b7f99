import { z } from 'zod';
import { id, projectId, spaceId, text } from '#contract/shapes.ts';
import { largestSkillIcon, skillIconFolders } from '#contract/skills.ts';
import { formPath, inProject, inProjectOrPublic, inSpace, type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { sendFile } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { passingFile, projectFolder, spaceFolder } from '../../store/Files.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';
import { addToLibrary } from '../pictures/library.ts';

const mark = z.stringbool().optional();
/** The ending of a file name, without its dot. */
const ending = z
  .string()
  .regex(/^\w{1,16}$/)
  .optional();

/** Files come as forms, because a manager call carries none. */
export default {
  paths: {
    /**
     * A picture of a project, or with "ext" another file; with a "filename" it joins the library.
     * With "pagepicture" it is the picture of the page whose id is "uid", with "thumbnail" that of a video. With "screenshot2wireframe"
     * the assistant is to see it, whom reviewers ask too, and it is gone after a day. An icon of a skill belongs to no project.
     */
    'POST /upload': uploadPath(
      {
        project: projectId,
        uid: id,
        mime: text.default(''),
        filename: text.optional(),
        pagepicture: mark,
        thumbnail: mark,
        ext: ending,
        screenshot2wireframe: mark,
        recipeicon: mark,
        skillicon: mark,
      },
      inProject('Reviewer', async (caller, project, { uid, mime, filename, pagepicture, thumbnail, ext, file, ...marks }) => {
        const { service, user } = caller;
        const { screenshot2wireframe, recipeicon, skillicon } = marks;
        if (recipeicon || skillicon) {
          const path = `${skillIconFolders[recipeicon ? 'recipeicon' : 'skillicon']}/${uid}`;
          if (!file.type.startsWith('image/') || file.size > largestSkillIcon || service.files.find(path)) throw new Refusal('invalid');
          service.files.keep(path, file, user);
          return 'success';
        }
        if (screenshot2wireframe) {
          if (!file.type.startsWith('image/')) throw new Refusal('invalid');
          service.files.keep(passingFile(uid), file, user);
          return 'success';
        }
        caller.project(project.id, 'Editor');
        if (!pagepicture) caller.project(project.id, 'Editor', { needs: 'canUploadImage' });
        if ((pagepicture || thumbnail || (!ext && mime.startsWith('image/'))) && !file.type.startsWith('image/'))
          throw new Refusal('invalid');
        // The name ending tells pages that a picture is its own thumbnail.
        const id = uid + (ext ? `.${ext}` : file.type === 'image/svg+xml' ? '.svg' : '');
        const name = pagepicture ? `pages/${uid}/image/${uid}.png` : `images/${thumbnail ? 'thumbnails/' : ''}${id}`;
        if (filename && !pagepicture) await addToLibrary(caller, project.id, id, filename, file, !ext && file.type.startsWith('image/'));
        else service.files.keep(`${projectFolder(project)}/${name}`, file, user);
        if (pagepicture) service.pages.notePicture(project, uid);
        return 'success';
      }),
    ),

    /** The same picture for the assistant of a project that is not there yet. */
    'POST /startupload': uploadPath(
      { uid: id },
      signedIn(({ service, user }, { uid, file }) => {
        if (!file.type.startsWith('image/')) throw new Refusal('invalid');
        service.files.keep(passingFile(uid), file, user);
        return 'success';
      }),
    ),

    /** The file of a comment, which reviewers write too. */
    'POST /attach': uploadPath(
      { projectid: projectId, pageid: id, feedbackid: id, ext: text },
      inProject('Reviewer', ({ service, user }, project, { pageid, feedbackid, ext, file }) => {
        const path = `${projectFolder(project)}/pages/${pageid}/feedback/${feedbackid}.${ext.replace(/\W/g, '').slice(0, 16)}`;
        const { uploader = user.username } = service.files.find(path) ?? {};
        if (uploader !== user.username) throw new Refusal('This attachment belongs to somebody else.');
        service.files.keep(path, file, user);
        return 'success';
      }),
    ),

    // The company in an address is not asked: a project keeps its addresses when it changes hands.
    'GET /files/app/lattico/company/:company/projects/:projectId/*': formPath(
      { projectId, '*': text },
      inProjectOrPublic(
        ({ service }, project, { '*': path, reply }) => sendFile(reply, find(service, projectFolder(project), path)),
        (service, project, { '*': path, reply }) =>
          sendFile(reply, isShownInPublic(service, project, path) ? find(service, projectFolder(project), path) : undefined),
      ),
    ),

    'GET /files/app/lattico/company/:company/space/:spaceId/*': formPath(
      { spaceId, '*': text },
      inSpace('Reviewer', ({ service }, space, { '*': path, reply }) => sendFile(reply, find(service, spaceFolder(space), path))),
    ),
  },

  tidy({ files }) {
    const isOld = (path: string) => Date.now() - (files.find(path)?.updateDate ?? 0) > 24 * 60 * 60 * 1000;
    for (const path of files.list('deleted')) if (isOld(path)) files.delete(path);
  },
} satisfies Manager;

/** What has no smaller size is its own: the page scales it. */
const find = ({ files }: Service, folder: string, path: string) =>
  files.find(`${folder}/${path}`) ?? files.find(`${folder}/${path.replace(/\/(thumb(nails?)?|middle)(?=\/[^/]+$)/, '')}`);

/** Pictures, fonts and design files, and what belongs to a page that is not in the trash. */
function isShownInPublic({ pages, database }: Service, project: VisitedProject, path: string): boolean {
  const [folder, eid = '', kind] = path.split('/');
  if (folder === 'powerup') return isPublicPowerup(database, eid);
  if (folder !== 'pages')
    return ['images', 'fonts', 'designs'].includes(folder ?? '') || (folder === 'recordings' && project.enableComments);
  return (kind === 'image' || (kind === 'feedback' && project.enableComments)) && pages.findWithoutText(project, eid) !== null;
}

const isPublicPowerup = (database: Service['database'], id: string) =>
  database.get('SELECT 1 FROM powerups WHERE id = ? AND isPublic', id) !== undefined;
