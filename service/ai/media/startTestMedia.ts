import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { startTestServer } from '../../startTestServer.ts';

type Wish = Readonly<Record<string, unknown>>;

/** Has a program write a file, and answers what is in it. */
function written(name: string, program: string, options: (path: string) => readonly string[]): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-media-'));
  const path = join(folder, name);
  try {
    execFileSync(program, options(path), { stdio: 'ignore' });
    return readFileSync(path);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** A tone of so many hertz. */
export const tone = (hertz: number, seconds: number): Buffer =>
  written('tone.mp3', 'ffmpeg', (path) => ['-f', 'lavfi', '-i', `sine=${hertz}:d=${seconds}`, path]);

const makers: Readonly<Record<string, (wish: Wish) => Buffer | string>> = {
  '/v1/audio/speech': ({ input }) => written('line.wav', 'espeak-ng', (path) => ['-w', path, String(input)]),
  '/v1/sound-generation': ({ duration_seconds: seconds = 5 }) => tone(2000, Number(seconds)),
  '/video': ({ width, height }) => {
    const film = written('film.mp4', 'ffmpeg', (path) => ['-f', 'lavfi', '-i', `testsrc=s=${width}x${height}:d=1`, path]);
    return JSON.stringify({ data: [{ b64_json: film.toString('base64') }] });
  },
};

/** Starts a test server that reads aloud with a real voice, and makes a tone for music. `answer` may replace what it makes. */
export async function startTestMedia(answer: (path: string, wish: Wish) => Promise<Buffer | string | undefined> = async () => undefined) {
  const asked: { readonly path: string; readonly wish: Wish }[] = [];
  const { url, close } = await startTestServer(async (request, response) => {
    const { url: path = '' } = request;
    const wish: Wish = JSON.parse((await text(request)) || '{}');
    asked.push({ path, wish });
    const made = (await answer(path, wish)) ?? makers[path]?.(wish);
    response.writeHead(made ? 200 : 404).end(made);
  });
  return {
    asked,
    settings: { QZ_AI_MEDIA: url, QZ_AI_VOICE_MODEL: 'reader', QZ_AI_SOUND_MODEL: 'player', QZ_AI_VIDEO_MODEL: 'filmer' },
    close,
  };
}
