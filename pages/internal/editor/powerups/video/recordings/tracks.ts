import { fetchFile, lastingAddress } from '#common/media/picture-address.ts';
import { trackFileOf } from '#contract/records/ImageRecord.ts';
import { mediaAddress } from '../media-address.ts';
import { cleanEvents, type EventTrack } from '../motion/recordings.ts';

/** The tracks that this window has loaded, by stored addresses. */
const known = new Map<string, EventTrack>();
const asked = new Map<string, Promise<EventTrack | undefined>>();

/** What the pointer did in a recording; nothing when that cannot be had, as it shows without it. */
export function fetchTrack(stored: string): Promise<EventTrack | undefined> {
  const answer = asked.get(stored) ?? read(stored);
  asked.set(stored, answer);
  return answer;
}

export const knownTrack = (stored: string | undefined): EventTrack | undefined => known.get(stored ?? '');

/** The address of the track that a video of the library may have: beside it. */
export const trackAddress = (id: string): string => lastingAddress(trackFileOf(id));

/** Keeps what the pointer did beside a video of the library. The video is there without it. */
export async function storeTrack(id: string, track: EventTrack): Promise<void> {
  await qz_main.editorController?.store?.files.addTrack(id, new Blob([JSON.stringify(track)])).catch(console.warn);
}

/** Reads what the pointer did in a recording; nothing for what is no track. */
export function readTrack(text: string | null): EventTrack | undefined {
  try {
    return cleanEvents(JSON.parse(text ?? ''));
  } catch {
    return undefined;
  }
}

async function read(stored: string): Promise<EventTrack | undefined> {
  try {
    const answer = await fetchFile(mediaAddress(stored));
    const track = answer.ok ? readTrack(await answer.text()) : undefined;
    if (track) known.set(stored, track);
    return track;
  } catch (error) {
    console.warn(error);
    return undefined;
  }
}
