import { fetchFile } from '../../../../common/media/picture-address.ts';
import { mediaAddress } from './media-address.ts';
import { cleanEvents, type EventTrack } from './motion/recordings.ts';

/** What the pointer did in a recording; nothing when that cannot be had, as it shows without it. */
export async function fetchTrack(stored: string): Promise<EventTrack | undefined> {
  try {
    const answer = await fetchFile(mediaAddress(stored));
    return answer.ok ? cleanEvents(await answer.json()) : undefined;
  } catch (error) {
    console.warn(error);
    return undefined;
  }
}
