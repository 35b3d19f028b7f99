/*
 * Runs endWhenStuck in a program of its own, since the kill would otherwise end the test runner.
 * The types are stripped from its source, a call with a limit of 2 seconds and some work are
 * appended, and the test compares what the program wrote to stderr and the signal that ended it.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { transformWithOxc } from 'vite';
import { expect, onTestFinished, test } from 'vitest';

test('a program that is stuck ends, and one that works goes on', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-stuck-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const source = join(import.meta.dirname, 'end-when-stuck.ts');
  const { code } = await transformWithOxc(readFileSync(source, 'utf8'), source);
  const run = async (work: string) => {
    const file = join(folder, 'program.mjs');
    writeFileSync(file, `${code}\nendWhenStuck(2);\n${work}`);
    const program = spawn(process.execPath, [file], { stdio: ['ignore', 'ignore', 'pipe'] });
    // Both waits begin together, so an exit while stderr is still being read is not missed.
    const [said, [, signal]] = await Promise.all([text(program.stderr), once(program, 'exit')]);
    return [said, signal];
  };
  expect(await run('setTimeout(() => { for (;;); }, 100);')).toEqual([
    'The service has answered nobody for 2 seconds, and ends.\n',
    'SIGKILL',
  ]);
  // Waiting for a timer is not being stuck: the beats go on for twice the limit. The program then
  // ends by itself, so neither the beat nor the watching thread keeps it alive.
  expect(await run('setTimeout(() => {}, 4000);')).toEqual(['', null]);
});
