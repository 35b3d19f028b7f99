import { thumbnailAddress } from '#common/media/picture-address.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { photoPage } from './support/photo-page.ts';
import { fillBare, timed, uploadPhotos } from './support/photos.ts';

const editor = await openEditor();
const places = Array.from({ length: amount(60, 3) }, (_, index) => ({
  x: (index % 10) * 100,
  y: Math.floor(index / 10) * 100,
  width: 80,
  height: 60,
}));
await uploadPhotos(editor, places.length);

/** Opening a page of 60 photos of 12 megapixels that show small, against as many bare `img` with their thumbnails. */
export default {
  limit: 1.5,
  pairs: 5,
  ours: timed(editor, places.length, () => editor.show(photoPage(places, places.length))),
  bare: timed(editor, places.length, () => fillBare(editor, places, (index) => thumbnailAddress(`p${index}`))),
} satisfies Benchmark;
