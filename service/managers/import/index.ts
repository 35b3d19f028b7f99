/*
 * Takes an uploaded project whose file is JSON followed directly by the bytes of its pictures. The
 * JSON is read and checked first, then each picture is cut out into a file of its own, then
 * `bringTexts` adapts the texts and `storeProject` stores everything. The right to the space is
 * asked anew before each of these two steps, and the cut files are removed at the end whatever
 * happens.
 */
import { createReadStream, createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { text as textOf } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { z } from 'zod';
import { type ImportedProject, importedProject } from '#contract/project-import.ts';
import { id, spaceId, text } from '#contract/shapes.ts';
import type { Caller } from '../../base/Caller.ts';
import { type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { parseJSON } from '../../base/parse-json.ts';
import { examine, largestBody } from '../../base/requests.ts';
import { checkShape } from '../../base/rights.ts';
import { Refusal } from '../../Refusal.ts';
import type { ReceivedFile } from '../../store/Files.ts';
import { MissingSizes } from '../pictures/MissingSizes.ts';
import { bringTexts } from './bring-texts.ts';
import { storeProject } from './store-project.ts';

/**
 * Form fields arrive as text, so the length is turned into a number. It is also the offset at
 * which the first picture begins.
 */
const fields = {
  pid: id,
  dtype: z.enum(['wireframe', 'flow', 'designer', 'doc', 'mindcove']),
  title: text,
  spaceId,
  /** How many bytes of the file are its JSON. */
  length: z.coerce.number().int().positive().max(largestBody.signedIn, 'This project is too large for the service.'),
};

/** A project from a project file, which the application has unpacked: no password comes here. */
export default {
  paths: {
    'POST /projectimport': uploadPath(
      fields,
      signedIn(async (caller, { pid, dtype, title, spaceId, length, file }) => {
        // The result is not used here: the right is asked before any work goes into the file.
        placeOf(caller, spaceId);
        const content = await readContent(file, length);
        const received: ReceivedFile[] = [];
        try {
          let start = length;
          // The files lie one after another in the order of the list. An empty one has no bytes to
          // cut, and its `end` would lie before its `start`.
          for (const { name, size } of content.files.filter(({ size }) => size > 0)) {
            const part = { name, size, type: '', location: caller.service.files.incoming() };
            // Noted before anything is written, so that a part broken off halfway is removed as
            // well.
            received.push(part);
            // `end` is inclusive: after 100 bytes of JSON a picture of 50 bytes takes 100 to 149,
            // and the next begins at 150.
            await pipeline(
              createReadStream(file.location, { start, end: start + size - 1 }),
              createWriteStream(part.location, { flush: true }),
            );
            // The type comes from the written bytes, as the list of files is read only for name
            // and size.
            part.type = (await examine(part.location)).type;
            start += size;
          }
          const project = { id: pid, title, projectType: 'uidrawing', drawingType: dtype };
          const texts = await bringTexts(caller, pid, placeOf(caller, spaceId), content, received);
          // The right may have ended while the files were written.
          storeProject(caller, project, placeOf(caller, spaceId), content, received, texts);
          caller.service.use(MissingSizes).makeSoon();
          return 'success';
        } finally {
          // With `force` a part that is no longer at its place, or was never written, is not an
          // error.
          await Promise.all(received.map(({ location }) => rm(location, { force: true })));
        }
      }),
      2 ** 30,
    ),
  },
} satisfies Manager;

/**
 * The word default stands for no space, and `bringTexts` then takes the company of the user.
 */
const placeOf = (caller: Caller, spaceId: string) => (spaceId === 'default' ? undefined : caller.space(spaceId, 'Editor'));

/**
 * Reads only the JSON at the front. A text that cannot be parsed becomes null and goes through the
 * same check as a wrong shape.
 */
async function readContent({ location, size }: ReceivedFile, length: number): Promise<ImportedProject> {
  const content = checkShape(
    importedProject,
    await textOf(createReadStream(location, { end: length - 1 }))
      .then(parseJSON)
      .catch(() => null),
  );
  // JSON and pictures must fill the file exactly: 100 bytes of JSON with files of 50 and 30 need
  // 180. Otherwise the offsets computed from these sizes would cut in the wrong places.
  if (content.files.reduce((total, file) => total + file.size, length) !== size) throw new Refusal('The project did not arrive whole.');
  return content;
}
