/*
 * Turns the words of a command line into one command, which gets the workshop, the options and an
 * operand, and answers the text to print; a refusal is an error thrown by stop. For a release,
 * pack writes a zip and prints its hash, manifest signs that hash together with the digest of the
 * zip, and verify checks the two later. For a shell, stamp records which packs it carries, bundle
 * copies the application and stamps the copy, and installer wraps a bundle. New signatures are
 * checked against the public key before they are written.
 */
import { createPublicKey, generateKeyPairSync } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '#contract/plain-data.ts';
import { zipContents } from '../../files/zip-folder.ts';
import { readShellVersion } from '../CodeRoot.ts';
import { formatJSON, isFile, readJSON, sha256File, writeJSON } from '../disk.ts';
import {
  isDigest,
  isKind,
  type Manifest,
  OTA_PUBLIC_KEY,
  type PackKind,
  signManifest,
  verifyManifest,
  verifySignature,
} from '../ota-core.ts';
import { PACK_META_FILE } from '../pack-store.ts';
import { bundleShell } from './bundle-shell.ts';
import { type CommandOptions, optionText, parseArgs, stop, versionOption } from './command-line.ts';
import { makeInstaller } from './make-installer.ts';
import { collectPackFiles } from './pack-files.ts';

/** The folders and the key with which the pack tool works. */
export interface Workshop {
  /**
   * The keys lie in .quazel/ota below this folder.
   */
  home: string;
  /** The folder of the built application. */
  appDir: string;
  /** The sources, with their installed packages. */
  checkout: string;
  /** A key used in place of the one that installed applications trust. */
  publicKey?: string;
  /** Tells something beside the result. */
  remark(line: string): void;
}

/**
 * The operand is the second positional word, such as the file in "verify m.json"; further ones are
 * not read.
 */
type Command = (workshop: Workshop, options: CommandOptions, operand?: string) => string | Promise<string>;

/** Answers what to print; a refusal rejects with its message. */
export async function runPackTool(words: string[], workshop: Workshop): Promise<string> {
  const { positional, options } = parseArgs(words);
  const [name = '', operand] = positional;
  // A command may throw at once instead of rejecting; as this function is async, the caller gets a
  // rejection either way.
  return (commands.get(name) ?? stop(`commands: ${[...commands.keys()].join(', ')}`))(workshop, options, operand);
}

/**
 * Makes the key pair, and never replaces a private key: installed applications would reject what
 * another one signs.
 */
const keygen: Command = ({ home }) => {
  const [privateFile, publicFile] = [keyFile(home, 'private'), keyFile(home, 'public')];
  if (existsSync(privateFile)) stop(`refusing to overwrite ${privateFile}`);
  const { privateKey, publicKey } = generateKeyPairSync('ed25519', {
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
    publicKeyEncoding: { type: 'spki', format: 'pem' },
  });
  mkdirSync(keyFolder(home), { recursive: true, mode: 0o700 });
  // The flag makes the write fail if the file has appeared since the check above.
  writeFileSync(privateFile, privateKey, { mode: 0o600, flag: 'wx' });
  writeFileSync(publicFile, publicKey, { mode: 0o644 });
  return [
    `private key: ${privateFile}  (back this up; it is not in git)`,
    `public key:  ${publicFile}`,
    '',
    'Paste the public key into OTA_PUBLIC_KEY in ota/ota-core and ship a shell release:',
    publicKey,
  ].join('\n');
};

/**
 * Derives the public half from the private key, so public.pem is not read and may be missing.
 */
const checkKey: Command = ({ home, publicKey = OTA_PUBLIC_KEY }) => {
  const path = keyFile(home, 'private');
  const derived = String(createPublicKey(readPrivateKey(home)).export({ type: 'spki', format: 'pem' }));
  if (derived.trim() !== publicKey.trim()) {
    stop(`the private key at ${path} does not match OTA_PUBLIC_KEY in ota/ota-core; installed apps would reject what it signs`);
  }
  return `signing key matches the key baked into the shell (${path.replace(home, '~')})`;
};

const pack: Command = async ({ appDir }, options, kind) => {
  const out = optionText(options.out) ?? stop('--out DIR required');
  const version = versionOption(options, 'version');
  // Taken before the description is added below, so the hash covers the files of the build alone
  // and equals the one that stamp computes for them.
  const { entries, bytes, hash } = collectPackFiles(appDir, kind);
  const contents = entries.map(({ path, content }) => ({ path, content }));
  if (kind === 'code') {
    // Versions that are not given are the shell's: with a shell 1.0, both minShell and the version
    // of the images become 1.0.
    const shell = readShellVersion(appDir);
    const minShell = versionOption(options, 'min-shell', shell);
    const images = { version: versionOption(options, 'images-version', shell), hash: optionText(options['images-hash']) ?? null };
    contents.push({ path: PACK_META_FILE, content: Buffer.from(formatJSON({ shell, minShell, code: { version, hash }, images })) });
  }
  const file = join(out, `Quazel-${kind}-${version}.zip`);
  mkdirSync(out, { recursive: true });
  await writeFile(file, zipContents(contents));
  const [size, sha256] = [statSync(file).size, await sha256File(file)];
  // The counts in files and bytes leave out the description and any compression; size and sha256
  // belong to the finished zip.
  return JSON.stringify({ kind, version, file, files: entries.length, bytes, size, sha256, hash });
};

const manifest: Command = async ({ home, publicKey, appDir }, options) => {
  const { kind, hash } = options;
  if (!isKind(kind)) stop('--kind code|images required');
  const zip = optionText(options.zip);
  if (!zip || !isFile(zip)) stop('--zip FILE required');
  const url = optionText(options.url) ?? stop('--url URL required');
  const out = optionText(options.out) ?? stop('--out FILE required');
  // The hash is taken as given, not computed from the zip, so both must come from the same pack.
  if (!isDigest(hash)) stop('--hash H (from pack) required');
  const version = versionOption(options, 'version');
  // False for images: spreading it adds nothing, and their manifest has neither minShell nor
  // images.
  const shell = kind === 'code' && readShellVersion(appDir);
  const needs = shell && { minShell: versionOption(options, 'min-shell', shell), images: versionOption(options, 'images', shell) };
  const notes = optionText(options.notes) ?? '';
  const fields = { kind, version, url, size: statSync(zip).size, hash, pub_date: new Date().toISOString(), notes, ...needs };
  const signed = signManifest({ ...fields, sha256: await sha256File(zip) }, readPrivateKey(home));
  // A private key that does not fit is noticed here, before the manifest is written.
  const verdict = verifyManifest(signed, publicKey);
  if (!verdict.ok) stop(`freshly signed manifest does not verify against ota/ota-core: ${verdict.error}`);
  return publish(out, signed);
};

const verify: Command = async ({ publicKey }, options, file) => {
  const found = readJSON(file ?? stop('manifest file required'));
  const verdict = verifyManifest(found, publicKey);
  if (!verdict.ok) stop(`INVALID: ${verdict.error}`);
  // The fields are used only now that the manifest has proved valid; before, the file could hold
  // anything.
  const { kind, version, url, size, sha256 } = found as Manifest;
  if (!options.zip) return `valid ${kind} ${version} -> ${url}`;
  const zip = optionText(options.zip) ?? stop('--zip FILE required');
  // Comparing sizes is quick, while the digest has to read the whole zip.
  if (statSync(zip).size !== size) stop(`INVALID: zip size ${statSync(zip).size} != manifest ${size}`);
  if ((await sha256File(zip)) !== sha256) stop('INVALID: zip sha256 does not match manifest');
  return `valid ${kind} ${version}, zip matches`;
};

const stamp: Command = ({ publicKey, appDir, remark }, options) => {
  const out = optionText(options.out) ?? stop('--out FILE required');
  const shell = readShellVersion(appDir);
  // A part gets the version of the live pack only if that manifest verifies, is of this kind and
  // has the hash of the build. With a shell 1.0 and live images 1.2, the same images are stamped
  // 1.2, and changed ones 1.0.
  const describe = (kind: PackKind) => {
    const { hash } = collectPackFiles(appDir, kind);
    const live = readJSON(optionText(options[`${kind}-manifest`]) ?? '') as Manifest;
    // The verification stands first because there may be no manifest at all, and then its fields
    // must not be read.
    const version = verifyManifest(live, publicKey).ok && live.kind === kind && live.hash === hash ? live.version : shell;
    remark(`${kind}: hash ${hash.slice(0, 12)}..., bundled as ${version}${version === shell ? ' (not the live pack)' : ' (= live pack)'}`);
    return { version, hash };
  };
  return publish(out, { shell, minShell: shell, code: describe('code'), images: describe('images') });
};

/** A whole shell, stamped: what an installer puts on the disk. */
const bundle: Command = (workshop, options) => {
  const out = optionText(options.out) ?? stop('--out DIR required');
  // Comes before the stamp, as it refuses a folder that exists already.
  bundleShell(workshop.appDir, workshop.checkout, out);
  // For stamp, out is a file inside the new folder; the options that name live manifests pass
  // through unchanged.
  return stamp(workshop, { ...options, out: join(out, PACK_META_FILE) });
};

/** The Windows installer of a bundle that was made on Windows, with the Node that its packages were compiled for. */
const installer: Command = async (_workshop, options, shell = stop('bundle folder required')) => {
  const out = optionText(options.out) ?? stop('--out DIR required');
  // On Windows the Node that runs this tool will do; elsewhere it is no Windows program, so one
  // must be named.
  const node = optionText(options.node) ?? (process.platform === 'win32' ? process.execPath : stop('--node FILE required'));
  return JSON.stringify(await makeInstaller(shell, node, out));
};

/** Signs every entry of an update feed, in its file. */
const signFeed: Command = ({ home, publicKey }, _options, file = stop('feed file required')) => {
  const feed = readJSON(file);
  if (!isRecord(feed)) stop(`${file} is no update feed`);
  for (const [key, entry] of Object.entries(feed)) {
    // Values that are no objects stay in the feed as they are, unsigned.
    if (!isRecord(entry)) continue;
    const signed = signManifest(entry, readPrivateKey(home));
    const verdict = verifySignature(signed, publicKey);
    if (!verdict.ok) stop(`freshly signed feed does not verify against ota/ota-core: ${verdict.error}`);
    feed[key] = signed;
  }
  // Written once all entries are signed, so a failure on the way leaves the file as it was.
  return publish(file, feed);
};

/**
 * A Map knows only these names; a plain object would also answer to inherited ones, such as
 * "constructor".
 */
const commands = new Map(
  Object.entries({ keygen, 'check-key': checkKey, pack, manifest, verify, stamp, bundle, installer, 'sign-feed': signFeed }),
);

/**
 * Writes first, so that what is printed is already on the disk.
 */
function publish(file: string, value: unknown): string {
  writeJSON(file, value);
  return JSON.stringify(value);
}

const keyFolder = (home: string) => join(home, '.quazel', 'ota');

const keyFile = (home: string, half: 'private' | 'public') => join(keyFolder(home), `${half}.pem`);

function readPrivateKey(home: string): string {
  const path = keyFile(home, 'private');
  return isFile(path) ? readFileSync(path, 'utf8') : stop(`no private key at ${path}; keygen makes one`);
}
