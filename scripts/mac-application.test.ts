import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('the application for macOS starts this checkout, wherever that lies, and shows its icon', async () => {
  const home = mkdtempSync(join(tmpdir(), 'quazel-home-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const checkout = join(home, "Ada's work");
  for (const name of ['scripts', 'extension/icon.png']) cpSync(name, join(checkout, name), { recursive: true });
  writeFileSync(join(checkout, 'scripts', 'start.mjs'), 'console.log(import.meta.dirname)');
  const { addToApplications } = await import(join(checkout, 'scripts', 'mac-application.mjs'));
  addToApplications(home);
  const contents = join(home, 'Applications', 'Quazel.app', 'Contents');
  expect(execFileSync(join(contents, 'MacOS', 'Quazel'), { encoding: 'utf8', env: {} })).toBe(`${checkout}/scripts\n`);
  const icon = readFileSync(join(contents, 'Resources', 'quazel.icns'));
  expect([icon.readUInt32BE(4), icon.readUInt32BE(12)]).toEqual([icon.length, icon.length - 8]);
});
