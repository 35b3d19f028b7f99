import type { Recorded } from '../../../../../../contract/powerups/video.ts';
import { lastingAddress, thumbnailAddress } from '../../../../common/media/picture-address.ts';
import type { QZ_Image } from '../../../../common/records/QZ_Image.ts';

interface StoredVideo {
  readonly image: Pick<QZ_Image, 'id' | 'width' | 'height'>;
  /** It lies beside the file. */
  readonly thumbnail?: Blob;
}

/** What a video takes of a film that is in the library now; so many seconds long. */
export const recordingOf = ({ image: { id, width: w, height: h }, thumbnail }: StoredVideo, dur: number, title: string): Recorded => ({
  ...{ src: lastingAddress(id), poster: thumbnail ? thumbnailAddress(id.replace(/\.[^.]*$/, '')) : null },
  ...{ w, h, dur, title },
});
