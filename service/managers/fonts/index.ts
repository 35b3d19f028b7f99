/*
 * Serves web fonts from two sources, the shelf of the service and an outside directory, and keeps
 * the fonts that editors upload to a project. The list of families comes from the directory, and
 * from the shelf only where no directory is set. Faces and style sheets go the other way round and
 * ask the shelf first.
 */
import { randomUUID } from 'node:crypto';
import { QZ_FontManager } from '#contract/managers/QZ_FontManager.ts';
import { projectId, text } from '#contract/shapes.ts';
import { directoryPath, facesPath, largestFont, noFont, stylesPath, type WebFace } from '#contract/web-fonts.ts';
import { answer, anybody, formPath, inProject, type Manager, uploadPath } from '../../base/manager.ts';
import { sendPublic } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { projectFolder } from '../../store/Files.ts';
import { OutsideDirectory } from './OutsideDirectory.ts';
import { listShelf, readShelfFile, ruleOf, shelfFaces } from './shelf.ts';

/** The directory of web fonts, and the fonts that users upload to a project. */
export default {
  calls: {
    QZ_FontManager: answer(QZ_FontManager, {
      deleteCustomFont: inProject('Editor', ({ service }, project, { font }) =>
        service.files.deleteFolder(`${projectFolder(project)}/fonts/${font.id}`),
      ),
    }),
  },

  paths: {
    [`GET /${directoryPath}`]: formPath(
      {},
      anybody(async (service) => ({ items: (await service.use(OutsideDirectory).list()) ?? (await listShelf()) })),
    ),

    [`GET /${facesPath}`]: formPath(
      { family: text },
      anybody(async (service, { family }) => ({ faces: await facesOf(service, family) })),
    ),

    [`GET /${stylesPath}`]: formPath(
      { family: text },
      anybody(async (service, { family, reply }) => {
        const faces = await facesOf(service, family);
        // For an unknown family `sendPublic` gets undefined instead of an empty style sheet.
        return sendPublic(reply, 'text/css', faces.length > 0 ? faces.map((face) => ruleOf(family, face)).join('\n') : undefined);
      }),
    ),

    'GET /webfonts/files/:font/:file': formPath(
      { font: text, file: text },
      anybody(async (_service, { font, file, reply }) => sendPublic(reply, 'font/woff2', await readShelfFile(font, file))),
    ),

    /** Answers the id of the font, under which it lies in the project's folder. */
    'POST /uploadfont': uploadPath(
      { project: projectId },
      inProject('Editor', ({ service, user }, project, { file }) => {
        if (!file.type.startsWith('font/')) throw new Refusal(noFont);
        const id = randomUUID();
        // `deleteCustomFont` removes the folder `fonts/<id>`, so both paths must change together.
        // The fresh id gives a second upload of the same font its own folder.
        service.files.keep(`${projectFolder(project)}/fonts/${id}/font`, file, user);
        return id;
      }),
      largestFont,
    ),
  },
} satisfies Manager;

/**
 * Only undefined from the shelf, its answer for a family it lacks, leads to the directory; an
 * empty list would not. The handlers above may use this constant because they run after the module
 * has loaded.
 */
const facesOf = async (service: Service, family: string): Promise<WebFace[]> =>
  (await shelfFaces(family, `${service.url}webfonts/files/`)) ?? service.use(OutsideDirectory).faces(family);
