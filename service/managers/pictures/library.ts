import { type ImageRecord, trackFileOf, withoutEnding } from '#contract/records/ImageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import type { Service } from '../../Service.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';
import { examinePicture, writeSizes } from './sizes.ts';

/** Keeps an upload in the image library of a project. A picture that cannot be read to its end is refused, and nothing of it stays. */
export async function addToLibrary(
  caller: Caller,
  projectId: string,
  id: string,
  name: string,
  file: ReceivedFile,
  isPicture: boolean,
): Promise<void> {
  const examined = isPicture ? await withPicture(caller.user, () => examinePicture(file)) : undefined;
  const { files, database } = caller.service;
  const putSizes = examined && (await writeSizes(files, examined.sizes));
  // Reading takes time, in which the project may have moved or gone.
  const folder = `${projectFolder(caller.project(projectId, 'Editor'))}/images`;
  database.transaction(() => {
    files.keep(`${folder}/${id}`, file, caller.user);
    putSizes?.(folder, id);
    database.run(
      'INSERT OR REPLACE INTO images (projectid, id, name, creator, createDate, width, height, type, hasSizes) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 1)',
      projectId,
      id,
      name,
      caller.user.username,
      Date.now(),
      examined?.width ?? 0,
      examined?.height ?? 0,
      isPicture ? 'image' : typeOf(file),
    );
  });
}

/** The paths of a picture, its smaller sizes and what the pointer did in a recording, in the folder of a project. */
export const pictureFilesOf = (id: string): string[] => [
  `images/${id}`,
  `images/middle/${id}`,
  ...new Set([id, withoutEnding(id)].map((name) => `images/thumbnails/${name}`)),
  ...(withoutEnding(id) === id ? [] : [`images/${trackFileOf(id)}`]),
];

/** The newest first. */
export function listLibrary({ database }: Service, project: ProjectRecord): ImageRecord[] {
  const rows = database.all<Omit<ImageRecord, 'createDate'> & { createDate: number }>(
    `SELECT projectid, id, name, coalesce(creator, '') AS creator, createDate, width, height, type
     FROM images WHERE projectid = ? ORDER BY rowid DESC`,
    project.id,
  );
  return rows.map((row) => ({ ...row, clientid: project.company, createDate: new Date(row.createDate) }));
}

const typeOf = ({ type }: ReceivedFile) => /^(audio|video|model)\/|\/(pdf)$/.exec(type)?.slice(1).join('') ?? 'file';
