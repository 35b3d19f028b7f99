import { thumbnailAddress } from '#common/media/picture-address.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';
import { photoPage, uploadPhotos } from './support/photos.ts';

const editor = await openEditor();
const places = Array.from({ length: 60 }, (_, index) => ({
  x: (index % 10) * 100,
  y: Math.floor(index / 10) * 100,
  width: 80,
  height: 60,
}));
await uploadPhotos(editor.projectObj?.id ?? '', places.length);

/** Opening a page of 60 photos of 12 megapixels that show small, against as many bare `img` with their thumbnails. */
export default {
  limit: 1.5,
  pairs: 5,
  ours: timed(() => editor.show(photoPage(places, places.length))),
  bare: timed(() => {
    const style = ({ x, y }: { x: number; y: number }) => `position: absolute; left: ${x}px; top: ${y}px; width: 80px; height: 60px`;
    editor.canvas.pages.innerHTML = places
      .map((place, index) => `<img src="${thumbnailAddress(`p${index}`)}" style="${style(place)}">`)
      .join('');
  }),
} satisfies Benchmark;

function timed(fill: () => unknown): () => Promise<number> {
  return async () => {
    editor.clear();
    await painted();
    return elapsed(async () => {
      await fill();
      await painted();
      const pictures = [...editor.canvas.pages.querySelectorAll('img')];
      if (pictures.length !== places.length) throw new Error(`${pictures.length} photos show`);
      await Promise.all(pictures.map((picture) => picture.decode()));
      await painted();
    });
  };
}
