/*
 * Tests `ProjectFolder` against real files: sample projects that must open, projects that are
 * saved and opened again, and archives that are spoiled byte by byte. All tests share one `folder`
 * in a temporary place and run one after another, so a test opens or creates the project that it
 * needs first. Refused files are judged by two things: the problem that is reported, and that the
 * project open before is still there with nothing beside it.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ProjectFolder } from './ProjectFolder.ts';

const samples = join(import.meta.dirname, 'samples');
const password = 'Schlüssel 7';
let place: string;
let folder: ProjectFolder;

beforeAll(async () => {
  place = await mkdtemp(join(tmpdir(), 'quazel-files-'));
  folder = await ProjectFolder.create(join(place, 'windows'));
});
afterAll(() => rm(place, { recursive: true }));

/**
 * Worked out at each call, because the id changes with each project that is opened or created.
 */
const projectPath = () => join(folder.path, folder.projectId, folder.projectId);

/** All files of the open project with their content. */
async function readAll(): Promise<Record<string, string>> {
  // Latin-1 gives one character for each byte, so pictures compare exactly and the length of a
  // text is its size in bytes.
  const entries = await readdir(projectPath(), { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  const read = files.map(async (path) => [path.slice(projectPath().length + 1), await readFile(path, 'latin1')]);
  return Object.fromEntries(await Promise.all(read));
}

const kinds = ['wire', 'dsgn', 'flow', 'ddoc', 'board'];

// Five kinds, each plain and protected, and one streamed archive make eleven cases.
test.each([
  ...kinds.map((kind) => ({ file: `plain.${kind}`, kind, key: undefined })),
  ...kinds.map((kind) => ({ file: `protected.${kind}`, kind, key: password })),
  { file: 'streamed.board', kind: 'board', key: undefined },
])('$file of an earlier version opens', async ({ file, kind, key }) => {
  expect(await folder.open(join(samples, file), key)).toBe(true);
  expect(folder.projectId).toBe(`4f1c2a70-${kind}`);
  expect(await folder.readText('project.xml')).toContain(`pagename="Überblick ${kind}"`);
  const files = await readAll();
  // Sorted, as the order in which a folder is read is not to be relied on. Only `ddoc` has a file
  // in `docs`.
  expect(Object.keys(files).sort()).toEqual([
    'category.xml',
    ...(kind === 'ddoc' ? ['docs/main.json'] : []),
    'images.xml',
    'images/logo.png',
    'pages/p1.xml',
    'project.xml',
  ]);
  expect(files['images/logo.png']).toHaveLength(70);
});

test.each([undefined, password])('what was saved opens again, with the password %s', async (key) => {
  await folder.create('round', '<project></project>');
  // Random bytes hardly shrink when packed, while the page below, 13 characters repeated 500,000
  // times, shrinks from 6.5 million to very little: both ends of packing are tried.
  await folder.write('images/photo', randomBytes(300_000));
  await folder.write('images/film', randomBytes(5_000_000));
  await folder.write('pages/long.xml', '<page></page>'.repeat(500_000));
  await folder.write('pages/ümlaut 字.xml', '');
  const before = await readAll();
  const file = join(place, 'round.wire');
  await folder.save(file, key);
  // Another project takes the place of the saved one, so what is read afterwards can only come
  // from the file.
  await folder.create('other', '');
  expect(await folder.open(file, key)).toBe(true);
  expect(await readAll()).toEqual(before);
});

test('the recording of a deleted comment is in no file, and comes back with the comment', async () => {
  await folder.create('said', '<project></project>');
  for (const id of ['kept', 'gone']) await folder.write(`images/${id}-audio.webm`, 'RIFF');
  const file = join(place, 'said.board');
  const saved = async (page: string) => {
    await folder.write('pages/board.xml', page);
    await folder.save(file);
    const names = Object.keys(unzipSync(await readFile(file)));
    // Keeps the names behind `images/` and drops all else; an entry for the folder itself has
    // nothing behind the slash and is dropped too.
    return names.flatMap((name) => /images\/(.+)/.exec(name)?.[1] ?? []);
  };
  expect(await saved('<page>kept</page>')).toEqual(['kept-audio.webm']);
  // The recording was left out of the file but not deleted from the folder, so a page that names
  // it again brings it back.
  expect(await saved('<page>kept gone</page>')).toEqual(['gone-audio.webm', 'kept-audio.webm']);
});

test('without its password a file stays closed, and so the open project stays open', async () => {
  await folder.open(join(samples, 'plain.flow'));
  // Undefined and the empty text both count as no password, so the protected bytes are unpacked as
  // they are; the last one differs only in the case of a letter.
  for (const key of [undefined, '', 'schlüssel 7']) expect(await folder.open(join(samples, 'protected.wire'), key)).toBe(false);
  // A folder with one entry also shows that `open` has cleared away what it had unpacked or
  // decrypted.
  expect({ project: folder.projectId, rest: await readdir(folder.path) }).toEqual({ project: '4f1c2a70-flow', rest: ['4f1c2a70-flow'] });
});

const picture = '4f1c2a70-wire/images/logo.png';
/**
 * Offsets in an entry of a ZIP archive's central directory: the unpacked size stands at byte 24,
 * the place of the file's own header at byte 42.
 */
const listed = { size: 24, position: 42 };

test.each([
  {
    fault: 'a changed byte',
    problem: 'damaged',
    // The name is 29 bytes long, so bytes 40 to 49 from its start lie behind it, and the name
    // itself stays whole.
    spoil: (bytes: Buffer) => void bytes.fill(0, bytes.indexOf(picture) + 40, bytes.indexOf(picture) + 50),
  },
  { fault: 'a file that is longer than listed', problem: 'damaged', spoil: (bytes: Buffer) => list(bytes, listed.size, 60) },
  { fault: 'a place behind the end', problem: 'damaged', spoil: (bytes: Buffer) => list(bytes, listed.position, 60_000) },
  { fault: 'gigabytes', problem: 'oversized', spoil: (bytes: Buffer) => list(bytes, listed.size, 0xf000_0000) },
  { fault: 'a way out', problem: 'unsafe', spoil: (bytes: Buffer) => rename(bytes, picture, '../../../../side.png') },
  { fault: 'a path of the system', problem: 'unsafe', spoil: (bytes: Buffer) => rename(bytes, picture, '/tmp/side.png') },
  { fault: 'a way out for Windows', problem: 'unsafe', spoil: (bytes: Buffer) => rename(bytes, picture, '..\\..\\side.png') },
  { fault: 'the same name twice', problem: 'damaged', spoil: (bytes: Buffer) => rename(bytes, 'category.xml', 'pages/p1.xml') },
  { fault: 'no project', problem: 'foreign', spoil: (bytes: Buffer) => rename(bytes, 'project.xml', 'profile.xml') },
])('an archive with $fault is refused and changes nothing', async ({ problem, spoil }) => {
  // Opened anew for each case, so that the check at the end has a known project to find.
  await folder.open(join(samples, 'plain.flow'));
  const bytes = await readFile(join(samples, 'plain.wire'));
  spoil(bytes);
  const file = join(place, 'spoiled.wire');
  await writeFile(file, bytes);
  await expect(folder.open(file)).rejects.toMatchObject({ problem });
  expect({ project: folder.projectId, rest: await readdir(folder.path) }).toEqual({ project: '4f1c2a70-flow', rest: ['4f1c2a70-flow'] });
});

test('thirty thousand deep paths make no folders', async () => {
  const { zipSync } = await import('fflate');
  // Thirty levels, from 0 to 29. With a folder for each index above them, 30,000 paths would make
  // 930,000 folders; the second archive has a single path with this chain twice.
  const steps = Array.from({ length: 30 }, (_, level) => `${level}`).join('/');
  const deep = (count: number, path: string) =>
    zipSync({
      'p/project.xml': new Uint8Array(1),
      ...Object.fromEntries(Array.from({ length: count }, (_, index) => [`p/${index}/${path}/`, new Uint8Array()])),
    });
  const file = join(place, 'deep.wire');
  for (const archive of [deep(30_000, steps), deep(1, `${steps}/${steps}`)]) {
    await writeFile(file, archive);
    await expect(folder.open(file)).rejects.toMatchObject({ problem: 'oversized' });
  }
});

test('a large picture that is damaged says so, and the next file opens', async () => {
  await folder.create('film', '<project></project>');
  await folder.write('images/film', randomBytes(5_000_000));
  const file = join(place, 'film.wire');
  await folder.save(file);
  const bytes = await readFile(file);
  // The first zeroes ten bytes in the midst of the packed film; the second lists 4,500,000 bytes
  // for a film of 5,000,000. Both work on the same buffer, so the second adds to the first.
  for (const spoil of [() => bytes.fill(0, 1_000_000, 1_000_010), () => list(bytes, listed.size, 4_500_000, 'film/images/film')]) {
    spoil();
    await writeFile(file, bytes);
    await expect(folder.open(file)).rejects.toMatchObject({ problem: 'damaged' });
  }
  expect(await folder.open(join(samples, 'plain.wire'))).toBe(true);
});

/** Changes what the archive lists about the picture. */
function list(bytes: Buffer, field: number, value: number, name = picture): void {
  // The directory stands at the end of the archive, so the last occurrence of the name is the one
  // in it. An entry has 46 bytes before its name: for the size, the number goes to 46 - 24 = 22
  // bytes before the name.
  bytes.writeUInt32LE(value, bytes.lastIndexOf(name) - 46 + field);
}

function rename(bytes: Buffer, name: string, newName: string): void {
  // Changes every occurrence, so the file's own header and the directory agree. The length must
  // stay the same, or all places behind it would be wrong: a shorter name is filled up with "x",
  // and 'side.png' gets nine of them when its path of 20 characters replaces 29.
  for (let at = bytes.indexOf(name); at !== -1; at = bytes.indexOf(name, at + 1)) bytes.write(newName.padEnd(name.length, 'x'), at);
}

test('names and links that lead out of the project are refused', async () => {
  await folder.open(join(samples, 'plain.wire'));
  const outside = join(place, 'outside');
  await mkdir(outside);
  await writeFile(join(outside, 'p1.xml'), 'private');
  await symlink(outside, join(projectPath(), 'trash'));
  const refused = { problem: 'unsafe' };
  // Four steps up from the project lead to `place`, where `outside` is. The second and third names
  // go through the link; in the third, `new` does not exist, so the nearest parent that does has
  // to give it away. The last would land inside the project when joined to its path, so the name
  // itself must be refused.
  for (const name of ['../../../../outside/p1.xml', 'trash/p1.xml', 'trash/new/p1.xml', '/etc/hostname']) {
    await expect(folder.readText(name)).rejects.toMatchObject(refused);
    await expect(folder.write(name, '')).rejects.toMatchObject(refused);
    await expect(folder.remove(name)).rejects.toMatchObject(refused);
  }
  // Neither the writing nor the removing has reached the folder behind the link.
  expect(await readdir(outside)).toEqual(['p1.xml']);
});
