import { buffer } from 'node:stream/consumers';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Credits } from '../../ai/Credits.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import type { Caller } from '../../base/Caller.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder } from '../../store/Files.ts';
import { type PixelSize, storePicture } from './pictures.ts';

/** In milliseconds. */
const patience = 300_000;

/** In pixels, of what the model sees. */
const longestSide = 2048;

const words = 'Remove the background of this picture. Keep what it shows exactly as it is. Everything around that is transparent.';

const entryOf = ({ service }: Caller, { id: projectId }: ProjectRecord, id: string) =>
  service.database.get<{ name: string }>('SELECT name FROM images WHERE projectid = ? AND id = ?', projectId, id);

/** One of the project's, as the model sees it, with its name and its own size. */
export async function readOwnPicture(caller: Caller, project: ProjectRecord, id: string): Promise<OwnPicture> {
  const [entry, file] = [entryOf(caller, project, id), caller.service.files.find(`${projectFolder(project)}/images/${id}`)];
  if (!entry || !file) throw new Refusal('This picture is no longer in the project.');
  return withPicture(caller.user, async () => {
    const original = sharp(await buffer(file.read()), { autoOrient: true });
    const { autoOrient: size } = await original.metadata();
    const side = { width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true } as const;
    return { ...size, name: entry.name.replace(/\.\w+$/, ''), picture: await original.resize(side).png().toBuffer() };
  });
}

interface OwnPicture extends PixelSize {
  readonly name: string;
  readonly picture: Uint8Array;
}

/** A model may draw a little more or less than it was given. */
export const hasSameProportions = (one: PixelSize, other: PixelSize): boolean =>
  Math.abs(one.width / one.height / (other.width / other.height) - 1) < 0.02;

/** Keeps a picture of the project without its background as another one, and answers the id of that; nothing where none was cut out. */
export async function keepWithoutBackground(caller: Caller, project: ProjectRecord, id: string, newId: string): Promise<string> {
  const pictures = new Pictures();
  pictures.require();
  const before = await readOwnPicture(caller, project, id);
  if (entryOf(caller, project, newId)) throw new Refusal('There is a picture with this id already.');
  const signal = AbortSignal.timeout(patience);
  const drawn = await caller.service
    .use(Credits)
    .spend(caller.user.username, async () => pictures.draw({ words, pictures: [before.picture], signal }));
  const cut = await withPicture(caller.user, async () => {
    const { isOpaque } = await sharp(drawn.content).stats();
    // In the size of the original it stands where that did.
    const sized = hasSameProportions(await sharp(drawn.content).metadata(), before)
      ? sharp(drawn.content).resize(before.width, before.height, { fit: 'fill' })
      : sharp(drawn.content);
    return isOpaque ? undefined : sized.png().toBuffer();
  });
  if (!cut) return '';
  return (await storePicture(caller, project.id, `${before.name} without background`, cut, 'image/png', newId)).imageID;
}
