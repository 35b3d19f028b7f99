/*
 * Saves real project files and breaks the saving in several ways: overlapping calls, a full or
 * read-only disk, a closed folder and a killed process. After each, the file must hold one
 * complete state. The tests share one project folder and one temporary place, so what a test
 * writes into the project is still there for later ones.
 */
import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ProjectFolder } from './ProjectFolder.ts';

let place: string;
let folder: ProjectFolder;

beforeAll(async () => {
  place = await mkdtemp(join(tmpdir(), 'quazel-saving-'));
  folder = await ProjectFolder.create(join(place, 'windows'));
  await folder.create('plan', '<project></project>');
});
afterAll(() => rm(place, { recursive: true }));

test('three saves asked for at once give one whole file, and none mixes two states', async () => {
  const file = join(place, 'three.wire');
  // Nothing is awaited between the calls, so writes of states 2 and 3 are asked for while the
  // first save is still pending. The last save has to win with both pages at state 3.
  const done = [1, 2, 3].flatMap((state) => [
    folder.write('pages/first.xml', `state ${state}`),
    folder.write('pages/second.xml', `state ${state}`),
    folder.save(file),
  ]);
  await Promise.all(done);
  expect(await folder.open(file)).toBe(true);
  expect([await folder.readText('pages/first.xml'), await folder.readText('pages/second.xml')]).toEqual(['state 3', 'state 3']);
});

/**
 * Windows has no `getuid`; there this is false.
 */
const isRoot = process.getuid?.() === 0;

test.runIf(isRoot).each([
  { fault: 'a full disk', problem: 'full', options: 'size=1m' },
  { fault: 'a disk that is read-only', problem: 'forbidden', options: 'size=9m', change: 'remount,ro' },
])('$fault leaves the old file whole', async ({ problem, options, change }) => {
  const disk = join(place, problem);
  await mkdir(disk);
  execFileSync('mount', ['-t', 'tmpfs', '-o', options, 'tmpfs', disk]);
  try {
    await expectOldFileToSurvive(disk, problem, () => change && execFileSync('mount', ['-o', change, disk]));
  } finally {
    // While the disk is mounted, the removal of `place` at the end would fail.
    execFileSync('umount', [disk]);
  }
});

// Root may write everywhere.
test.skipIf(isRoot)('a read-only folder leaves the old file whole', async () => {
  const closed = join(place, 'closed');
  await mkdir(closed);
  await expectOldFileToSurvive(closed, 'forbidden', () => chmod(closed, 0o500));
  // Without write permission the cleanup could not delete what is inside.
  await chmod(closed, 0o700);
});

/**
 * The first save must succeed, as it makes the old file to compare with. `spoil` then changes the
 * disk, or does nothing where the larger project alone is to fill it.
 */
async function expectOldFileToSurvive(disk: string, problem: string, spoil: () => unknown): Promise<void> {
  const file = join(disk, 'old.wire');
  await folder.save(file);
  const before = await readFile(file);
  await spoil();
  // Random bytes do not compress: this image and its 20 copies come to 21 × 65,536 = 1,376,256
  // bytes, too much for the disk of 1 MB but not for the one of 9 MB.
  await folder.write('images/film', crypto.getRandomValues(Buffer.alloc(65_536)));
  for (let copy = 0; copy < 20; copy++) await folder.copyIn(`images/${copy}`, join(folder.path, 'plan', 'plan', 'images', 'film'));
  await expect(folder.save(file)).rejects.toMatchObject({ problem });
  // The unfinished new file must be gone too.
  expect(await readdir(disk)).toEqual(['old.wire']);
  expect(before.equals(await readFile(file))).toBe(true);
}

test('a save that is killed at any moment loses no saved state', async () => {
  // The forked Node process runs outside the test runner, so the program is first bundled into
  // JavaScript.
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: join(import.meta.dirname, 'save-forever.fixture.ts'), outDir: join(place, 'program'), target: 'node20' },
  });
  // Four lanes run side by side with five rounds each, which gives 20 kills, each on a file of its
  // own.
  const fiveRounds = async (_: unknown, lane: number) => {
    for (let round = 0; round < 5; round++) await killWhileSaving(join(place, `killed-${lane}-${round}.wire`));
  };
  await Promise.all(Array.from({ length: 4 }, fiveRounds));
});

async function killWhileSaving(file: string): Promise<void> {
  let saved = 0;
  const program = fork(join(place, 'program', 'save-forever.fixture.js'), [file, join(place, 'windows')]);
  program.on('message', (state: number) => {
    saved = state;
  });
  // The first report proves that a whole file exists; before it, there might be nothing to reopen.
  await once(program, 'message');
  await setTimeout(Math.random() * 500);
  program.kill('SIGKILL');
  await once(program, 'exit');
  const reopened = await ProjectFolder.create(join(place, 'windows'));
  expect(await reopened.open(file)).toBe(true);
  const pages = await Promise.all(Array.from({ length: 20 }, (_, page) => reopened.readText(`pages/${page}.xml`)));
  // A page reads "7 7 7 …", of which `parseInt` takes the first 7. Pages from two saves would give
  // two numbers.
  const states = new Set(pages.map((text) => Number.parseInt(text ?? '', 10)));
  expect(states.size).toBe(1);
  // The kill can fall between the replacing of the file and its report: with 7 reported last, the
  // file may hold 7 or already 8.
  expect([saved, saved + 1]).toContain([...states][0]);
}

test('what a killed save left behind goes with a later one', async () => {
  const leftover = join(place, '.quazel-save-1');
  await writeFile(leftover, '');
  // The leftover is only moments old and could belong to a running save, so this save spares it.
  // Dated back an hour, it is past the limit of ten minutes.
  await folder.save(join(place, 'later.wire'));
  expect(await readdir(place)).toContain('.quazel-save-1');
  execFileSync('touch', ['-d', '1 hour ago', leftover]);
  await folder.save(join(place, 'later.wire'));
  expect(await readdir(place)).not.toContain('.quazel-save-1');
});
