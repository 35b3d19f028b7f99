/*
 * Runs the updater against a release served by a test publisher, with shell scripts standing in
 * for the system's programs. One helper lays out the installed application and the zipped release,
 * and the signer given for each decides whether the check passes. The tests then follow the
 * events, errors and folders that result.
 */
import { once } from 'node:events';
import { chmodSync, readdirSync, readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { zipFolder } from '../files/zip-folder.ts';
import { MacUpdates } from './MacUpdates.ts';
import { Publisher } from './testing.ts';

/** Stand-ins for the programs of macOS: the file "signer" of an application is its signature. */
const programs = {
  codesign: `#!/bin/sh
    if [ "$1" = --display ]; then [ -s "$4/signer" ] && echo "designated => anchor $(cat "$4/signer")"
    else [ "$4" = "-R=anchor $(cat "$5/signer")" ]; fi`,
  ditto: '#!/bin/sh\nunzip -q "$3" -d "$4"',
  open: '#!/bin/sh',
};

afterEach(() => void vi.unstubAllEnvs());

async function updatesOf(signer: string, newSigner: string) {
  const publisher = await Publisher.start();
  const bin = publisher.write('bin', programs);
  for (const name of Object.keys(programs)) chmodSync(join(bin, name), 0o755);
  // The scripts' folder comes first so that they win; the rest stays because they call `cat` and
  // `unzip`.
  vi.stubEnv('PATH', bin + delimiter + process.env.PATH);
  const bundle = publisher.write('Applications/Quazel.app', { signer, version: '1' });
  publisher.write('www', { release: JSON.stringify({ url: `${publisher.url}/new.zip` }) });
  await writeFile(join(publisher.www, 'new.zip'), zipFolder(publisher.write('new', { signer: newSigner, version: '2' }), 'Quazel.app'));
  const quit = vi.fn();
  const updates = new MacUpdates(bundle, quit);
  updates.setFeedURL(`${publisher.url}/release`);
  return { updates, quit, version: () => readFileSync(join(bundle, 'version'), 'utf8'), beside: () => readdirSync(join(bundle, '..')) };
}

test('a release of the same signer takes the place of the application, but only when asked', async () => {
  const { updates, quit, version } = await updatesOf('us', 'us');
  updates.checkForUpdates();
  // The listener may come after the call, since staging first awaits the network.
  await once(updates, 'update-downloaded');
  expect(version()).toBe('1');
  updates.quitAndInstall();
  // Both renames are synchronous, so version 2 is readable at once.
  expect([version(), quit.mock.calls.length]).toEqual(['2', 1]);
});

test('a release of another signer leaves nothing behind', async () => {
  const { updates, beside } = await updatesOf('us', 'them');
  updates.checkForUpdates();
  // `once` rejects on an `error` event: "anchor us" does not match "anchor them", so the
  // verification exits with 1.
  await expect(once(updates, 'update-downloaded')).rejects.toThrow('codesign');
  expect(beside()).toEqual(['Quazel.app']);
});

test('a build without a signature takes no release', async () => {
  const { updates } = await updatesOf('', '');
  // The missing requirement throws synchronously, before any request, not as an event.
  expect(() => updates.checkForUpdates()).toThrow('not signed');
});
