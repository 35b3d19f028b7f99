import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { ReadingProcess } from './ReadingProcess.ts';

/** A process that runs this code, of what is `given`. */
function startReading(code: string): (given: unknown) => Promise<unknown> {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-reading-'));
  const program = join(folder, 'program.mjs');
  writeFileSync(program, `export default ({ given }) => ({ done: ${code} });`);
  const reading = new ReadingProcess(program);
  onTestFinished(() => {
    reading.end();
    rmSync(folder, { recursive: true });
  });
  return (given) => reading.run({ name: 'readPage', given });
}

test('a text that takes all memory is refused, and the next one is read', async () => {
  // Texts of a quarter of a gigabyte: in a thread they would end these tests.
  const read = startReading('([1, 2, 3].map(() => given.repeat(2 ** 27)).filter((text) => /b/.test(text)).length)');
  await expect(read('\u4e2d')).rejects.toThrow('This text is too tangled to be read.');
  expect(await read('')).toEqual({ done: 0 });
  await expect(read(1)).rejects.toThrow('given.repeat is not a function');
});

test('a text is read although the process has ended since the last one', async () => {
  const read = startReading('process.pid');
  const { done } = (await read('')) as { done: number };
  // Nothing tells of the end before the next text is sent.
  process.kill(done, 'SIGKILL');
  expect(await read('')).not.toEqual({ done });
});

test('an error that holds what cannot be sent is told as it is, and so is a program that cannot be loaded', async () => {
  const read = startReading("(() => { throw new Error('No such tag', { cause: () => {} }); })()");
  await expect(read('')).rejects.toThrow('No such tag');
  await expect(startReading(') no program')('')).rejects.toThrow('Unexpected token');
});
