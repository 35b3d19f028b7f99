/*
 * Runs the export in a real browser and checks its results from outside. Films are compared with
 * the live preview and read back by ffprobe, ffmpeg and gifsicle, while recordings and sounds are
 * made on the spot and served through a mocked `fetch`. The picture tests share `previewAt`, which
 * is set once before they run. Later tests check sizes, codec levels, limits and boxes as plain
 * numbers.
 */
import { AudioBufferSource, BufferTarget, CanvasSource, Output, WavOutputFormat, WebMOutputFormat } from 'mediabunny';
import pixelmatch from 'pixelmatch';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { dataAddress } from '#common/media/data-file.ts';
import { cleanEl, type DesignDocument, type DesignElement } from '#contract/powerups/design.ts';
import { readVideo } from '#contract/powerups/video.ts';
import { raster } from '../../design/files/file-maker.ts';
import { fontCss } from '../../design/files/font-css.ts';
import { MovingPicture } from '../MovingPicture.ts';
import { captionText } from '../motion/captions.ts';
import { everyMotionVideo, h, loadNeeds, w } from '../motion/every-motion.fixture.ts';
import { total } from '../motion/scenes.ts';
import { avcCodecs, gifDelay, limitError, outSize, type VideoFileFormat } from './encoding.ts';
import { makeFile, posterTime } from './make-file.ts';
import { SoundTrack } from './SoundTrack.ts';
import { boxOf, QZ_VideoRaster } from './VideoRaster.ts';

/**
 * An empty scene of two seconds in full HD. Tests name only the fields they care about, and those
 * win over the defaults.
 */
const scene = (fields: object) => ({ w: 1920, h: 1080, dur: 2, els: [], ...fields });
const documentOf = (...pages: object[]) => readVideo({ pages });

/**
 * Exports with ordinary settings. Its signal is never aborted, so a test of cancelling has to pass
 * its own in `fields`.
 */
const make = (document: DesignDocument, format: VideoFileFormat, fields: Partial<Parameters<typeof makeFile>[0]> = {}) => {
  const { signal } = new AbortController();
  return makeFile({ document, title: 'Kites', format, quality: h, fps: 30, loops: true, signal, tell: () => {}, ...fields });
};

/** What a program of this machine says of the file, or makes of it. */
const ask = async (program: string, options: string[], file: Blob) =>
  Uint8Array.fromBase64(await commands.filter(program, options, (await dataAddress(file)).replace(/^.*,/, '')));
const textOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

/** What the preview shows. */
async function previewer(): Promise<(time: number, document?: DesignDocument) => Promise<Uint8ClampedArray>> {
  await loadNeeds();
  // An SVG drawn as an image cannot load anything, so the fonts have to be written into it.
  const css = await fontCss({ els: [...everyMotionVideo.pages.flatMap(({ els }) => els), ...captionText(everyMotionVideo)] });
  const picture = new MovingPicture();
  return async (time, document = everyMotionVideo) => {
    picture.show(document, time);
    // Replacing a string changes only its first match, here the end of the root tag. The
    // serializer escapes this sign inside attributes, so the size and the style land in the right
    // place.
    const svg = new XMLSerializer().serializeToString(picture.svg).replace('>', ` width="${w}" height="${h}"><style>${css}</style>`);
    const pen = new OffscreenCanvas(w, h).getContext('2d') as OffscreenCanvasRenderingContext2D;
    pen.drawImage(await createImageBitmap(await raster(svg, w, h, 'image/png')), 0, 0);
    return pen.getImageData(0, 0, w, h).data;
  };
}

let previewAt: Awaited<ReturnType<typeof previewer>>;
beforeAll(async () => {
  previewAt = await previewer();
});

test('what is painted for a film is what the preview shows', async () => {
  const raster = new QZ_VideoRaster(everyMotionVideo);
  await raster.prepare();
  const canvas = new OffscreenCanvas(w, h);
  // Collects the times that differ, with the share of pixels in percent, so that a failure lists
  // them all and not just the first. A share of 0.0153 is stored as 1.53.
  const different: Record<string, number> = {};
  for (let index = 0; index < 60; index++) {
    // The middle of each sixtieth of the video, which keeps clear of its very start and end.
    const time = ((index + 0.5) * total(everyMotionVideo)) / 60;
    await raster.frame(canvas, time);
    const { data } = (canvas.getContext('2d') as OffscreenCanvasRenderingContext2D).getImageData(0, 0, w, h);
    const share = pixelmatch(data, await previewAt(time), undefined, w, h, { threshold: 0.15 }) / (w * h);
    if (share > 0.012) different[time] = Math.round(share * 1e4) / 100;
  }
  raster.release();
  expect(different).toEqual({});
});

/**
 * Encoding and decoding take long, so three scenes have to do.
 */
const fewScenes = { ...everyMotionVideo, pages: everyMotionVideo.pages.slice(0, 3) };

test.each([
  ['mp4', 30],
  ['webm', 25],
] as const)('another program reads each frame of an %s at its time, as the preview shows it', async (format, fps) => {
  const { file, note } = await make(fewScenes, format, { fps });
  // Nobody can fetch the voice.
  expect(note).toBe("Some sounds couldn't be read and were left out.");
  const list = textOf(
    await ask('ffprobe', ['-v', 'error', '-show_entries', 'frame=best_effort_timestamp_time', '-of', 'csv=p=0', '-'], file),
  );
  // The output ends with a line break, and the empty line after it must not count as a frame.
  const times = list.split('\n').flatMap((line) => (line ? Number.parseFloat(line) : []));
  expect(times).toHaveLength(Math.round(total(fewScenes) * fps));
  // Two milliseconds are far less than a frame, which lasts 33 at 30 a second and 40 at 25, so a
  // frame in its neighbour's place would fail.
  expect(times.every((time, index) => Math.abs(time - index / fps) < 0.002)).toBe(true);

  // One frame from the middle of each twentieth of the film. Of 90 frames these are 2, 6, 11 and
  // so on.
  const picked = Array.from({ length: 20 }, (_, index) => Math.floor(((index + 0.5) * times.length) / 20));
  // The sum is 1 for a picked frame and 0 for the others, and ffmpeg keeps the frames where it is
  // not 0.
  const select = picked.map((index) => `eq(n,${index})`).join('+');
  // Passthrough hands on the picked frames without repeating or dropping any. The slices below
  // rely on that, as raw video has no marks between frames.
  const raw = ['-fps_mode', 'passthrough', '-pix_fmt', 'rgba', '-f', 'rawvideo', '-'];
  const frames = await ask('ffmpeg', ['-v', 'error', '-i', '-', '-vf', `select='${select}'`, ...raw], file);
  const different: Record<string, number> = {};
  for (const [at, index] of picked.entries()) {
    // Four bytes a pixel, so the picked frame number `at` starts at `at * w * h * 4`.
    const frame = frames.subarray(at * w * h * 4, (at + 1) * w * h * 4);
    const [read, shown] = [halfSize(frame), halfSize(await previewAt(index / fps, fewScenes))];
    // The halved picture has a quarter of the pixels, and the share is taken of those.
    const share = pixelmatch(read, shown, undefined, w / 2, h / 2, { threshold: 0.2 }) / ((w * h) / 4);
    // Encoding blurs what moves fast.
    if (share > 0.03) different[index / fps] = Math.round(share * 1e4) / 100;
  }
  expect(different).toEqual({});
});

/** The picture at half its size: on a busy machine the encoder takes less care of single pixels. */
function halfSize(pixels: Uint8Array | Uint8ClampedArray): Uint8ClampedArray {
  // Half the width and half the height leave a quarter of the bytes.
  const half = new Uint8ClampedArray(pixels.length / 4);
  for (let at = 0; at < half.length; at++) {
    const [pixel, channel] = [Math.floor(at / 4), at % 4];
    // The first byte of the two by two block for this pixel and channel. The second pixel of the
    // second halved row comes from column 2 of row 2 in the full picture. `w` has to be even for
    // this.
    const first = (Math.floor(pixel / (w / 2)) * 2 * w + (pixel % (w / 2)) * 2) * 4 + channel;
    // The same channel of four pixels: this one, the one to its right, and the two below them.
    half[at] = [0, 4, w * 4, w * 4 + 4].reduce((sum, next) => sum + (pixels[first + next] ?? 0), 0) / 4;
  }
  return half;
}

test('a GIF is as long as its video, however its frames are counted', async () => {
  const { file } = await make(documentOf(scene({})), 'gif', { fps: 15 });
  const told = textOf(await ask('gifsicle', ['-I', '-'], file));
  const delays = Array.from(told.matchAll(/delay ([\d.]+)s/g), ([, delay]) => Math.round(Number(delay) * 1000));
  // At 15 frames a second a frame lasts 6.67 hundredths. The ends round to 7, 13, 20, 27, 33 and
  // 40, which gives delays of 7, 6, 7, 7, 6 and 7. All 30 add up to exactly two seconds, where a
  // fixed delay of 7 would give 2.1.
  expect([delays.slice(0, 6), delays.length, told.includes('loop forever')]).toEqual([[70, 60, 70, 70, 60, 70], 30, true]);
  expect([0, 1, 2].map((index) => gifDelay(index, 30))).toEqual([30, 40, 30]);
});

test('a GIF stores what changes, and shows the rest as it was', async () => {
  const box = { type: 'shape', w: 300, h: 300 };
  const still = { ...box, id: 'still', x: 100, y: 100, fill: '#2040c0' };
  // Comes in after one second, so the frames before that have nothing new to store.
  const coming = { ...box, id: 'coming', x: 1400, y: 600, fill: '#c02020', anim: { in: { fx: 'fade', at: 1, dur: 0.2 } } };
  const { file } = await make(documentOf(scene({ bg: '#ffffff', els: [still, coming] })), 'gif', { fps: 10 });
  const sizes = Array.from(
    textOf(await ask('gifsicle', ['-I', '-'], file)).matchAll(/image #\d+ (\d+)x(\d+)/g),
    ([, w, h]) => Number(w) * Number(h),
  );
  const [whole = 0, second, ...later] = sizes;
  // Two seconds at 10 frames make 20 images. The second equals the first and is stored as a single
  // pixel. Later ones hold at most the area of the arriving box, about 100 × 100 of 640 × 360,
  // which is well below a tenth.
  expect([sizes.length, second, Math.max(...later) < whole / 10]).toEqual([20, 1, true]);
  const decoder = new ImageDecoder({ data: file.stream(), type: 'image/gif' });
  // The last frame stores little itself, so the first box is there only if the decoder may keep
  // what earlier frames drew.
  const { image } = await decoder.decode({ frameIndex: 19 });
  const pen = new OffscreenCanvas(image.displayWidth, image.displayHeight).getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.drawImage(image, 0, 0);
  const scale = image.displayWidth / 1920;
  // Steps of 32 forgive the small shifts of a GIF palette: 0x20, 0x40 and 0xc0 become 1, 2 and 6,
  // and 255 becomes 8. The points are given in the video's own pixels.
  const colorAt = (x: number, y: number) => [...pen.getImageData(x * scale, y * scale, 1, 1).data].map((value) => Math.round(value / 32));
  expect([colorAt(250, 250), colorAt(1550, 750), colorAt(960, 100)]).toEqual([
    [1, 2, 6, 8],
    [6, 1, 1, 8],
    [8, 8, 8, 8],
  ]);
});

/** A film of one second, each of whose frames is lighter than the one before. */
async function recording(): Promise<Blob> {
  const canvas = new OffscreenCanvas(320, 180);
  const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const target = new BufferTarget();
  const output = new Output({ format: new WebMOutputFormat(), target });
  const source = new CanvasSource(canvas, { codec: 'vp8', bitrate: 1e6 });
  output.addVideoTrack(source);
  await output.start();
  for (let index = 0; index < 30; index++) {
    // The shade tells the frame's number: frame 17 is 136, and the last, 29, is 232, still below
    // 255.
    pen.fillStyle = `rgb(${index * 8} ${index * 8} ${index * 8})`;
    pen.fillRect(0, 0, 320, 180);
    await source.add(index / 30, 1 / 30);
  }
  await output.finalize();
  return new Blob([target.buffer as ArrayBuffer], { type: 'video/webm' });
}

const clip = { id: 'clip', type: 'clip', src: '/rec.webm', x: 0, y: 0, w: 640, h: 360, vdur: 1 };

test('a film has exactly the frame of a recording that shows at its time', async () => {
  const file = await recording();
  const fetched = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => fetched.mockRestore());
  // A new response for each call, because a body can be read only once.
  fetched.mockImplementation(async () => new Response(file));
  const raster = new QZ_VideoRaster(documentOf(scene({ w: 640, h: 360, els: [clip] })));
  await raster.prepare();
  const canvas = new OffscreenCanvas(640, 360);
  // Goes forward by one, ahead, back by one, to the last and back to the first, so seeking has to
  // work in both directions.
  for (const frame of [3, 4, 17, 16, 29, 0]) {
    // The middle of the frame's time, so a rounding error cannot reach its neighbour.
    await raster.frame(canvas, (frame + 0.5) / 30);
    const [shade = 0] = canvas.getContext('2d')?.getImageData(320, 200, 1, 1).data ?? [];
    // Dividing by 8 gives back the number, with room for about four shades lost in encoding.
    expect(Math.round(shade / 8)).toBe(frame);
  }
  raster.release();

  fetched.mockImplementation(async () => new Response('', { status: 403 }));
  // `QZ_VideoRaster` only counts a recording it cannot read. An export has to fail instead, even
  // for a single picture.
  await expect(make(documentOf(scene({ els: [clip] })), 'png')).rejects.toMatchObject({ name: 'RecordingError' });
});

test('the sound of a film is mixed in pieces, which nobody hears', async () => {
  const rate = 48_000;
  const tone = new AudioBuffer({ length: 2 * rate, sampleRate: rate });
  tone.getChannelData(0).forEach((_, index, samples) => {
    samples[index] = Math.sin(index / 20) / 2;
  });
  const target = new BufferTarget();
  const output = new Output({ format: new WavOutputFormat(), target });
  const source = new AudioBufferSource({ codec: 'pcm-f32' });
  output.addAudioTrack(source);
  await output.start();
  await source.add(tone);
  await output.finalize();
  // Any address gets the same tone, so music and voice are the same sound here.
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(target.buffer));
  onTestFinished(() => fetched.mockRestore());
  const music = { src: '/music.wav', dur: 2, vol: 0.5, duck: true };
  const vo = { src: '/voice.wav', at: 1, dur: 1, text: 'Up' };
  // The scene is longer than the music, and the voice runs from second 1 to second 2.
  const sound = await SoundTrack.open({ ...documentOf(scene({ dur: 5, vo })), video: { fps: 30, music } });
  const samples = async (from: number, to: number) => [...(await sound.mix(from, to)).getChannelData(0)];
  const whole = await samples(0, 5);
  // One cut falls within the voice, at 1.3, and one after the music's two seconds, at 2.5. State
  // lost between pieces would show there.
  const pieces = [...(await samples(0, 1.3)), ...(await samples(1.3, 2.5)), ...(await samples(2.5, 5))];
  expect(pieces).toHaveLength(whole.length);
  // The tone's peak is 0.5 and the music's volume 0.5, which makes 0.25. Only the beginning is
  // measured, before the voice starts.
  expect(Math.max(...whole.slice(0, rate / 2))).toBeCloseTo(0.25, 2);
  // A missing sample counts as 9, which no tone reaches, so it fails the comparison.
  expect(whole.every((sample, index) => Math.abs(sample - (pieces[index] ?? 9)) < 0.001)).toBe(true);
});

test('a cancelled export ends at once, and its file is gone', async () => {
  const end = new AbortController();
  const frames: string[] = [];
  const tell = (status: string) => {
    frames.push(status);
    // The space after the number keeps frames 30 to 39 from matching.
    if (status.startsWith('Drawing frame 3 ')) end.abort();
  };
  await expect(make(documentOf(scene({})), 'mp4', { signal: end.signal, tell })).rejects.toThrow();
  // Nothing was told after the abort, so no fourth frame was begun.
  expect(frames.at(-1)).toBe('Drawing frame 3 of 60');
  // The folder is not created here, so it must already exist, and the check below wants it empty.
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('films');
  expect((await folder.keys().next()).done).toBe(true);
});

test.each([
  [1280, 720, 30, '1F'],
  [1920, 1080, 30, '28'],
  [1920, 1080, 60, '2A'],
  [2560, 1440, 30, '32'],
  [3840, 2160, 30, '33'],
  [3840, 2160, 60, '34'],
  [4096, 4096, 30, '34'],
])('H.264 of %i × %i at %i frames a second has the level %s', (width, height, fps, level) => {
  // Several rows sit close to a limit: 1280 × 720 has 3600 blocks and 108,000 a second at 30
  // frames, exactly what the first level allows. 1080 lines need 68 rows of blocks, since 67.5 is
  // rounded up. 4096 × 4096 exceeds every level and gets the last one.
  expect(avcCodecs(width, height, fps)).toEqual([`avc1.6400${level}`, `avc1.4D00${level}`, `avc1.42E0${level}`]);
});

test.each([
  ['mp4', 720, 1080, 1920, 720, 1280],
  ['webm', 1080, 1920, 1080, 1920, 1080],
  ['mp4', 720, 1281, 720, 1282, 720],
  ['gif', 720, 1920, 1080, 640, 360],
  ['gif', 720, 500, 500, 500, 500],
  ['png', 720, 1920, 1080, 1920, 1080],
] as const)('an %s with %i lines of a video of %i × %i has %i × %i pixels', (format, quality, width, height, ...size) => {
  // Film sides are rounded to even numbers, so 1281 becomes 1282. A GIF is at most 640 wide and is
  // not enlarged, so 500 stays 500.
  const { w, h } = outSize(documentOf(scene({ w: width, h: height })), format, quality);
  expect([w, h]).toEqual(size);
});

test.each([
  ['mp4', 480, 1920, 1080],
  ['mp4', 480, 1080, 1920],
  ['gif', 480, 1500, 500],
] as const)(
  'the ground of an %s with %i lines of a video of %i × %i reaches over all its edges',
  async (format, quality, ...[width, height]) => {
    const document = documentOf(scene({ w: width, h: height, bg: { color: '#ffffff' } }));
    // Rounding changes the shape a little: 1920 × 1080 at 480 lines is 853.3 wide and becomes 854,
    // and a GIF of 1500 × 500 is 213 high instead of 213.3.
    const { w, h } = outSize(document, format, quality);
    const canvas = new OffscreenCanvas(w, h);
    const raster = new QZ_VideoRaster(document);
    await raster.prepare();
    await raster.frame(canvas, 1);
    raster.release();
    // The last pixel at the bottom right. Ground that stopped short of the edge would leave it
    // partly transparent.
    const { data } = (canvas.getContext('2d') as OffscreenCanvasRenderingContext2D).getImageData(w - 1, h - 1, 1, 1);
    expect([...data]).toEqual([255, 255, 255, 255]);
  },
);

test('a GIF is short, above all with a recording', () => {
  const long = (dur: number, els: object[] = []) => limitError(documentOf(scene({ dur, els })), 'gif');
  // Sixteen seconds lie between the two limits, so the same length passes without a clip and fails
  // with one.
  expect(long(16)).toBe('');
  expect(long(16, [clip])).toBe('A GIF holds up to 15 seconds when it has a screen recording. Export MP4 instead, or shorten the video.');
  expect(long(31)).toBe('A GIF holds up to 30 seconds. Export MP4 instead, or shorten the video.');
  expect(limitError(documentOf(), 'mp4')).toBe('Add a scene first.');
});

test('a poster has all of the first scene', () => {
  const box = (dur: number) => ({ type: 'shape', anim: { in: { fx: 'fade', at: 0.5, dur } } });
  const times = [scene({}), scene({ els: [box(0.5)] }), scene({ els: [box(3)] })].map((first) => posterTime(documentOf(first)));
  // The poster comes 0.05 seconds after the last entrance: 0.05 with none, and 1.05 for one from
  // 0.5 to 1. The third would end at 3.5, past the scene's two seconds, and is held at 1.95.
  expect(times).toEqual([0.05, 1.05, 1.95].map((time) => expect.closeTo(time, 5)));
});

test('what is drawn has room around its element', () => {
  const element = cleanEl({ type: 'shape', x: 10, y: 20, w: 100, h: 50 }) as DesignElement;
  // The margin is 12 percent of the longer side plus 40, here 52, on each side: 10 - 52 is -42,
  // and 100 + 104 is 204.
  expect(boxOf(element)).toEqual({ x: -42, y: -32, w: 204, h: 154 });
});
