import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import { Pictures } from '../../ai/Pictures.ts';
import type { Asking } from '../../ai/Requests.ts';
import type { Caller } from '../../base/Caller.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { Refusal } from '../../Refusal.ts';
import { passingFile, projectFolder } from '../../store/Files.ts';
import { addToLibrary } from '../pictures/library.ts';

/** What a member needs who has one drawn. */
export const drawing = { needs: 'canUploadImage' } as const;
/** In pixels: enough for a model to read what a picture shows. */
const longestSide = 1024;

/** Has a picture drawn, or the one at `imageurl` changed, and puts it into the library of the project. */
export async function drawPicture(asking: Asking): Promise<Record<string, unknown>> {
  const { caller, projectId, data, signal } = asking;
  caller.project(projectId, 'Editor', drawing);
  const { userPrompt: words = data.prompt, instructions, content: shown, imagemodeltype: model } = data;
  const picture = data.imageurl ? await readPicture(asking, data.imageurl) : undefined;
  const prompt = [words, shown, instructions].filter(Boolean).join('\n\n');
  const { content, type } = await new Pictures().draw({ words: prompt, picture, model, signal });
  signal.throwIfAborted();
  const { imageID, width, height } = await store(caller, projectId, words, content, type);
  // Changed without another form, it stays in the box that it has.
  const before = picture && (await sizeOf(picture));
  return before && Math.abs(width / height / (before.width / before.height) - 1) < 0.02 ? { imageID } : { imageID, width, height };
}

/** A picture that comes with the answer: whoever asked takes it into the library, or does not. */
export async function sketchPicture({ caller, projectId, data, signal }: Asking, words = data.userPrompt ?? data.prompt): Promise<string> {
  caller.project(projectId, 'Editor', drawing);
  const { aistyle, instructions, imagemodeltype: model } = data;
  const style = aistyle ? `Style: ${aistyle}` : '';
  const { content, type } = await new Pictures().draw({ words: [words, style, instructions].filter(Boolean).join('\n\n'), model, signal });
  return `data:${type};base64,${Buffer.from(content).toString('base64')}`;
}

/** What a picture shows, small enough for a model. One of this project, or sent for this once, is read from its file, any other from its address. */
export async function readPicture({ caller, projectId }: Pick<Asking, 'caller' | 'projectId'>, address: string): Promise<Uint8Array> {
  const { service } = caller;
  const project = caller.project(projectId);
  const [, id = ''] = /\/projects\/[^/]+\/images\/([\w-][\w.-]*)$/.exec(address) ?? [];
  const [, sent = ''] = /\/deleted\/([\w-]{1,64})$/.exec(address) ?? [];
  const passing = sent ? service.files.find(passingFile(sent)) : undefined;
  const isOwn = passing?.uploader === caller.user.username;
  const inLibrary = id && address.includes(`/projects/${projectId}/`) && service.files.find(`${projectFolder(project)}/images/${id}`);
  const own = isOwn ? passing : inLibrary;
  const content = own ? await buffer(own.read()) : (await fetchOutside(address, { largest: 25 * 2 ** 20, accept: 'image/*' })).body;
  const { default: sharp } = await import('sharp');
  const size = { width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true } as const;
  return withPicture(caller.user, () => sharp(content, { autoOrient: true }).resize(size).png().toBuffer()).catch(() => {
    throw new Refusal('This picture cannot be read.');
  });
}

async function store(caller: Caller, projectId: string, words: string, content: Uint8Array, type: string) {
  const { files, database } = caller.service;
  const [imageID, location] = [randomUUID(), files.incoming()];
  await writeFile(location, content, { flush: true });
  caller.project(projectId, 'Editor', drawing);
  const name = `${words
    .replaceAll(/[\s/\\]+/g, ' ')
    .trim()
    .slice(0, 60)}.${type.replace(/^image\//, '')}`;
  await addToLibrary(caller, projectId, imageID, name, { location, name, type, size: content.length }, true);
  const size = database.get<Size>('SELECT width, height FROM images WHERE projectid = ? AND id = ?', projectId, imageID);
  return { imageID, ...(size ?? { width: 0, height: 0 }) };
}

interface Size {
  width: number;
  height: number;
}

async function sizeOf(picture: Uint8Array): Promise<Size> {
  const { default: sharp } = await import('sharp');
  return sharp(picture).metadata();
}
