import { sendClip } from './box.ts';
import { thumbnailOf } from './pictures.ts';
import { answerMessages, type PointerRow, type RecorderRequest, type TabRecording } from './requests.ts';

// A hidden page: the popup closes as soon as the user works in the tab.

/** The greatest size of a recording, in pixels. */
const [widest, highest] = [1920, 1200];

/** The tab's own shape: in any other the browser would add black bars. A video has even sides. */
function sizeOf({ width, height }: TabRecording['tab']): object {
  if (!width || !height) return { maxWidth: widest, maxHeight: highest };
  const scale = Math.min(1, widest / width, highest / height);
  const [w, h] = [width, height].map((side) => 2 * Math.round((side * scale) / 2));
  return { minWidth: w, maxWidth: w, minHeight: h, maxHeight: h };
}

/** In bytes. A project takes no larger file. */
const largest = 48e6;

/** In milliseconds: a busy machine needs a moment for the first second of a video. */
const patience = 4000;

let recorder: MediaRecorder | undefined;
/** What the pointer has done since then. */
const pointer: PointerRow[] = [];
let hasBegun: Promise<unknown> | undefined;

answerMessages<RecorderRequest>('record', async ({ record }) => {
  if (record !== 'end') {
    recorder = await start(record);
    return;
  }
  // A user who ends the recording at once gets what there is, and not nothing.
  await Promise.race([hasBegun, new Promise((resolve) => setTimeout(resolve, patience))]);
  if (recorder?.state === 'recording') recorder.stop();
});

answerMessages<{ pointer: readonly PointerRow[] }>('pointer', async ({ pointer: rows }) => {
  pointer.push(...rows);
  return true;
});

/** When it ends, by the user or with its tab, it sends what was recorded, and says how that went. */
async function start(recording: TabRecording): Promise<MediaRecorder> {
  const source = { chromeMediaSource: 'tab', chromeMediaSourceId: recording.stream };
  // The browser's own way to name a tab, which the types of the web do not know.
  const constraints = {
    video: { mandatory: { ...source, ...sizeOf(recording.tab) } },
    audio: { mandatory: source },
  } as MediaStreamConstraints;
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  // What is recorded would be silent for the user.
  const sound = new AudioContext();
  sound.createMediaStreamSource(stream).connect(sound.destination);
  // The first picture takes a moment to come.
  const thumb = await readThumbnail(stream);
  const recorder = new MediaRecorder(stream, { mimeType: 'video/webm', videoBitsPerSecond: 2_000_000 });
  const pieces: Blob[] = [];
  let started = Date.now();
  recorder.addEventListener('start', () => {
    started = Date.now();
  });
  recorder.addEventListener('dataavailable', ({ data }) => {
    pieces.push(data);
    if (pieces.reduce((size, piece) => size + piece.size, 0) > largest && recorder.state === 'recording') recorder.stop();
  });
  recorder.addEventListener('stop', async () => {
    const durationMs = Date.now() - started;
    for (const track of stream.getTracks()) track.stop();
    const send = async () => {
      if (pieces.every((piece) => piece.size === 0)) throw new Error('Nothing was recorded.');
      const { picture, width: w, height: h } = thumb;
      const clip = { ...recording.clip, kind: 'clip:video', durationMs, w, h, thumb: picture } as const;
      const events = new Blob([JSON.stringify(trackOf(started, w, h))], { type: 'application/json' });
      await sendClip(clip, { video: new Blob(pieces, { type: 'video/webm' }), events }, recording.connection);
      return '';
    };
    await chrome.runtime.sendMessage({ ended: await send().catch(({ message }: Error) => message), clip: recording.clip.uid });
  });
  hasBegun = new Promise<void>((resolve) => {
    // At first only an empty cluster comes.
    recorder.addEventListener('dataavailable', ({ data }) => data.size > 1 && resolve());
  });
  recorder.start(500);
  return recorder;
}

/** In milliseconds from the start of the recording, and in its pixels. */
function trackOf(started: number, w: number, h: number): object {
  const rows = (isWanted: (row: PointerRow) => boolean) =>
    pointer
      .filter((row) => row[0] >= started && isWanted(row))
      .map(([time, x, y]) => [time - started, Math.round(x * w), Math.round(y * h)]);
  return { surface: 'browser', w, h, samples: rows(() => true), clicks: rows(([, , , isClick]) => isClick) };
}

async function readThumbnail(stream: MediaStream): Promise<{ picture: string; width: number; height: number }> {
  const video = Object.assign(document.createElement('video'), { muted: true });
  video.srcObject = stream;
  await video.play();
  const { videoWidth: width, videoHeight: height } = video;
  const picture = await thumbnailOf(await createImageBitmap(video));
  video.srcObject = null;
  return { picture, width, height };
}
