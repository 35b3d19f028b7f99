import { fetchFile, lastingAddress, thumbnailAddress } from '#common/media/picture-address.ts';
import { projectImageURL } from '#common/records/asset-addresses.ts';
import { uploadFile } from '#common/remote.ts';
import type { MadeMedia, MediaKind, MediaWish, SpokenWord } from '#contract/ai/media.ts';
import type { DesignPicture } from '#contract/powerups/design.ts';
import type { Recorded } from '#contract/powerups/video.ts';
import { withoutEnding } from '#contract/records/ImageRecord.ts';
import { listAnew } from '../../base/ai-pictures.ts';

/** A sound as a video takes it; so many seconds long. */
export interface MadeSound {
  readonly src: string;
  readonly dur: number;
}

export interface MadeVoice extends MadeSound {
  /** The line that it reads. */
  readonly said: string;
  readonly words: SpokenWord[];
}

/** Has a line read aloud. Like the others here it answers once the file lies in the project, and rejects with a sentence for the user. */
export async function makeVoice(wish: MediaWish<'genvoice'>): Promise<MadeVoice> {
  const { id, dur, words } = await make('genvoice', wish);
  return { src: soundAddress(id), dur, said: wish.prompt, words };
}

export async function makeMusic(wish: MediaWish<'genmusic'>): Promise<MadeSound> {
  const { id, dur } = await make('genmusic', wish);
  return { src: soundAddress(id), dur };
}

/** Lets a model make a clip. The answer is what `addClip` of a video takes, with a frame of the clip that shows while it rests. */
export async function makeClip(wish: MediaWish<'genclip'>, signal: AbortSignal): Promise<Recorded> {
  const { id, dur, width: w, height: h } = await make('genclip', wish, signal);
  const src = lastingAddress(id);
  const hasPoster = await storePoster(id, src).catch(console.warn);
  return { src, poster: hasPoster ? thumbnailAddress(withoutEnding(id)) : null, w, h, dur };
}

/** The service reads no frames. */
async function storePoster(id: string, src: string): Promise<boolean> {
  const project = qz_main.editorController?.projectObj?.id ?? '';
  const [file, { readMediaFile }] = await Promise.all([
    fetchFile(src).then((answer) => answer.blob()),
    import('#common/media/media-file.ts'),
  ]);
  const { thumbnail } = await readMediaFile(new File([file], id, { type: file.type }));
  if (thumbnail) await uploadFile('upload', { project, uid: withoutEnding(id), thumbnail: 'true' }, new File([thumbnail], 'frame'));
  return thumbnail !== undefined;
}

/** Lets a model make a picture. The answer is what `addImage` and `setPicture` of a design take. */
export async function makePicture(wish: MediaWish<'genpicture'>, signal: AbortSignal): Promise<DesignPicture> {
  const { id, width: nw, height: nh } = await make('genpicture', wish, signal);
  return { src: lastingAddress(id), nw, nh };
}

/** How a video names a sound of the project's library: by its path, as the service may answer at another address tomorrow. */
export function soundAddress(id: string): string {
  const { company = '', id: projectid = '' } = qz_main.editorController?.projectObj ?? {};
  return new URL(projectImageURL({ id, clientid: company, projectid })).pathname;
}

async function make<Kind extends MediaKind>(aitype: Kind, wish: MediaWish<Kind>, signal?: AbortSignal): Promise<MadeMedia[Kind]> {
  const { rtc, FILEMODE, editorController: editor } = qz_main;
  if (FILEMODE) throw new Error('This needs a cloud project.');
  if (!rtc?.socket?.connected) throw new Error("Can't reach Quazel servers right now. Please try again.");
  // What is made goes into the library, so the user has to be allowed to add to that. `mayUpload` tells them if not.
  if (!(await editor?.use('imageController'))?.mayUpload()) throw new DOMException('Nothing may be added to the library.', 'AbortError');
  rtc.checkCredits();
  const { data } = await rtc.askAI('aitool', { aitype, data: wish }, `aitool:${aitype} ${crypto.randomUUID()}`, signal);
  listAnew();
  return data as unknown as MadeMedia[Kind];
}
