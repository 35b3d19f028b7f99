import { z } from 'zod';
import { promptPicturePath } from '#contract/prompt-pictures.ts';
import { projectId, text } from '#contract/shapes.ts';
import { anybody, formPath, inProject, type Manager, uploadPath } from '../../base/manager.ts';
import { sendFile } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder } from '../../store/Files.ts';

const keptFor = 24 * 3_600_000;

/** The key of a picture, so long that nobody guesses it. */
const key = z.guid().meta({ examples: ['0f8fad5b-d9cb-469f-a165-70867728950e'] });

/**
 * What a prompt for a coding tool shows: a picture of a design, and the pictures that are used in it. The tool has no login, so whoever
 * has the address reads them, for a day.
 */
export default {
  paths: {
    [`POST /${promptPicturePath}`]: uploadPath(
      { project: projectId, key, images: text.default('') },
      inProject('Editor', ({ service, user }, project, { key, images, file }) => {
        const { files } = service;
        if (!file.type.startsWith('image/')) throw new Refusal('invalid');
        if (files.list(`${promptPicturePath}/${key}`).length > 0) throw new Refusal('This address is taken.');
        files.keep(`${promptPicturePath}/${key}/design.png`, file, user);
        for (const id of new Set(images.split(',').filter((each) => /^[\w-][\w.-]*$/.test(each)))) {
          const from = `${projectFolder(project)}/images/${id}`;
          if (files.find(from)) files.copy(from, `${promptPicturePath}/${key}/${id}`);
        }
        return 'success';
      }),
    ),

    [`GET /files/${promptPicturePath}/:key/:name`]: formPath(
      { key, name: text },
      anybody((service, { key, name, reply }) => sendFile(reply, service.files.find(`${promptPicturePath}/${key}/${name}`))),
    ),
  },

  tidy({ files }) {
    // Copied designs have the date of their picture.
    for (const path of files.list(promptPicturePath))
      if (path.endsWith('/design.png') && Date.now() - (files.find(path)?.updateDate ?? 0) > keptFor)
        files.deleteFolder(path.replace(/\/design\.png$/, ''));
  },
} satisfies Manager;
