/*
 * Runs the commands of the pack tool on a small build and checks what they write, in places with
 * openssl as an independent judge. Each test begins with a new Publisher, which has its own keys
 * and home; its run answers what a command prints and rejects when the command refuses. The
 * notarization test calls the hook directly and fakes the programs of macOS.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { unzip } from '../../files/unzip.ts';
import { readJSON, walk, writeJSON } from '../disk.ts';
import { Publisher } from '../testing.ts';
import { afterSignHook, runProgram } from './afterSignHook.ts';

let publisher: Publisher;
let build: string;

beforeEach(async () => {
  publisher = await Publisher.start();
  // Two files that no pack takes: one is skipped for its name, the other for its folder.
  build = publisher.build('build', { 'pages/.DS_Store': '', 'images/library/a.svg': '' });
});

test('openssl accepts the signature of a release, and verify notices each change', async () => {
  const { zip, manifest } = await publisher.publish(build, 'code', '1.1', '--notes', 'Grüße');
  const { signature, ...fields } = readJSON(manifest) as Record<string, string>;
  // The signature covers the other fields as JSON with sorted keys, and the array given to
  // stringify sets that order. The manifest has the signature in base64, while openssl wants the
  // bytes.
  publisher.write('', { body: JSON.stringify(fields, Object.keys(fields).sort()), signature: Buffer.from(`${signature}`, 'base64') });
  const options = 'pkeyutl -verify -pubin -inkey .quazel/ota/public.pem -rawin -in body -sigfile signature'.split(' ');
  expect(String(execFileSync('openssl', options, { cwd: publisher.home }))).toContain('Signature Verified Successfully');

  const verify = () => publisher.run(build, 'verify', manifest, '--zip', zip);
  expect(await verify()).toBe('valid code 1.1, zip matches');
  // Reversed, the zip keeps its size, so the size check passes and the digest has to notice the
  // change.
  writeFileSync(zip, readFileSync(zip).reverse());
  await expect(verify()).rejects.toThrow('INVALID: zip sha256 does not match manifest');
  // The zip is still reversed here, yet the signature is what fails, as it is checked first.
  writeJSON(manifest, { ...fields, signature, notes: '' });
  await expect(verify()).rejects.toThrow('INVALID: signature does not match');
});

test('a code zip holds the code and its description', async () => {
  // Another option follows --images-hash, so it has no value and the description gets null for the
  // hash.
  const { file, hash } = JSON.parse(await publisher.run(build, 'pack', 'code', '--version', '2', '--images-hash', '--out', publisher.www));
  const folder = join(publisher.home, 'unpacked');
  await unzip(file, folder);
  expect(walk(folder)).toEqual(['node/main.js', 'ota.json', 'package.json', 'pages/a.html']);
  const description = { shell: '1.0', minShell: '1.0', code: { version: '2', hash }, images: { version: '1.0', hash: null } };
  expect(readJSON(join(folder, 'ota.json'))).toEqual(description);
});

test('a shell is stamped with the version of a live pack only where it carries the same content', async () => {
  const [code, images] = [await publisher.publish(build, 'code', '1.4'), await publisher.publish(build, 'images', '1.2')];
  // The live code pack now differs from the build, so the code falls back to the shell's version
  // 1.0, while the unchanged images keep 1.2.
  publisher.write('build', { 'pages/a.html': 'changed' });
  const out = join(build, 'ota.json');
  await publisher.run(build, 'stamp', '--out', out, '--code-manifest', code.manifest, '--images-manifest', images.manifest);
  expect(readJSON(out)).toMatchObject({ minShell: '1.0', code: { version: '1.0' }, images: { version: '1.2' } });
});

test('a bundle holds the packages that run with it, and none is made while a native one lacks its compiled part', async () => {
  const packages = {
    '@photostructure/sqlite': {},
    sharp: {},
    '@napi-rs/keyring': {},
    compiled: {},
    'other-system': {},
    tool: { dev: true },
  };
  // The lock file lists other-system, which is never installed below; that must not stop the
  // bundle.
  const lock = { packages: Object.fromEntries(Object.entries(packages).map(([name, line]) => [`node_modules/${name}`, line])) };
  publisher.write('checkout', { 'package-lock.json': JSON.stringify(lock) });
  const install = (name: string, code = '') => publisher.write(`checkout/node_modules/${name}`, { 'index.js': code, 'package.json': '{}' });
  for (const name of ['@photostructure/sqlite', '@napi-rs/keyring', 'tool']) install(name, 'module.exports = Object');
  // This sharp is installed but cannot load until the package that it requires is there too.
  install('sharp', "require('compiled')");
  const out = join(publisher.home, 'shell');
  await expect(publisher.run(build, 'bundle', '--out', out)).rejects.toThrow('sharp does not load');
  install('compiled');
  // The same folder can serve again only because the failed run removed it; a folder left behind
  // would be refused.
  await publisher.run(build, 'bundle', '--out', out);
  const holds = (path: string) => existsSync(join(out, path));
  expect(['node/main.js', 'ota.json', 'node_modules/compiled', 'node_modules/tool'].map(holds)).toEqual([true, true, true, false]);
});

// Each line passes the checks that come before the one it fails: pack asks for --out, then the
// version, then the kind. The publisher has a key already, so keygen refuses.
test.each([
  ['keygen', /^refusing to overwrite /],
  ['pack code --version 1', '--out DIR required'],
  ['pack code --version --out x', '--version'],
  ['pack fonts --version 1 --out x', 'unknown kind: fonts'],
  ['manifest --kind code --zip nothing', '--zip FILE required'],
  ['verify nothing', 'INVALID: manifest is not an object'],
])('"%s" is refused', async (line, message) => {
  await expect(publisher.run(build, ...line.split(' '))).rejects.toThrow(message);
});

test('the command keeps its key private, and signs nothing that applications would reject', async () => {
  // The mask drops the bits for the type of the file, which stat gives along with the permissions.
  expect(statSync(join(publisher.home, '.quazel', 'ota', 'private.pem')).mode & 0o777).toBe(0o600);
  // Runs the script as a process of its own, which shows the exit status and both outputs.
  const checkKey = (QZ_OTA_PUBLIC_KEY: string) => {
    const env = { ...process.env, HOME: publisher.home, QZ_BUILD: build, QZ_OTA_PUBLIC_KEY };
    return spawnSync(process.execPath, ['scripts/ota.mjs', 'check-key'], { env, encoding: 'utf8' });
  };
  const stdout = 'signing key matches the key baked into the shell (~/.quazel/ota/private.pem)\n';
  expect(checkKey(publisher.publicKey)).toMatchObject({ status: 0, stdout });
  // Only the public key is exchanged for that of another publisher. The private key on the disk
  // stays, so the two no longer belong together.
  publisher.publicKey = (await Publisher.start()).publicKey;
  expect(checkKey(publisher.publicKey)).toMatchObject({ status: 1, stderr: expect.stringContaining('does not match OTA_PUBLIC_KEY') });
  await expect(publisher.publish(build, 'code', '2')).rejects.toThrow('freshly signed manifest does not verify');
});

test('a notarization that fails stops the build, and no failure tells the password', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const signed = { appOutDir: publisher.home, packager: { appInfo: { productFilename: 'Quazel' } } };
  const env = { QZ_BUNDLE_ID: 'example.quazel', QZ_APPLE_ID: 'ada', QZ_APPLE_TEAM_ID: 'team', QZ_APPLE_PASSWORD: 'secret' };
  // The faked programs all give this answer, but only that of notarytool is read.
  const notarize = (status: string) => afterSignHook(signed, async () => JSON.stringify({ id: 7, status }), env);
  // Even an accepted status does not help here: the application folder is written only in the next
  // step.
  await expect(notarize('Accepted')).rejects.toThrow('Cannot find application at: ');
  publisher.write('Quazel.app', { program: '' });
  await notarize('Accepted');
  await expect(notarize('Invalid')).rejects.toThrow('Notarization 7 ended as Invalid');
  // The program ends with status 1 and prints nothing. The pattern is anchored at both ends, so
  // the message can hold the first option but not the second, which plays the password.
  await expect(runProgram('false', ['submit', 'secret'])).rejects.toThrow(/^false submit failed \(1\): $/);
});

test('only a stamped bundle becomes an installer, whose digest is printed for the feed', async () => {
  const program = join(publisher.write('', { 'node.exe': Buffer.alloc(256) }), 'node.exe');
  const make = () => publisher.run(build, 'installer', build, '--node', program, '--out', publisher.www);
  // The build has no ota.json until stamp writes one.
  await expect(make()).rejects.toThrow('is no bundle');
  await publisher.run(build, 'stamp', '--out', join(build, 'ota.json'));
  const { file, version, sha512 } = JSON.parse(await make());
  const digest = execFileSync('openssl', ['sha512', '-binary', file]).toString('base64');
  // A Windows program begins with the letters MZ, and latin1 makes one character of each byte.
  expect([readFileSync(file, 'latin1').slice(0, 2), version, sha512]).toEqual(['MZ', '1.0', digest]);
});
