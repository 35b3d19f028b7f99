/*
 * Serves the image library of a project from two stores: rows in the table images, and files under
 * the folder of the project. Listing and renaming touch the rows alone, deleting takes the row and
 * then its files. The column hasSizes ties this to MissingSizes: rows from before that column
 * start at 0 and wait for tidy to begin the work, while addToLibrary writes 1 at once.
 */
import { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { answer, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder } from '../../store/Files.ts';
import { listLibrary, pictureFilesOf } from './library.ts';
import { MissingSizes } from './MissingSizes.ts';
import { outsidePictures } from './outside.ts';
import { pictureSearch } from './search.ts';

/** The image libraries of projects. Pictures arrive by the upload in `../projects/files.ts`. */
export default {
  tables: {
    images: `
      CREATE TABLE images (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        id TEXT NOT NULL,
        name TEXT NOT NULL,
        creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
        createDate INTEGER NOT NULL,
        width INTEGER NOT NULL,
        height INTEGER NOT NULL,
        type TEXT NOT NULL,
        PRIMARY KEY (projectid, id)
      )`,
    'pictures have smaller sizes': `
      ALTER TABLE images ADD hasSizes INTEGER NOT NULL DEFAULT 0;
      CREATE INDEX imagesWithoutSizes ON images (createDate) WHERE hasSizes = 0 AND type = 'image';`,
    'pictures are found by their ids, in whatever project': 'CREATE INDEX imagesById ON images (id);',
  },

  paths: { ...outsidePictures, ...pictureSearch },

  calls: {
    QZ_ImageManager: answer(QZ_ImageManager, {
      list: inProject('Reviewer', ({ service }, project) => listLibrary(service, project)),
      renameImage: inProject('Editor', ({ service }, project, { image }) => {
        service.database.run('UPDATE images SET name = ? WHERE projectid = ? AND id = ?', image.name, project.id, image.id);
      }),
      deleteImage: inProject(
        'Editor',
        ({ service }, project, { image }) => {
          // The row decides: an id that this project does not hold ends here, before any file is
          // touched.
          if (!service.database.run('DELETE FROM images WHERE projectid = ? AND id = ?', project.id, image.id)) return;
          for (const name of pictureFilesOf(image.id)) service.files.delete(`${projectFolder(project)}/${name}`);
        },
        { needs: 'canDeleteImage' },
      ),
      downloadImageGenUI: signedIn(async (_caller, { url }) => {
        const { type, body } = await fetchOutside(url, { largest: 25 * 2 ** 20, accept: 'image/*' });
        // A host may write "Image/PNG; q=1", which becomes "image/png"; without any type an empty
        // string remains, and the next line refuses it.
        const [mimeType = ''] = type.toLowerCase().split(';');
        if (!mimeType.startsWith('image/')) throw new Refusal('This address holds no picture.');
        return { data: body.toString('base64'), mimeType };
      }),
    }),
  },

  // This returns at once, since makeSoon waits 20 seconds on a timer that does not keep the
  // process alive.
  tidy: (service) => service.use(MissingSizes).makeSoon(),

  copyProject: ({ database }, from, to) => database.copyRows('images', from.id, to.id),
} satisfies Manager;
