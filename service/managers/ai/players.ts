import { randomUUID } from 'node:crypto';
import { answerFieldOf, type ClassOf, type ServedName } from '#contract/ai/things.ts';
import { Media, type MediaServerKind } from '../../ai/media/Media.ts';
import { needsProject } from '../../ai/model/problems.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { drawing, keepMade, readPictureForModel } from './pictures.ts';

interface Player {
  readonly kind: MediaServerKind;
  /** The component adds it to the id that it gets. */
  readonly ending: string;
  readonly type: string;
  /** The field of a request that names the user's choice among its models. */
  readonly chosen: string;
}

/** The components that play what is made. */
const players: Readonly<Record<ClassOf<Exclude<ServedName, 'image'>>, Player>> = {
  QZ_VideoPlayer_ID: { kind: 'video', ending: 'mp4', type: 'video/mp4', chosen: 'videomodeltype' },
  QZ_AudioPlayer_ID: { kind: 'sound', ending: 'mp3', type: 'audio/mpeg', chosen: 'audiomodeltype' },
  QZ_3DModelViewer_ID: { kind: 'model', ending: 'glb', type: 'model/gltf-binary', chosen: 'threeDmodeltype' },
};

export const isPlayer = (comptype: string): comptype is keyof typeof players => Object.hasOwn(players, comptype);

/** The longest wish that becomes the caption as it is, in characters. */
const longestTitle = 60;

/** Makes a media file for the library of the project. A 3D model is made of a picture, which is drawn first where none is given. */
export async function makePlayerFile(comptype: keyof typeof players, asking: AnyAsking): Promise<Record<string, unknown>> {
  const { kind, ending, type, chosen } = players[comptype];
  if (asking.desk) throw new Refusal(needsProject);
  const { caller, projectId, data, signal } = asking;
  caller.project(projectId, 'Editor', drawing);
  const media = new Media();
  media.require(kind);
  const { userPrompt = data.prompt, instructions, imageUrl } = data;
  const words = [userPrompt, instructions].filter(Boolean).join('\n\n');
  const given = typeof imageUrl === 'string' && imageUrl ? await readPictureForModel(asking, imageUrl) : undefined;
  const picture = kind === 'model' ? (given ?? (await new Pictures().draw({ words, signal })).content) : undefined;
  const content = await media.make(kind, { words, picture, model: data[chosen], signal });
  signal.throwIfAborted();
  const id = randomUUID();
  const { fileTypeFromBuffer } = await import('file-type');
  const { mime = type } = (await fileTypeFromBuffer(content)) ?? {};
  const isOfKind = mime.split('/')[0] === type.split('/')[0];
  const made = { id: `${id}.${ending}`, words: userPrompt || kind, content, ending, type: isOfKind ? mime : type };
  await keepMade(caller, projectId, made);
  const title = userPrompt.trim();
  return { [answerFieldOf(comptype) ?? '']: id, ...(title.length <= longestTitle && { generatedtitle: title }) };
}
