/*
 * Times how long a page of small pictures takes to show, against bare image elements at the same
 * places. One picture is drawn on a canvas at import and uploaded once per place under its own id.
 * Both sides then fetch those uploads, so these must be finished before either is timed.
 */
import { pictureAddress } from '#common/media/picture-address.ts';
import { uploadFile } from '#common/remote.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fillBare, openLibrary, timed } from './support/photos.ts';

const editor = await openEditor();
/**
 * Twenty to a row: picture 45 stands at x 250 and y 100.
 */
const places = Array.from({ length: amount(200, 5) }, (_, index) => ({
  x: (index % 20) * 50,
  y: Math.floor(index / 20) * 50,
  width: 48,
  height: 36,
}));

const project = await openLibrary(editor);
const canvas = new OffscreenCanvas(480, 360);
canvas.getContext('2d')?.fillText('A picture', 200, 180);
const file = new File([await canvas.convertToBlob()], 'picture.png');
// The ids p0, p1 and so on are what the components name as imageID and the bare side passes to
// pictureAddress, so the three must change together.
await Promise.all(places.map((_, index) => uploadFile('upload', { project, uid: `p${index}` }, file)));

/** Opening a page of 200 pictures until all show, against as many bare `img`. */
export default {
  limit: 1.3,
  ours: timed(editor, places.length, () => {
    const components = places.map(({ x, y }, index) => {
      const settings = `<settings><property name="imageID" type="String">p${index}</property></settings>`;
      return `<component type="QZ_ImageComp" eid="i${index}" cid="i${index}" x="${x}" y="${y}" w="48" h="36">${settings}</component>`;
    });
    return editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`);
  }),
  bare: timed(editor, places.length, () => fillBare(editor, places, (index) => pictureAddress(`p${index}`))),
} satisfies Benchmark;
