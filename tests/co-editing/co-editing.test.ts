import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { Windows } from './startWindows.ts';

/** `QZ_ROUNDS=100` is the long form, with thousands of edits. */
const rounds = Number(process.env.QZ_ROUNDS ?? 4);

/** What may happen while people edit. */
const disturbances: ((windows: Windows, page: Page) => unknown)[] = [
  () => {},
  (_windows, page) => page.evaluate(() => hands.loseConnection(200)),
  (windows) => windows.restartService(100),
  (_windows, page) => page.evaluate(() => hands.main.editorController.saveProject()),
];

test('whatever several people do at once, through outages, all windows and the saved project end alike', { timeout: 600_000 }, async () => {
  const windows = await Windows.start();
  onTestFinished(() => windows.end());
  const t = Date.now();
  for (const seed of [1, 2]) await windows.open(seed + Number(process.env.QZ_SEED ?? 0));
  console.log('TIME open', Date.now() - t);
  for (let round = 0; round < rounds; round++) {
    const t0 = Date.now();
    const disturb = disturbances[round % disturbances.length];
    const edits = windows.pages.map((page) => page.evaluate(() => hands.actOften(25)));
    await disturb?.(windows, windows.pages[round % windows.pages.length] as Page);
    const t1 = Date.now();
    await Promise.all(edits);
    const t2 = Date.now();
    await windows.quiet();
    if (process.env.QZ_ROUNDS) console.log('TIME', round, t1 - t0, t2 - t1, Date.now() - t2);
    const [first, ...others] = await windows.states();
    if (process.env.QZ_ROUNDS) for (const other of others) report(first as string[], other);
    for (const other of others) expect(other, `round ${round}`).toEqual(first);
  }
  const [saver] = windows.pages as [Page];
  await saver.evaluate(() => hands.main.editorController.saveProject());
  await windows.quiet();
  const [shown] = await windows.states();
  const { id, company } = windows.project;
  const eid = await saver.evaluate(() => hands.main.editorController.page?.eid ?? '');
  const page = await windows.projects.getPageData(windows.user, id, company, eid);
  const project = await windows.projects.getProjectInfoData(windows.user, company, id);
  expect([page?.data, project.data]).toEqual(shown);
  expect([page?.unsaved.edits, project.unsaved?.edits]).toEqual([[], []]);
});

function report(first: string[], other: string[]) {
  const split = (text: string) => text.split(/(?=<component |<qzgroup |<page )/);
  for (const index of [0, 1]) {
    const [a, b] = [split(first[index] as string), split(other[index] as string)];
    if (a.join() === b.join()) continue;
    const cid = (text: string) => /(?:cid|id)="([^"]*)"/.exec(text)?.[1];
    console.log('orders', a.map(cid).join() === b.map(cid).join(), a.length, b.length);
    const bs = new Map(b.map((text) => [cid(text), text]));
    for (const text of a)
      if (bs.get(cid(text)) !== text)
        console.log(
          'DIFF\n',
          text.replace(/[\s\S]*<settings>/, (x) => x).slice(0, 300),
          '\n',
          (bs.get(cid(text)) ?? 'missing').slice(0, 300),
        );
    const as = new Set(a.map(cid));
    for (const text of b) if (!as.has(cid(text))) console.log('EXTRA\n', text.slice(0, 300));
  }
}
