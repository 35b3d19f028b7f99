import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

/** Stand-ins for the programs that only macOS has. */
const programs = {
  osacompile: 'mkdir -p "$2/Contents/Resources"',
  plutil: 'test -n "$5"',
  codesign: 'test -x "$4/Contents/Resources/start"',
};

test('the application for macOS starts this checkout, wherever that lies, with its files, and shows its icon', async () => {
  const home = mkdtempSync(join(tmpdir(), 'quazel-home-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  mkdirSync(join(home, 'bin'));
  for (const [name, work] of Object.entries(programs)) writeFileSync(join(home, 'bin', name), `#!/bin/sh\n${work}`, { mode: 0o755 });
  vi.stubEnv('PATH', `${join(home, 'bin')}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  // The space and the apostrophe would break a start script that left its paths unquoted.
  const checkout = join(home, "Ada's work");
  for (const name of ['scripts', 'extension/icon.png']) cpSync(name, join(checkout, name), { recursive: true });
  writeFileSync(join(checkout, 'scripts', 'start.mjs'), 'console.log(import.meta.dirname, process.argv[2])');
  // Imported from the copy, as the module derives its root from its own folder.
  const { addToApplications } = await import(join(checkout, 'scripts', 'mac-application.mjs'));
  await addToApplications(home);
  const resources = join(home, 'Applications', 'Quazel.app', 'Contents', 'Resources');
  // No PATH is handed on, so the script must name Node by its full path.
  const told = execFileSync(join(resources, 'start'), ['My plan.wire'], { encoding: 'utf8', env: {} });
  expect(told).toBe(`${checkout}/scripts My plan.wire\n`);
  const icon = readFileSync(join(resources, 'quazel.icns'));
  // Each length includes its own header: a picture of 1000 bytes gives 1016 and 1008.
  expect([icon.readUInt32BE(4), icon.readUInt32BE(12)]).toEqual([icon.length, icon.length - 8]);
});
