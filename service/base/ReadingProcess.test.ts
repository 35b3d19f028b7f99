import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Work } from '../thread.ts';
import { ReadingProcess } from './ReadingProcess.ts';

test('a text that takes all memory is refused, and the next one is read', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-reading-'));
  const program = join(folder, 'program.mjs');
  // Texts of a quarter of a gigabyte: in a thread they would end these tests.
  const code = '([1, 2, 3].map(() => given.repeat(2 ** 27)).filter((text) => /b/.test(text)).length)';
  writeFileSync(program, `export default ({ given }) => ({ done: ${code} });`);
  const reading = new ReadingProcess(program);
  onTestFinished(() => {
    reading.end();
    rmSync(folder, { recursive: true });
  });
  const read = (given: string) => reading.run({ name: 'readPage', given } satisfies Work);
  await expect(read('\u4e2d')).rejects.toThrow('This text is too tangled to be read.');
  expect(await read('')).toEqual({ done: 0 });
  await expect(reading.run({ name: 'readPage', given: 1 })).rejects.toThrow('given.repeat is not a function');
});
