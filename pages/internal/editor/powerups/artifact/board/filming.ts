/*
 * Films a prototype while a list of taps is played on it, encodes the film as an MP4 and puts it
 * on the page as a video component beside the application. `video` leads: it brings the arguments
 * into range, asks for permission, lets the shell film, then hands the film to `encode`,
 * `pointerTrack` and `show` in that order. `encode` and `pointerTrack` both take their geometry
 * from `layOut`, so the recorded clicks lie where the screen is drawn. While a recording runs,
 * `board.filming` turns further requests away.
 */
import { isInApplication, shell } from '#common/shell.ts';
import { endNotice, notice } from '#common/widgets/notice.ts';
import { clamp } from '#contract/clamp.ts';
import type { Film } from '#contract/main/filming.ts';
import { isRecord } from '#contract/plain-data.ts';
import { writtenText } from '#editor/components/base/layers.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { EventTrack } from '../../video/motion/recordings.ts';
import type { QZ_VideoMaker_ID } from '../../video/QZ_VideoMaker_ID.ts';
import { readRecording } from '../../video/recordings/recording-of.ts';
import { storeTrack } from '../../video/recordings/tracks.ts';
import type { Operation, QZ_ArtifactBoard } from './ArtifactBoard.ts';
import { cleanText } from './clean.ts';
import { bodyOf, type HeldDevice } from './device-body.ts';
import { mustAllow } from './pictures.ts';
import { Refused } from './Refused.ts';
import { playInfo } from './seeing.ts';

/**
 * The text also identifies the notice when it is ended, so both calls have to pass this same
 * constant.
 */
const underWay = 'Recording the prototype…';
/**
 * Taps beyond this number are dropped without an error.
 */
const mostTaps = 60;
/** The pause before a tap that has no time of its own, in milliseconds. */
const usualPause = 900;
/** Width by height of the video. */
const ratios: Readonly<Record<string, number>> = { '16:9': 16 / 9, '9:16': 9 / 16, '4:3': 4 / 3, '1:1': 1 };

type Given = Readonly<Record<string, unknown>>;
type Play = ReturnType<typeof playInfo>;

/** What a recording is asked for, whatever the application sends. */
export function videoArgs({ device, taps, start, pointer, ratio, bg, zoom, quality, title }: Given, play: Play) {
  const short = (value: unknown, most: number) => (typeof value === 'string' ? value.slice(0, most) : '');
  // Zero stands for "not given": a quality of 0 becomes 1080, and a tap whose `w` is 0 gets the
  // usual pause.
  const whole = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : 0);
  return {
    play,
    ...screenOf(heldOf(isRecord(device) ? device : {}), play),
    taps: (Array.isArray(taps) ? taps.slice(0, mostTaps) : []).map((tap) => {
      // `Object` turns null or a bare number into an object, so a malformed tap becomes zeros
      // instead of throwing.
      const { x, y, w } = Object(tap) as Given;
      return { x: whole(x), y: whole(y), w: whole(w) };
    }),
    start: short(start, 64),
    pointer: short(pointer, 10),
    ratio: short(ratio, 10),
    bg: short(bg, 10),
    zoom: zoom !== false,
    quality: whole(quality) || 1080,
    title: cleanText(title, 80),
  };
}

/**
 * The flags differ in their defaults: `land` and `unfold` need an explicit true, `flipOpen` and
 * `lid` stay true unless they are exactly false.
 */
const heldOf = ({ device, finish, land, unfold, flipOpen, lid }: Given): HeldDevice => ({
  device: typeof device === 'string' ? device.trim().slice(0, 40) : '',
  finish: Number.isFinite(finish) ? Number(finish) : 0,
  land: land === true,
  unfold: unfold === true,
  flipOpen: flipOpen !== false,
  lid: lid !== false,
});

/** The screen of a device as it is held, and the device around it. */
function screenOf(held: HeldDevice, { width, height }: Play) {
  // Folding comes before turning: 390 × 844 unfolds to 780 × 844, and lying on its side that
  // becomes 844 × 780.
  const [w, h] = [held.unfold ? 2 * width : width, held.flipOpen ? height : Math.round(height / 2)];
  const screen = held.land ? { width: Math.max(w, h), height: Math.min(w, h) } : { width: w, height: h };
  return { screen, body: bodyOf(held, screen) };
}

/** Records a prototype while it is clicked through, and opens that in a new video beside the application. */
export const video: Operation<'video'> = async (board, given, gesture) => {
  const [, item] = board.mustLink(given.cid);
  const args = videoArgs(given, playInfo(item, true));
  const library = await board.editor.use('imageController');
  // A window of the application films it, and the library has to take videos.
  if (!isInApplication || qz_main.FILEMODE || !library?.kinds.includes('video')) throw new Refused('not-available');
  mustAllow(board, 'canUploadImage');
  const mustBeFree = () => {
    if (board.filming) throw new Refused('busy');
  };
  // Asked before the permission as well, so that nobody is asked about a recording that could not
  // start.
  mustBeFree();
  await board.permit('video', gesture);
  // Another request may have waited for the same answer.
  mustBeFree();
  // Nothing is awaited between the last check and this line, so two requests cannot both get past
  // it.
  board.filming = true;
  notice(underWay, { icon: 'video', time: 600_000 });
  try {
    const { url } = args.play;
    const { width, height } = args.screen;
    const tall = clamp(args.quality, 240, 1440);
    const taps = args.taps.map((tap) => ({ x: tap.x, y: tap.y, after: clamp(tap.w || usualPause, 200, 10_000) }));
    // The scale brings the film near the wanted height: 1080 for a screen of 844 gives about 1.28,
    // while a screen of 400 would need 2.7 and stays at 2.
    const film = await shell.filmPrototype({ url, width, height, start: args.start, taps, scale: clamp(tall / height, 0.5, 2) });
    const look = { ...args, width, height, tall, taps };
    const content = await encode(film, look);
    // Filming and encoding take a while, so the right to write is checked again before anything is
    // stored.
    board.mustWrite();
    // An empty `pointer` counts as wanted; only the word "none" together with no zoom leaves the
    // track out.
    const track = args.zoom || args.pointer !== 'none' ? pointerTrack(film, look) : undefined;
    // The `await` matters: without it `finally` would end the notice and free the board while the
    // video is still being stored and placed.
    return await show(board, content, { ...args, title: args.title || writtenText(item).trim() || board.labelOf(item), track });
  } finally {
    endNotice(underWay);
    board.filming = false;
  }
};

interface Look extends Pick<ReturnType<typeof videoArgs>, 'body' | 'pointer' | 'ratio' | 'bg'> {
  readonly width: number;
  readonly height: number;
  readonly tall: number;
  readonly taps: readonly { readonly x: number; readonly y: number }[];
}

/**
 * The usual 4:2:0 video formats halve the colour planes, so both sides have to be even: 271
 * becomes 272.
 */
const even = (length: number) => 2 * Math.round(length / 2);
const perSecond = 25;

/** The size of the film, and where the screen lies in it. */
function layOut({ width, height, tall, ratio, body }: Look) {
  // A bare screen without a known ratio fills the film to its edges; a device or a ratio gets 6%
  // of the height around it.
  const margin = body || ratio in ratios ? 0.06 * tall : 0;
  const { side, top, bottom } = body ?? { side: 0, top: 0, bottom: 0 };
  const whole = { width: width + 2 * side, height: height + top + bottom };
  const scale = (tall - 2 * margin) / whole.height;
  const size = { width: even(ratios[ratio] ? tall * (ratios[ratio] ?? 1) : whole.width * scale + 2 * margin), height: even(tall) };
  // The height alone may make it too wide for a fixed ratio. A bare 1280 × 800 screen in a 9:16
  // film of 608 × 1080 could be scaled by 1.19 in height, but its width allows only 0.37.
  const fitting = Math.min(scale, (size.width - 2 * margin) / whole.width);
  const [left, above] = [(size.width - whole.width * fitting) / 2, (size.height - whole.height * fitting) / 2];
  // This is the corner of the screen and not of the device, because `DeviceBody.draw` expects the
  // screen at the origin.
  return { size, fitting, left: left + side * fitting, top: above + top * fitting };
}

/** What the pointer did in the film: it comes to each place shortly before it is pressed there. */
export function pointerTrack({ pressed }: Film, look: Look): EventTrack {
  const { size, fitting, left, top } = layOut(look);
  // The n-th press belongs to the n-th tap. Seconds become milliseconds, and places on the screen
  // become pixels of the film.
  const clicks = pressed.map((second, tap) => {
    const { x = 0, y = 0 } = look.taps[tap] ?? {};
    return [Math.round(second * 1000), Math.round(left + x * fitting), Math.round(top + y * fitting)] as const;
  });
  const samples = clicks.flatMap((click, index) => {
    const [ms, x, y] = click;
    // The first move starts in the middle of the film, each later one at the click before it.
    const [, fromX, fromY] = clicks[index - 1] ?? [0, size.width / 2, size.height / 2];
    // For a click at 2000 ms the pointer sets out at 1500, arrives at 1900 and rests there until
    // it presses.
    const steps = [0, 0.25, 0.5, 0.75, 1].map((share) => [
      ms - 500 + 400 * share,
      fromX + (x - fromX) * share,
      fromY + (y - fromY) * share,
    ]);
    return [...(steps as unknown as (typeof click)[]), click];
  });
  return { surface: 'browser', w: size.width, h: size.height, samples, clicks };
}

/** Encodes a film as a video, each picture in the middle of its ground. */
export async function encode({ pictures, seconds }: Film, look: Look): Promise<Blob> {
  const { BufferTarget, CanvasSource, getFirstEncodableVideoCodec, Mp4OutputFormat, Output } = await import('mediabunny');
  const { width, height } = look;
  const { size, fitting, left, top } = layOut(look);
  const canvas = new OffscreenCanvas(size.width, size.height);
  const paper = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const codec = await getFirstEncodableVideoCodec(['avc', 'vp9', 'av1'], size);
  if (!codec) throw new Refused('not-available');
  const [target, source] = [new BufferTarget(), new CanvasSource(canvas, { codec, bitrate: 4e6 })];
  const output = new Output({ format: new Mp4OutputFormat(), target });
  output.addVideoTrack(source);
  // The track has to be added before the output starts, and pictures can be added only after that.
  await output.start();
  let shown = -1;
  let picture: ImageBitmap | undefined;
  for (let frame = 0; frame < Math.max(1, Math.round(seconds * perSecond)); frame++) {
    const at = frame / perSecond;
    // The last picture taken by this moment is shown; before the first one's time, the first is
    // used.
    const index = Math.max(
      0,
      pictures.findLastIndex((each) => each.at <= at),
    );
    // A picture that stands for many frames is decoded once. As `shown` starts at -1, the first
    // frame decodes its picture.
    const jpeg = index === shown ? undefined : pictures[index]?.jpeg;
    if (jpeg) picture = await createImageBitmap(new Blob([Uint8Array.fromBase64(jpeg)], { type: 'image/jpeg' }));
    shown = index;
    paper.fillStyle = /^#[0-9a-f]{6}$/i.test(look.bg) ? look.bg : '#e9eeec';
    paper.fillRect(0, 0, size.width, size.height);
    // From here on one unit is a pixel of the prototype's screen, for the body as for the picture.
    // The body's shadows read their scale from this transform.
    paper.setTransform(fitting, 0, 0, fitting, left, top);
    look.body?.draw(paper);
    // The clip has to be undone after the picture, or the next frame's ground would be painted
    // only inside the screen.
    paper.save();
    paper.beginPath();
    paper.roundRect(0, 0, width, height, look.body?.corner ?? 0);
    paper.clip();
    if (picture) paper.drawImage(picture, 0, 0, width, height);
    paper.restore();
    paper.resetTransform();
    await source.add(at, 1 / perSecond);
  }
  // The target has its buffer only once the output is finalized.
  await output.finalize();
  return new Blob([target.buffer as ArrayBuffer], { type: 'video/mp4' });
}

interface Told {
  readonly title: string;
  readonly track: EventTrack | undefined;
  /** The picture comes nearer where something is pressed. */
  readonly zoom: boolean;
  readonly pointer: string;
}

async function show(board: QZ_ArtifactBoard, content: Blob, { title, track, zoom, pointer }: Told): Promise<{ ok: true; cid: string }> {
  const { comp, editor } = board;
  const library = await editor.use('imageController');
  if (!library) throw new Refused('not-available');
  // Only the file name loses characters: "Café: flow" is stored as "Caf flow.mp4", while the
  // component keeps the full title.
  const name = title.replaceAll(/[^\w .()-]/g, '').trim() || 'Prototype';
  const stored = await library.storeBeside(new File([content], `${name}.mp4`, { type: 'video/mp4' }));
  if (track) await storeTrack(stored.image.id, track);
  const { zooms, ...recorded } = await readRecording(stored, title);
  const made = (await editor.newComponent('QZ_VideoMaker_ID')) as QZ_VideoMaker_ID | null;
  // The user may have turned to another page during the upload; the video is then not placed,
  // though its file is already stored.
  if (!made || !editor.EDITOR || comp.onPage !== editor.page) throw new Refused('failed');
  const at = { x: Math.round(comp.x + comp.width + 40), y: Math.round(comp.y) };
  QZ_ChangeManager.edit([made], () => {
    made.text = title;
    // The call takes the middle of the component, hence half its size is added to the wanted
    // corner.
    editor.loadNewComponent(made, at.x + made.width / 2, at.y + made.height / 2);
    made.seedFromClip({ ...recorded, ...(zoom && { zooms }), screen: { zoom, ripple: pointer !== 'none' } });
    // The shape of the video follows from the film, so it is placed afterwards.
    made.moveBy(at.x - made.x, at.y - made.y);
  });
  board.addLinks([made], true, true);
  return { ok: true, cid: made.cid };
}
