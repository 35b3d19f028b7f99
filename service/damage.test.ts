/*
 * Damages real database files in ways a disk might, and checks what a service started on them
 * still has. One folder with 400 pages is built once; each test on damage works on a copy of it,
 * overwrites blocks of the file, starts a service there and compares the pages it reads with those
 * it must have. The order of building matters: the kept copy is made between the two halves, so a
 * test can tell what comes from it. The last tests cover the flush to disk before a write is
 * confirmed, and two services on one folder.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { cp, mkdtemp, open, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { connectTestClient } from './connectTestClient.ts';
import { startService } from './server.ts';
import { startTestService } from './startTestService.ts';

/**
 * Damage is dealt in whole blocks of this size: block 200 starts at byte 819,200.
 */
const pageSize = 4096;
/**
 * Each text names its page with a dot behind it, so a search for "page-1." does not match page-10.
 * The index also spreads the pages over the projects: page-25 belongs to p5.
 */
const work = Array.from({ length: 400 }, (_, index) => ({
  projectid: `p${index % 20}`,
  eid: `page-${index}`,
  name: 'Page',
  data: `<component type="Page"><!--page-${index}.-->${'x'.repeat(3000)}</component>`,
}));

/**
 * The flag is handed out as a function because damage may be met long after this returns; a plain
 * value would stay false.
 */
async function start(data: string) {
  const reports: string[] = [];
  let isDamaged = false;
  const { url, service, close } = await startService({
    data,
    port: 0,
    report: (sentence) => reports.push(sentence),
    onDamage: () => {
      isDamaged = true;
    },
  });
  return { ...connectTestClient(url), database: service.database, close, reports, isDamaged: () => isDamaged };
}

type Running = Awaited<ReturnType<typeof start>>;

const newFolder = () => mkdtemp(join(tmpdir(), 'quazel-damage-'));
let whole: string;
let ada: UserRecord;

// Four hundred pages, of which the copy has half.
beforeAll(async () => {
  whole = await newFolder();
  let service = await start(whole);
  ada = await service.signUp('ada@example.com');
  const projects = () => service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const project = { title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe' } as const;
  for (let index = 0; index < 20; index++) await projects().create(ada, { ...project, id: `p${index}` });
  await Promise.all(work.slice(0, 200).map((page) => projects().savePage(ada, page)));
  await service.close();
  // Without the force option this fails if the first run has left no copies, so the setup also
  // relies on their being there.
  await rm(join(whole, 'copies'), { recursive: true });
  service = await start(whole);
  // This must finish before the second half is saved: page-0 to page-199 are then stored before
  // the copy, page-200 to page-399 after it.
  await service.database.keepCopy();
  await Promise.all(work.slice(200).map((page) => projects().savePage(ada, page)));
  await service.close();
});
afterAll(() => rm(whole, { recursive: true }));

/** A folder with all pages, which a test may damage. */
async function copyWork() {
  const data = await newFolder();
  onTestFinished(() => rm(data, { recursive: true }));
  await cp(whole, data, { recursive: true });
  // Only a page whose text is exactly as it was saved counts as found; one that is missing or
  // altered drops out. If a single read fails, the whole search rejects.
  const found = async (running: Running) => {
    const { getPageData } = running.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
    const texts = await Promise.all(work.map(({ projectid, eid }) => getPageData(ada, projectid, ada.company, eid, false, null)));
    return work.filter(({ data }, index) => texts[index]?.data === data);
  };
  return { data, path: join(data, 'service.db'), found };
}

test.each([1, 6, 40])('after damage to %i pages of the database all is there that they did not hold', async (count) => {
  const { data, path, found } = await copyWork();
  const bytes = readFileSync(path);
  let lost = '';
  // Accounts and the list of tables stand at its beginning.
  for (let hit = 0; hit < count; hit++) {
    // Blocks 0 to 199 are spared. In a file of 400 blocks a random 0.5 gives 200 + 100 = 300, so
    // the hit starts at byte 1,228,800. A block may be hit twice, so count is the most that are
    // damaged.
    const at = (200 + Math.floor(Math.random() * (bytes.length / pageSize - 200))) * pageSize;
    // This has to be read before the block is filled. Latin1 turns each byte into one character,
    // so binary data around a marker cannot disturb the search for it.
    lost += bytes.toString('latin1', at, at + pageSize);
    bytes.fill(Math.random() < 0.5 ? 0 : 0xa7, at, at + pageSize);
  }
  writeFileSync(path, bytes);
  const service = await start(data);
  // Pages whose marker stood in a hit block may be lost or come back from the copy. The test
  // demands only the others, and arrayContaining allows more.
  const missing = work.filter((page) => !lost.includes(`${page.eid}.`));
  expect(await found(service)).toEqual(expect.arrayContaining(missing));
  // The damaged file must be kept beside the new one, byte for byte, and the notice must name its
  // path.
  const [kept = ''] = readdirSync(data).filter((name) => name.includes('damaged'));
  expect(service.database.damage).toContain(join(data, kept));
  expect(readFileSync(join(data, kept)).equals(bytes)).toBe(true);
  expect(service.reports).toEqual([]);
  await service.close();
});

test('if its first page is hit, at least all of the last copy is there', async () => {
  const { data, path, found } = await copyWork();
  writeFileSync(path, readFileSync(path).fill(0, 0, pageSize));
  const service = await start(data);
  // The second half may be found too, but only pages from before the copy are demanded.
  expect(await found(service)).toEqual(expect.arrayContaining(work.slice(0, 200)));
  await service.close();
});

test('a call that meets damage says so, and the next start mends it', async () => {
  const { data, path, found } = await copyWork();
  const service = await start(data);
  // Nothing stays in memory.
  service.database.run('PRAGMA cache_size = 1');
  // The file changes beneath the running service: everything from byte 819,200 to the end is
  // overwritten, so reading all pages has to meet it.
  writeFileSync(path, readFileSync(path).fill(0xa7, 200 * pageSize));
  // Whether the reads reject does not matter here. What counts is that onDamage was called by
  // then.
  await found(service).catch(() => {});
  expect(service.isDamaged()).toBe(true);
  await service.close();
  const next = await start(data);
  expect(next.database.damage).toContain('damaged');
  expect(await found(next)).toEqual(expect.arrayContaining(work.slice(0, 200)));
  await next.close();
  expect(existsSync(`${path}.is-damaged`)).toBe(false);
});

test('nobody is told that a write is stored before it would outlive a power cut', async () => {
  const service = await startTestService();
  onTestFinished(service.close);
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'p', title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe' });
  // The class of file handles is not exported, so one is opened merely to reach its prototype. A
  // spy there sees datasync on every handle in this process, also those of the service.
  const file = await open(join(service.data, 'service.db-wal'));
  await file.close();
  let [reachDisk, isTold] = [() => {}, false];
  // Only the first flush hangs, until reachDisk is called; later ones run as usual. The promise
  // sets reachDisk at once, so it is ready before the page is saved.
  const flush = vi.spyOn(Object.getPrototypeOf(file), 'datasync').mockReturnValueOnce(
    new Promise<void>((resolve) => {
      reachDisk = resolve;
    }),
  );
  onTestFinished(() => flush.mockRestore());
  const told = projects.savePage(ada, { projectid: 'p', eid: 'page', name: 'Page', data: '<page/>' }).then(() => {
    isTold = true;
  });
  await vi.waitFor(() => expect(flush).toHaveBeenCalledOnce(), 30_000);
  // The flush has been asked for and hangs. An answer sent too early would get through in this
  // time and set isTold.
  await setTimeout(100);
  expect(isTold).toBe(false);
  reachDisk();
  await told;
  // A reader waits for no disk.
  await projects.getPageData(ada, 'p', ada.company, 'page', false, null);
  // The count is still one, so reading the page has asked for no flush of its own.
  expect(flush).toHaveBeenCalledOnce();
});

test('a second service leaves the data folder alone, and says so', async () => {
  const { data, close, url } = await startTestService();
  await expect(startService({ data, port: 0, report: () => {} })).rejects.toThrow(`Another Quazel service is at work in ${data}.`);
  // The first service must still answer after the second was turned away; 404 is what it says at
  // its bare address.
  expect((await fetch(url)).status).toBe(404);
  await close();
});
