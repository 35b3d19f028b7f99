import { randomUUID } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import { cutText } from '#contract/cut-text.ts';
import { needsProject } from '../../ai/model/problems.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import type { AgentAsking, AnyAsking, WindowAsking } from '../../ai/Requests.ts';
import type { Caller } from '../../base/Caller.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import { passingFile, projectFolder } from '../../store/Files.ts';
import { addToLibrary } from '../pictures/library.ts';

/** What a member needs who has one drawn. */
export const drawing = { needs: 'canUploadImage' } as const;
/** In pixels: enough for a model to read what a picture shows. */
const longestSide = 1024;

/** Draws a picture, or changes the one at `imageurl`, and puts it into the library of the project. `drawings` show who is in it. */
export async function drawPicture(asking: AnyAsking, drawings: readonly string[] = []): Promise<Record<string, unknown>> {
  if (asking.desk) return asking.desk.draw(asking.data);
  const { caller, projectId, data, signal } = asking;
  caller.project(projectId, 'Editor', drawing);
  const { userPrompt: words = data.prompt, instructions, content: shown, imagemodeltype: model } = data;
  const picture = data.imageurl ? await readPictureForModel(asking, data.imageurl) : undefined;
  const pictures = picture ? [picture] : await Promise.all(drawings.map((address) => readPictureForModel(asking, address)));
  const prompt = [words, shown, instructions].filter(Boolean).join('\n\n');
  const { content, type } = await new Pictures().draw({ words: prompt, pictures, model, signal });
  signal.throwIfAborted();
  const { imageID, width, height } = await storePicture(caller, projectId, words, content, type);
  // Changed without another form, it stays in the box that it has.
  const before = picture && (await sizeOf(picture));
  return before && Math.abs(width / height / (before.width / before.height) - 1) < 0.02 ? { imageID } : { imageID, width, height };
}

/** Draws a picture and answers its address, which only the service's own library has. */
export async function drawAddress(asking: AnyAsking): Promise<{ readonly address: string; readonly imageID: unknown }> {
  if (asking.desk) throw new Refusal(needsProject);
  const { imageID } = await drawPicture(asking);
  return { address: libraryAddressOf(asking, imageID), imageID };
}

/** The address of a picture in the library of the project. */
export const libraryAddressOf = ({ caller, projectId }: WindowAsking, imageID: unknown): string =>
  `${caller.service.url}files/${projectFolder(caller.project(projectId))}/images/${imageID}`;

/** A picture that comes with the answer: whoever asked takes it into the library, or does not. */
export async function sketchPicture(asking: AnyAsking, words = asking.data.userPrompt ?? asking.data.prompt): Promise<string> {
  if (asking.desk) return asking.desk.sketch({ ...asking.data, prompt: words, userPrompt: words });
  const { caller, projectId, data, signal } = asking;
  caller.project(projectId, 'Editor', drawing);
  const { aistyle, instructions, imagemodeltype: model } = data;
  const style = aistyle ? `Style: ${aistyle}` : '';
  const { content, type } = await new Pictures().draw({ words: [words, style, instructions].filter(Boolean).join('\n\n'), model, signal });
  return `data:${type};base64,${Buffer.from(content).toString('base64')}`;
}

/** What a picture shows, small enough for a model. One of this project, or sent for this once, is read from its file, any other from its address. */
export async function readPictureForModel(
  asking: Pick<WindowAsking, 'caller' | 'projectId' | 'desk'> | Pick<AgentAsking, 'desk'>,
  address: string,
): Promise<Uint8Array> {
  if (asking.desk) return asking.desk.read(address);
  const { caller, projectId } = asking;
  const { service } = caller;
  const project = caller.project(projectId);
  const [, id = ''] = /\/projects\/[^/]+\/images\/([\w-][\w.-]*)$/.exec(address) ?? [];
  const [, sent = ''] = /\/deleted\/([\w-]{1,64})$/.exec(address) ?? [];
  const passing = sent ? service.files.find(passingFile(sent)) : undefined;
  const isOwn = passing?.uploader === caller.user.username;
  const inLibrary = id && address.includes(`/projects/${projectId}/`) && service.files.find(`${projectFolder(project)}/images/${id}`);
  const own = isOwn ? passing : inLibrary;
  const fetched = own ? undefined : await fetchPicture(address);
  return withPicture(caller.user, async () => shrunkForModel(own ? await buffer(own.read()) : (fetched as Uint8Array)));
}

/** A picture of the web, or one that was sketched. */
export async function fetchPicture(address: string): Promise<Uint8Array> {
  const [, content] = /^data:image\/\w+;base64,(.*)$/.exec(address) ?? [];
  return content === undefined
    ? (await fetchOutside(address, { largest: 25 * 2 ** 20, accept: 'image/*' })).body
    : Buffer.from(content, 'base64');
}

/** A picture as small as a model takes it. */
export async function shrunkForModel(content: Uint8Array): Promise<Uint8Array> {
  const size = { width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true } as const;
  return sharp(content, { autoOrient: true })
    .resize(size)
    .png()
    .toBuffer()
    .catch(() => {
      throw new Refusal('This picture cannot be read.');
    });
}

/** Into the library of the project. */
export async function storePicture(
  caller: Caller,
  projectId: string,
  words: string,
  content: Uint8Array,
  type: string,
  imageID: string = randomUUID(),
): Promise<PixelSize & { readonly imageID: string }> {
  await keepMade(caller, projectId, { id: imageID, words, content, type, ending: type.replace(/^image\//, '') });
  const size = caller.service.database.get<PixelSize>(
    'SELECT width, height FROM images WHERE projectid = ? AND id = ?',
    projectId,
    imageID,
  );
  return { imageID, ...(size ?? { width: 0, height: 0 }) };
}

/** A file that a model has made of these words, which name it in the library. */
interface Made {
  readonly id: string;
  readonly words: string;
  readonly content: Uint8Array;
  readonly type: string;
  readonly ending: string;
}

export async function keepMade(caller: Caller, projectId: string, { id, words, content, type, ending }: Made): Promise<void> {
  const file = await caller.service.files.write(type, content);
  caller.project(projectId, 'Editor', drawing);
  const name = `${cutText(words.replaceAll(/[\s/\\]+/g, ' ').trim(), 60)}.${ending}`;
  await addToLibrary(caller, projectId, id, name, { ...file, name }, type.startsWith('image/'));
}

export interface PixelSize {
  width: number;
  height: number;
}

async function sizeOf(picture: Uint8Array): Promise<PixelSize> {
  return sharp(picture).metadata();
}
