import { z } from 'zod';
import { id, projectId, text } from '../../contract/shapes.ts';
import { anybody, form, inProject, type Manager, upload } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';
import { projectFolder } from '../store/Files.ts';

/** Files come as forms, because a manager call carries none. */
export default {
  paths: {
    /** A picture or other file of a project; with "pagepicture" the picture of the page whose id is "uid". */
    'POST /upload': upload(
      { project: projectId, uid: id, pagepicture: z.stringbool().optional() },
      inProject('Editor', async ({ service, user }, project, { uid, pagepicture, file }) => {
        // The name ending tells pages that a picture is its own thumbnail.
        const name = pagepicture ? `pages/${uid}/image/${uid}.png` : `images/${uid}${file.type === 'image/svg+xml' ? '.svg' : ''}`;
        service.files.keep(`${projectFolder(project)}/${name}`, file, user);
        if (pagepicture) service.pages.notePicture(project, uid);
        return 'success';
      }),
    ),

    /** The file of a comment, which reviewers write too. */
    'POST /attach': upload(
      { projectid: projectId, pageid: id, feedbackid: id, ext: text },
      inProject('Reviewer', ({ service, user }, project, { pageid, feedbackid, ext, file }) => {
        const path = `${projectFolder(project)}/pages/${pageid}/feedback/${feedbackid}.${ext.replace(/\W/g, '').slice(0, 16)}`;
        const { uploader = user.username } = service.files.find(path) ?? {};
        if (uploader !== user.username) throw new Refusal('This attachment belongs to somebody else.');
        service.files.keep(path, file, user);
        return 'success';
      }),
    ),

    'GET /files/*': form(
      { '*': text },
      anybody(({ files }, { '*': path, request, reply }) => {
        // A thumbnail is the picture itself: the page scales it.
        const file = files.find(path) ?? files.find(path.replace(/\/thumb(nails?)?\//, '/'));
        if (!file) throw new Refusal('There is no such file.', 404);
        const version = `"${file.updateDate}"`;
        reply.header('Cache-Control', 'no-cache').header('ETag', version);
        if (request.headers['if-none-match'] === version) return reply.code(304).send();
        // What a user uploaded never runs with the rights of the service's own pages.
        reply.header('Content-Security-Policy', "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:");
        reply.header('X-Content-Type-Options', 'nosniff');
        return reply.type(file.type).header('Content-Length', file.size).send(file.read());
      }),
    ),
  },
} satisfies Manager;
