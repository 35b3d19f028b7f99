/*
 * Runs the player in a real browser against a bar of empty elements and reads the results from
 * their text, width and `hidden`. The sounds are short silent files built in memory.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Player, type Track } from './Player.ts';

const ids = ['Timer', 'Duration', 'Progress', 'PlayBtn', 'PauseBtn', 'Volume', 'BarFull', 'SliderBtn'].map((name) => `qzAudio${name}`);
const part = (id: string) => document.getElementById(id) as HTMLElement;

// A page may play sound once the user has pressed something.
beforeAll(async () => {
  document.body.textContent = 'Press here';
  await userEvent.click(document.body);
});

beforeEach(() => {
  // A fresh bar for each test, so no text or width is left from the one before.
  document.body.innerHTML = ['qzAudiotrack', 'waveform', ...ids].map((id) => `<div id="${id}"></div>`).join('');
});

/** A quarter of a second of silence. */
function silence(): string {
  // One byte each at 8000 a second, which makes 0.25 seconds.
  const samples = 2000;
  const bytes = new DataView(new ArrayBuffer(44 + samples));
  const write = (at: number, text: string) => [...text].forEach((letter, index) => void bytes.setUint8(at + index, letter.charCodeAt(0)));
  write(0, 'RIFF');
  write(8, 'WAVEfmt ');
  write(36, 'data');
  // The sizes are little-endian, hence the `true` below. The one at 4 leaves out the first 8
  // bytes: 44 + 2000 - 8 = 36 + 2000.
  for (const [at, value] of [
    [4, 36 + samples],
    [16, 16],
    [24, 8000],
    [28, 8000],
    [40, samples],
  ] as const)
    bytes.setUint32(at, value, true);
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    bytes.setUint16(at, value, true);
  // Samples of 8 bits are unsigned, so silence lies in the middle, at 128, and not at 0.
  for (let at = 44; at < 44 + samples; at++) bytes.setUint8(at, 128);
  return URL.createObjectURL(new Blob([bytes], { type: 'audio/wav' }));
}

const tracks = (): Track[] =>
  ['One', 'Two', 'Three'].map((title) => ({ title, file: silence(), howl: Object.assign(new Audio(silence()), { muted: true }) }));

test('it skips round both ends', () => {
  const player = new Player(tracks());
  expect(part('qzAudiotrack').textContent).toBe('One');
  // `skip` does not wait for the sound, but the title is set before `play` first waits, so it can
  // be read at once. From index 0, "prev" gives (0 + 2) % 3 = 2, the third track.
  const titles = ['prev', 'next', 'next', 'next'].map((direction) => {
    player.skip(direction);
    return part('qzAudiotrack').textContent;
  });
  expect(titles).toEqual(['Three', 'One', 'Two', 'Three']);
  player.pause();
});

test('it plays, moves to a place and empties the bar', async () => {
  const player = new Player(tracks());
  await player.play();
  expect([part('qzAudioPlayBtn').hidden, part('qzAudioPauseBtn').hidden]).toEqual([true, false]);
  player.pause();
  // The sound is paused, so this draws the bar once and no further frames follow.
  player.seek(0.5);
  expect(part('qzAudioProgress').style.width).toBe('50%');
  player.reset();
  expect([part('qzAudioTimer').textContent, part('qzAudioProgress').style.width, part('qzAudioPauseBtn').hidden]).toEqual([
    '0.00',
    '0%',
    true,
  ]);
  expect(player.formatTime(185)).toBe('3.05');
});

test('a file that cannot be played leaves the play button', async () => {
  // The failed `play` is swallowed by the player, so the test sees its effect on the buttons and
  // no exception.
  const player = new Player([{ title: 'Broken', file: 'data:audio/wav,broken' }]);
  await player.play();
  expect(part('qzAudioPlayBtn').hidden).toBe(false);
  player.reset();
});

test('the loudness moves the slider and holds for later tracks', async () => {
  const [first, second] = [new Player(tracks()), new Player(tracks())];
  first.volume(1);
  // The bar is 90% wide at full loudness, and the slider stands 3.25 further on.
  expect([part('qzAudioBarFull').style.width, part('qzAudioSliderBtn').style.left]).toEqual(['90%', '93.25%']);
  first.volume(0.25);
  await second.play();
  // The loudness was set through the other player: it is shared by the page and applied when a
  // track starts.
  expect(second.playlist[0]?.howl?.volume).toBe(0.25);
  second.pause();
});

test('after the last track it rests', async () => {
  const player = new Player([{ title: 'One', file: silence() }]);
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  await player.play();
  // The track brings no sound, so `play` has made one and attached the listener that this event
  // reaches.
  player.playlist[0]?.howl?.dispatchEvent(new Event('ended'));
  expect(part('qzAudioPlayBtn').hidden).toBe(false);
});
