import { thumbnailAddress } from '#common/media/picture-address.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';
import { photoPage } from './support/photo-page.ts';
import { fillBare, uploadPhotos } from './support/photos.ts';

/** The thumbnails suffice here too: a picture that changes to another size meanwhile would reject its `decode()`. */
const near = 0.8;
const far = 0.1;
const different = amount(30, 2);
const editor = await openEditor();
const places = Array.from({ length: amount(300, 20) }, (_, index) => ({
  x: (index % 20) * 440,
  y: Math.floor(index / 20) * 340,
  width: 400,
  height: 300,
}));
const middle = { x: 4400, y: 2550 };
await uploadPhotos(editor, different);
// The browser forgets pictures that nothing shows, now and then: the side that comes next would fetch them anew.
const kept = Array.from({ length: different }, (_, index) => Object.assign(new Image(), { src: thumbnailAddress(`p${index}`) }));
await Promise.all(kept.map((picture) => picture.decode()));

/**
 * Zooming out from a few photos in the middle until all 300 show, against as many bare `img`, which come at once. The thumbnails are there for
 * both. Ours come over four or five frames, so that the window never stands still.
 */
export default {
  limit: 4,
  async ours() {
    editor.zoomTo(near);
    await editor.show(photoPage(places, different));
    // From a corner, a fifth of them would end up beside the view: what nobody sees is drawn later, some pixels with each frame.
    editor.centerOn(middle);
    await painted();
    return elapsed(async () => {
      editor.zoomTo(far);
      while (pictures().length < places.length) await painted();
      await shown();
    });
  },
  async bare() {
    let time = 0;
    // One run alone is too short to compare.
    for (const _run of [1, 2, 3, 4]) time += await showBare();
    return time / 4;
  },
} satisfies Benchmark;

async function showBare(): Promise<number> {
  editor.clear();
  await painted();
  return elapsed(async () => {
    fillBare(editor, places, (index) => thumbnailAddress(`p${index % different}`));
    await shown();
  });
}

function pictures(): HTMLImageElement[] {
  return [...editor.canvas.pages.querySelectorAll('img')].filter((picture) => picture.checkVisibility());
}

async function shown(): Promise<void> {
  await painted();
  await Promise.all(pictures().map((picture) => picture.decode()));
  await painted();
}
