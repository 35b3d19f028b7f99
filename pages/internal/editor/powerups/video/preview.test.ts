/*
 * Runs the preview player against small documents and a mocked owner, in real time where something
 * plays. The tests follow the playhead through playing, seeking and changes of the document, then
 * look at the drawn SVG, at a recording's pointer and at refused sound. They share one player
 * variable, which open() fills anew and afterEach ends.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { readVideo } from '#contract/powerups/video.ts';
import { CURSOR_PATH } from './motion/recordings.ts';
import { VideoPreview } from './VideoPreview.ts';

const scene = (id: string, dur: number, more = {}) => ({ id, w: 400, h: 200, dur, ...more });
/**
 * The scenes start at 0, 1 and 1.5 s, and the whole lasts 2.5 s; the times expected below build on
 * this.
 */
const three = readVideo({ pages: [scene('a', 1), scene('b', 0.5), scene('c', 1)] });

// An empty object leaves FILEMODE undefined for code that reads this global.
globalThis.qz_main = {};
let player: VideoPreview;
afterEach(() => player.end());

function open(document = three) {
  const owner = { changed: vi.fn(), moved: vi.fn(), turnTo: vi.fn() };
  player = new VideoPreview(owner);
  player.show(document);
  return owner;
}

test('a scene plays once, and is edited again afterwards', async () => {
  const { turnTo, moved } = open();
  player.playScene(1);
  expect([player.t, player.playing, player.isOn]).toEqual([1, true, true]);
  // Polling is needed because the half second of scene b really passes.
  await expect.poll(() => player.playing).toBe(false);
  // The moment where two scenes meet belongs to the later one.
  expect([player.t, player.isOn, player.scene]).toEqual([1.499, false, 1]);
  // Several calls of moved show that the playhead advanced in steps instead of jumping to the end.
  expect([moved.mock.calls.length > 5, turnTo.mock.lastCall]).toEqual([true, ['b']]);
});

test('a scene that others shorten while it plays ends with itself', async () => {
  open();
  player.playScene(0);
  // Scene a now runs from 2 to 2.5 s, so playing has to stop just before 2.5, at index 1, and not
  // after the one second that it had at the start.
  player.show(readVideo({ pages: [scene('x', 2), scene('a', 0.5), scene('b', 3)] }));
  await expect.poll(() => player.playing).toBe(false);
  expect([player.t, player.scene]).toEqual([expect.closeTo(2.499), 1]);
});

test('at the end the last frame stays, and playing begins anew', async () => {
  const { turnTo } = open();
  player.seek(99);
  // A time beyond the end is held at the total of 2.5 s, which still counts as scene c.
  expect([player.t, turnTo.mock.lastCall]).toEqual([2.5, ['c']]);
  player.play();
  expect(player.t).toBe(0);
  player.seek(2.4);
  player.play();
  await expect.poll(() => player.playing).toBe(false);
  // Unlike playScene, playing the whole video leaves the preview on when it ends.
  expect([player.t, player.isOn]).toEqual([2.5, true]);
});

test('the playhead stays in its scene while others change what comes before', () => {
  open();
  // This is 0.2 s into scene b, and that distance is what the player has to keep.
  player.seek(1.2);
  player.show(readVideo({ pages: [scene('x', 3), ...three.pages] }));
  // Scene b now starts at 3 + 1 = 4 s, hence 4.2.
  expect([player.t, player.scene]).toEqual([expect.closeTo(4.2), 2]);
  player.show(readVideo({ pages: [scene('x', 3), scene('b', 0.1)] }));
  expect(player.t).toBeCloseTo(3.2);
  // Scene b is gone, so there is no place to keep, and the playhead ends up at the end of the one
  // scene left.
  player.show(readVideo({ pages: [scene('c', 1)] }));
  expect(player.t).toBe(1);
});

test('a frame moves what is there, and only letters on their way are drawn anew', () => {
  const anim = { in: { fx: 'rise', at: 0, dur: 1 } };
  const els = [
    { id: 's', type: 'shape', w: 50, h: 50, anim },
    { id: 't', type: 'text', text: 'Twelve', anim: { in: { fx: 'type', at: 0, dur: 1 } } },
  ];
  open(readVideo({ pages: [scene('a', 3, { els })] }));
  player.seek(0.2);
  // The node itself is kept to compare identity later; the motion is read from its parent, which
  // carries the transform.
  const shape = player.svg.querySelector('[data-id="s"]');
  const [place, words] = [shape?.parentElement?.getAttribute('transform'), player.svg.querySelector('[data-id="t"]')?.outerHTML];
  player.seek(0.6);
  expect(player.svg.querySelector('[data-id="s"]')).toBe(shape);
  expect(shape?.parentElement?.getAttribute('transform')).not.toBe(place);
  // The text is looked up again because its node may be replaced; typing shows 0.2 of it at first
  // and 0.6 now.
  expect(player.svg.querySelector('[data-id="t"]')?.outerHTML).not.toBe(words);
});

test('the pointer of a recording follows what was recorded', async () => {
  // The pointer goes from x = 0 to 1000 / 5 = 200 within a second, and the click falls on its last
  // sample.
  const track = { surface: 'browser', w: 400, h: 200, samples: [0, 1000].map((ms) => [ms, ms / 5, 100]), clicks: [[1000, 200, 100]] };
  // Each call gets a fresh Response, as a body can be read only once.
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(track));
  onTestFinished(() => fetched.mockRestore());
  // Place and recording have the same size, so recorded coordinates can be compared with drawn
  // ones directly.
  const place = { x: 0, y: 0, w: 400, h: 200, vw: 400, vh: 200, vdur: 2 };
  const clip = { type: 'clip', ...place, events: '/track.json', screen: { chrome: 'none', cursor: 1, ripple: true } };
  open(readVideo({ pages: [scene('a', 2, { els: [clip] })] }));
  const pointer = () => player.svg.querySelector(`[d="${CURSOR_PATH}"]`)?.getAttribute('transform');
  const rings = () => player.svg.querySelectorAll('circle[fill="none"]').length;
  player.seek(0);
  // The track arrives asynchronously, so the pointer is awaited here; later seeks can be checked
  // at once.
  await expect.poll(pointer).toMatch(/^translate\(0\.00 100/);
  expect(rings()).toBe(0);
  player.seek(1.2);
  // At 1.2 s the samples have ended, so the pointer rests at the last one, and the ring of the
  // click 0.2 s earlier still shows.
  expect(pointer()).toMatch(/^translate\(200\.00 100/);
  expect(rings()).toBe(1);
});

test('a window that lets no sound play says so once', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(new DOMException('', 'NotAllowedError'));
  const vo = { text: 'x', src: 'https://sounds.example/a.mp3', at: 0, dur: 1 };
  open(readVideo({ video: { music: { src: 'https://sounds.example/b.mp3' } }, pages: [scene('a', 1, { vo })] }));
  player.play();
  // Voice and music are both refused, so two failures have to lead to a single notice.
  await expect.poll(() => play.mock.calls.length).toBeGreaterThan(1);
  player.pause();
  const notices = document.body.textContent?.split("The browser didn't let the sound play.") ?? [];
  // Splitting at the message gives two parts exactly when it occurs once.
  expect(notices).toHaveLength(2);
  play.mockRestore();
});
