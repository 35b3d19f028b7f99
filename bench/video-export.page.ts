/*
 * Times the making of an mp4 film from a document of 20 animated things against a hand-written
 * loop that draws ready bitmaps and encodes them with mediabunny. The bitmaps are made once at
 * load, through the same makeFile, so their cost falls outside both runs. Both films share size,
 * frame rate, length and background colour.
 */
import { BufferTarget, CanvasSource, Mp4OutputFormat, Output } from 'mediabunny';
import { readVideo } from '#contract/powerups/video.ts';
import { pickConfig } from '#editor/powerups/video/files/encoding.ts';
import { makeFile } from '#editor/powerups/video/files/make-file.ts';
import { amount, type Benchmark } from './benchmark.ts';

const [width, height, fps, seconds] = [1280, 720, 30, amount(10, 1)];

const things = [
  { type: 'text', text: 'Kites over the **bay**', size: 40, w: 260 },
  { type: 'shape', shape: 'star', fill: '#eab308', w: 140, h: 140 },
  { type: 'icon', icon: 'rocket', w: 120, h: 120 },
  { type: 'image', src: '', w: 200, h: 130 },
];

const document = readVideo({
  pages: [
    {
      w: width,
      h: height,
      dur: seconds,
      bg: '#fff7ed',
      els: Array.from({ length: 20 }, (_, index) => ({
        id: `e${index}`,
        x: 20 + (index % 5) * 250,
        y: 20 + Math.floor(index / 5) * 175,
        ...things[index % things.length],
        anim: { in: { fx: 'rise', at: index * 0.05, dur: 0.6 }, emph: { fx: index % 2 ? 'float' : 'wiggle', dur: 2 } },
      })),
    },
  ],
});

const { signal } = new AbortController();
const wanted = { document, title: '', quality: height, fps, loops: true, signal, tell: () => {} };

/** The things as they are in the end, cut out of a poster of each. */
const bitmaps = await Promise.all(
  document.pages[0]?.els.map(async (element) => {
    // The thing stands at 50, 50 without its animation on an empty ground, so its bitmap has a
    // margin of 50 at the left and top, which the drawing in bare takes off again.
    const alone = readVideo({ pages: [{ w: 300, h: 240, bg: 'none', els: [{ ...element, x: 50, y: 50, anim: undefined }] }] });
    const { file } = await makeFile({ ...wanted, document: alone, format: 'png' });
    return { ...element, bitmap: await createImageBitmap(file) };
  }) ?? [],
);

/** Ten seconds with 20 things that move, against placing the same finished bitmaps on a canvas and encoding that. */
export default {
  limit: 1.5,
  async ours() {
    const start = performance.now();
    const { file } = await makeFile({ ...wanted, format: 'mp4' });
    // A film that came out nearly empty would look fast, so it stops the benchmark instead of
    // giving a time.
    if (file.size < 10_000) throw new Error('There is no film');
    return performance.now() - start;
  },
  async bare() {
    const start = performance.now();
    const canvas = new OffscreenCanvas(width, height);
    const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    const { codec, bitrate = 0 } = (await pickConfig('mp4', width, height, fps)) as VideoEncoderConfig;
    const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
    const source = new CanvasSource(canvas, { codec: 'avc', fullCodecString: codec, bitrate });
    output.addVideoTrack(source);
    await output.start();
    for (let frame = 0; frame < seconds * fps; frame++) {
      // The transform of the last thing drawn is still set from the frame before; without the
      // reset the background would be filled shifted or turned.
      pen.resetTransform();
      pen.fillStyle = '#fff7ed';
      pen.fillRect(0, 0, width, height);
      for (const [index, { x, y, w, h, bitmap }] of bitmaps.entries()) {
        // One swing takes two seconds, like the dur of the emphasis in the document. At frame 15
        // turns is 0.25 and the sine is 1: odd things stand 20 pixels higher, even ones are turned
        // by 4 degrees.
        const turns = frame / fps / 2;
        pen.setTransform(1, 0, 0, 1, x + w / 2, y + h / 2);
        if (index % 2) pen.translate(0, -Math.sin(turns * 2 * Math.PI) * 20);
        else pen.rotate((4 * Math.sin(turns * 2 * Math.PI) * Math.PI) / 180);
        // The origin is the middle of the thing, so a star 140 wide is drawn from -70 - 50 = -120.
        pen.drawImage(bitmap, -w / 2 - 50, -h / 2 - 50);
      }
      // Time stamp and duration are in seconds: frame 45 starts at 1.5. Awaiting each frame lets
      // the encoder hold the loop back.
      await source.add(frame / fps, 1 / fps);
    }
    await output.finalize();
    return performance.now() - start;
  },
} satisfies Benchmark;
