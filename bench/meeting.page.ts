/*
 * Four clients in one room send the same painted canvas as their camera, and the delay is the time
 * from a change of its colour until a video element shows it. One video plays a track forwarded by
 * the meeting, the other a track from a direct connection within this page. Both are measured by
 * the same function through the shared isWhite, so the two sides must not run at once.
 */
import { QZ_ProjectManager } from '#common/managers.ts';
import { MeetingClient, type MeetingOwner } from '#editor/features/meetings/client/MeetingClient.ts';
import type { Benchmark } from './benchmark.ts';
import { signIn } from './support/sign-in.ts';

const { user } = await signIn();
const roomid = crypto.randomUUID();
await QZ_ProjectManager.create(user, { id: roomid, title: 'Meeting', projectType: 'uidrawing', drawingType: 'wireframe' });

// Every camera shows this picture, which is all black or all white.
const camera = Object.assign(document.createElement('canvas'), { width: 160, height: 90 }).getContext('2d') as CanvasRenderingContext2D;
let isWhite = false;
/**
 * Painting goes on even when the colour stays, because a captured canvas gives a new frame only
 * when it is drawn on.
 */
const paint = () => Object.assign(camera, { fillStyle: isWhite ? '#fff' : '#000' }).fillRect(0, 0, 160, 90);
const painting = setInterval(paint, 66);
// Replaced before any client connects, so that no real camera is asked for and each call gets a
// stream of its own.
navigator.mediaDevices.getUserMedia = async () => camera.canvas.captureStream();

const forwarded: MediaStreamTrack[] = [];
const clients = ['one', 'two', 'three', 'four'].map((name) => {
  const onRemoteTrack: MeetingOwner['onRemoteTrack'] = (_clientid, _kind, track) => track && forwarded.push(track);
  // Answers every other event of the owner with a function that does nothing, so that only the
  // tracks are kept.
  const owner = new Proxy({}, { get: (_owner, event) => (event === 'onRemoteTrack' ? onRemoteTrack : () => {}) });
  const client = new MeetingClient(owner as MeetingOwner, name);
  client.connect({ roomid, audio: false, video: true });
  return client;
});
// Each of the four clients receives the video of the three others, which makes 12 tracks.
while (forwarded.length < 12) await wait(100);
const [ours, bare] = await Promise.all([play(forwarded.at(-1) as MediaStreamTrack), connectDirectly().then(play)]);

/** Measures from a change before one of four cameras to its showing for another member, against the same over a direct connection. */
export default {
  limit: 2,
  ours: () => measure(ours),
  bare: () => measure(bare),
  async tearDown() {
    clearInterval(painting);
    for (const client of clients) client.disconnect();
  },
} satisfies Benchmark;

async function measure(video: HTMLVideoElement): Promise<number> {
  const eye = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
  const shows = async () => {
    do {
      await wait(2);
      // The whole picture shrinks to one pixel, whose red value tells white from black.
      eye.drawImage(video, 0, 0, 1, 1);
    } while ((eye.getImageData(0, 0, 1, 1).data[0] ?? 0) > 128 !== isWhite);
  };
  const delays: number[] = [];
  for (let time = 0; time < 5; time++) {
    // The old colour must have arrived first, or a late frame could pass for the change.
    await shows();
    // The random part spreads the changes over the 66 ms between two paintings; the wait for the
    // next painting counts on both sides.
    await wait(100 + 66 * Math.random());
    const start = performance.now();
    isWhite = !isWhite;
    await shows();
    delays.push(performance.now() - start);
  }
  // The middle of five, so one stray delay does not matter: 80, 90, 95, 120 and 300 give 95.
  return delays.sort((one, other) => one - other)[2] as number;
}

async function connectDirectly(): Promise<MediaStreamTrack> {
  const [from, to] = [new RTCPeerConnection(), new RTCPeerConnection()];
  from.onicecandidate = ({ candidate }) => candidate && to.addIceCandidate(candidate);
  to.onicecandidate = ({ candidate }) => candidate && from.addIceCandidate(candidate);
  from.addTrack(camera.canvas.captureStream().getTracks()[0] as MediaStreamTrack);
  for (const [one, other] of [
    [from, to],
    [to, from],
  ] as const) {
    // Without an argument this makes an offer in the first round and, as the other side then holds
    // that offer, an answer in the second.
    await one.setLocalDescription();
    await other.setRemoteDescription(one.localDescription as RTCSessionDescription);
  }
  return to.getReceivers()[0]?.track as MediaStreamTrack;
}

async function play(track: MediaStreamTrack): Promise<HTMLVideoElement> {
  // Browsers let a muted video start without a click.
  const video = Object.assign(document.createElement('video'), { muted: true, srcObject: new MediaStream([track]) });
  document.body.append(video);
  await video.play();
  return video;
}

function wait(time: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, time));
}
