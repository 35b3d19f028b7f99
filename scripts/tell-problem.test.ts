/*
 * Runs tellProblem in a Node process of its own, with a fake zenity first in PATH that records
 * what it would show.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test.each([
  ['a menu', {}, '--text=There is no "disk".'],
  ['a terminal', { npm_lifecycle_event: 'start' }, ''],
])('whoever starts the application from %s reads there why it does not start', (_place, env, shown) => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-box-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The sentence is the fourth argument that tellProblem gives zenity, and $0 puts the record
  // beside the program.
  writeFileSync(join(folder, 'zenity'), '#!/bin/sh\nprintf %s "$4" > "$0.shown"', { mode: 0o755 });
  // Without this file, reading would fail where no box opens.
  writeFileSync(join(folder, 'zenity.shown'), '');
  const script = `import(${JSON.stringify(join(import.meta.dirname, 'tell-problem.mjs'))}).then((box) => box.tellProblem('There is no "disk".'))`;
  execFileSync(process.execPath, ['-e', script], { env: { PATH: `${folder}:/usr/bin:/bin`, ...env }, stdio: 'pipe' });
  expect(readFileSync(join(folder, 'zenity.shown'), 'utf8')).toBe(shown);
});
