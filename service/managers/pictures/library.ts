import { type ImageRecord, longestSide, pictureRefusals, thumbnailSide, trackOf, withoutEnding } from '#contract/records/ImageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';

/** Keeps an upload in the image library of a project. A picture that cannot be read to its end is refused, and nothing of it stays. */
export async function addToLibrary(
  caller: Caller,
  projectId: string,
  id: string,
  name: string,
  file: ReceivedFile,
  isPicture: boolean,
): Promise<void> {
  const { width = 0, height = 0, thumbnail } = isPicture ? await withPicture(caller.user, () => examine(file)) : {};
  const { files, database } = caller.service;
  // Reading takes time, in which the project may have moved or gone.
  const folder = `${projectFolder(caller.project(projectId, 'Editor'))}/images`;
  files.keep(`${folder}/${id}`, file, caller.user);
  database.run(
    'INSERT OR REPLACE INTO images (projectid, id, name, creator, createDate, width, height, type) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    projectId,
    id,
    name,
    caller.user.username,
    Date.now(),
    width,
    height,
    isPicture ? 'image' : typeOf(file),
  );
  if (thumbnail) await files.save(`${folder}/thumbnails/${id}`, 'image/webp', thumbnail);
}

/** Where an entry, its thumbnail and what the pointer did in a recording lie in the folder of a project. */
export const filesOf = (id: string): string[] => [
  `images/${id}`,
  ...new Set([id, withoutEnding(id)].map((name) => `images/thumbnails/${name}`)),
  ...(withoutEnding(id) === id ? [] : [`images/${trackOf(id)}`]),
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

async function examine({ location, type }: ReceivedFile): Promise<{ width?: number; height?: number; thumbnail?: Buffer }> {
  const { default: sharp } = await import('sharp');
  // A cached file would stay open after it has been moved.
  sharp.cache(false);
  const picture = sharp(location, { failOn: 'error', limitInputPixels: false, autoOrient: true });
  const size = await picture.metadata().then(
    ({ autoOrient }) => autoOrient,
    () => undefined,
  );
  // A vector picture is its own thumbnail, and need not say how large it is.
  if (type === 'image/svg+xml') return size ?? {};
  if (!size) throw new Refusal(pictureRefusals.damaged);
  if (Math.max(size.width, size.height) > longestSide) throw new Refusal(pictureRefusals.huge);
  const small = picture.resize(thumbnailSide, thumbnailSide, { fit: 'inside', withoutEnlargement: true }).webp();
  const thumbnail = await small.toBuffer().catch(() => undefined);
  if (!thumbnail) throw new Refusal(pictureRefusals.damaged);
  return { ...size, thumbnail };
}

const typeOf = ({ type }: ReceivedFile) => /^(audio|video|model)\/|\/(pdf)$/.exec(type)?.slice(1).join('') ?? 'file';
