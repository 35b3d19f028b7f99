import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { madeOnce } from './made-once.ts';

/**
 * The `settings` of an application whose camera shows a test picture and whose microphone beeps. With a `pitch` the picture is tiny, and the
 * beeps have it; 0 is silence.
 */
export async function withFakeDevices(pitch?: number): Promise<Record<string, string>> {
  const folder = await madeOnce(`devices-${pitch}`, async (folder) => {
    const flags = ['--use-fake-device-for-media-stream'];
    if (pitch !== undefined) {
      await writeFile(join(folder, 'sound.wav'), beeps(pitch));
      await writeFile(join(folder, 'picture.y4m'), tinyFilm());
      flags.push(`--use-file-for-fake-audio-capture=${folder}/sound.wav`, `--use-file-for-fake-video-capture=${folder}/picture.y4m`);
    }
    await writeFile(join(folder, 'browser'), `#!/bin/sh\nexec "$REAL_BROWSER" ${flags.join(' ')} "$@"\n`, { mode: 0o700 });
  });
  return { QZ_BROWSER: join(folder, 'browser'), REAL_BROWSER: process.env.QZ_BROWSER || 'chromium' };
}

/** A second of sound. A steady tone would be taken for noise, and removed. */
function beeps(pitch: number): Buffer {
  const rate = 48_000;
  const wave = (index: number) => (index % (rate / 2) < rate * 0.3 ? 12_000 * Math.sin((2 * Math.PI * pitch * index) / rate) : 0);
  const words = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const format = words(16, 0x1_0001, rate, rate * 2, 0x10_0002);
  const samples = Buffer.from(Int16Array.from({ length: rate }, (_, index) => wave(index)).buffer);
  return Buffer.concat([
    Buffer.from('RIFF'),
    words(36 + samples.length),
    Buffer.from('WAVEfmt '),
    format,
    Buffer.from('data'),
    words(samples.length),
    samples,
  ]);
}

/** Five frames a second of 160 by 90 pixels, a blue slope that moves. */
function tinyFilm(): Buffer {
  const [width, height] = [160, 90];
  const frame = (step: number) => [
    Buffer.from('FRAME\n'),
    Uint8Array.from({ length: width * height }, (_, index) => 60 + (((index % width) + step * 8) % width)),
    Buffer.alloc((width * height) / 4, 170),
    Buffer.alloc((width * height) / 4, 100),
  ];
  return Buffer.concat([Buffer.from(`YUV4MPEG2 W${width} H${height} F5:1 Ip A1:1 C420jpeg\n`), ...[0, 1, 2, 3].flatMap(frame)]);
}
