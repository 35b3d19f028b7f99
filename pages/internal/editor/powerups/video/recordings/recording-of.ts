import { lastingAddress, loadPicture, thumbnailAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { fetchFromService } from '#common/remote.ts';
import type { Recorded } from '#contract/powerups/video.ts';
import { withoutEnding } from '#contract/records/ImageRecord.ts';
import { webVideoPath } from '#contract/web-video.ts';
import { autoZooms } from '../motion/recordings.ts';
import { fetchTrack, trackAddress } from './tracks.ts';

interface StoredVideo {
  readonly image: Pick<QZ_Image, 'id' | 'name'>;
  /** One that has only just been stored need not be fetched. */
  readonly file?: Blob;
  readonly thumbnail?: Blob;
}

/** What a video takes of a recording that is in the library now. With the track of its pointer it comes nearer to what was clicked. */
export async function readRecording({ image: { id, name }, file, thumbnail }: StoredVideo, title = ''): Promise<Recorded> {
  const [src, picture, eventsUrl] = [lastingAddress(id), thumbnailAddress(withoutEnding(id)), trackAddress(id)];
  const isThere = () => loadPicture(picture).then(Boolean, () => false);
  const { measureRecording: measure } = await import('../files/recording.ts');
  const [size, hasPoster, track] = await Promise.all([
    measure(file ?? src).catch(() => undefined),
    file ? thumbnail !== undefined : isThere(),
    fetchTrack(eventsUrl),
  ]);
  const told = track && { eventsUrl, zooms: autoZooms({ vdur: size?.dur }, track) };
  return { src, poster: hasPoster ? picture : null, ...size, title: title || withoutEnding(name), ...told };
}

/** The service fetches it, as other hosts let no window read their files. Rejects with a sentence for the user. */
export async function fetchWebVideo(url: string): Promise<File> {
  const project = qz_main.editorController?.projectObj?.id;
  const answer = await fetchFromService(webVideoPath, { method: 'POST', body: JSON.stringify({ project, url }) });
  if (!answer.ok) throw new Error(await answer.text());
  const type = answer.headers.get('Content-Type') ?? 'video/mp4';
  const name = (/([^/]+?)(\.\w+)?$/.exec(new URL(url).pathname)?.[1] ?? '').replace(/(%[\dA-F]{2}|_)+/gi, ' ').trim() || 'Video';
  return new File([await answer.blob()], `${name}.${type.includes('webm') ? 'webm' : 'mp4'}`, { type });
}
