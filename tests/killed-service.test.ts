/*
 * Keeps clients working while the service is killed or made to fail, then compares what it holds
 * with what the clients know. In the first two tests the work runs in loops beside the kills. A
 * flag ends the loops, and their promises are awaited before the final comparison, so that no late
 * write shifts the numbers. Stored pages are read back through the project manager. The last test
 * starts an application of its own, with a setting that gives its processes a way to fail on a
 * signal.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { killService } from './harness/kill-service.ts';
import { rectangles } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { soon } from './harness/patience.ts';
import { processesOf } from './harness/processes.ts';
import { shareApplication } from './harness/share-application.ts';
import { startApplication } from './harness/start-application.ts';

test('however often the service is killed, no write that it has confirmed is missing', async () => {
  const app = await shareApplication();
  const [service, url] = await Promise.all([app.service(), app.serviceUrl()]);
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'p', title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe' });

  // Each writer has a page to itself, so the number stored there can be compared with that
  // writer's own counters.
  const writers = Array.from({ length: 4 }, (_, index) => ({ eid: `page-${index}`, tried: 0, confirmed: 0, outages: 0 }));
  let isOver = false;
  const write = async (writer: (typeof writers)[number]) => {
    while (!isOver) {
      // The attempt's number leads the data, where the check at the end finds it again. It is
      // raised before the call, so a failed attempt uses its number up and a later write carries a
      // higher one.
      const data = `<component>${++writer.tried} ${'x'.repeat(Math.random() * 200_000)}</component>`;
      try {
        await projects.savePage(ada, { projectid: 'p', eid: writer.eid, name: writer.eid, data });
        writer.confirmed = writer.tried;
      } catch {
        writer.outages++;
      }
    }
  };
  const writing = writers.map(write);
  for (let kill = 0; kill < 5; kill++) await killService(app);
  await soon(() => fetch(url));
  // On a busy machine the kills alone leave little time to write.
  await expect.poll(() => Math.min(...writers.map(({ confirmed }) => confirmed))).toBeGreaterThan(5);
  isOver = true;
  await Promise.all(writing);

  for (const { eid, tried, confirmed, outages } of writers) {
    const { data = '' } = (await projects.getPageData(ada, 'p', ada.company, eid, false, null)) ?? {};
    // A save that failed for the client may still have been stored before the kill, hence a range:
    // with 7 confirmed and 9 tried, 7, 8 and 9 are all right, while 6 would be a lost write.
    // Without a number in the data this is NaN, which fails both comparisons.
    const stored = Number(/\d+/.exec(data)?.[0]);
    expect(stored).toBeGreaterThanOrEqual(confirmed);
    expect(stored).toBeLessThanOrEqual(tried);
    expect(outages).toBeGreaterThan(0);
  }
});

test('two people draw on while the service is killed, and both have all of it in the end', async () => {
  const { app, ada, grace, user, project, projects } = await openTogether('Editor', rectangles(1));
  // The count starts at 1 for the rectangle that the page is opened with. Both loops share it, so
  // it is also the total expected in the end.
  let [isOver, drawn] = [false, 1];
  const draw = async (window: Page, y: number) => {
    while (!isOver) {
      // The `void` lets the call return without waiting for the component, so drawing goes on
      // during an outage. The counter is raised here and not in the windows, which gives x = 7,
      // 14, 21 and so on across both.
      await window.evaluate(([x, y]) => void qz_main.editorController?.createComponent('QZ_Rectangle2', x, y), [7 * drawn++, y] as const);
      await wait(100 + Math.random() * 400);
    }
  };
  const drawing = [draw(ada, 100), draw(grace, 300)];
  for (let kill = 0; kill < 3; kill++) {
    await wait(1500 + Math.random() * 1500);
    await killService(app);
  }
  isOver = true;
  await Promise.all(drawing);
  const count = (window: Page) => expect.poll(() => window.evaluate(() => qz_main.editorController?.page?.childComponents.data.length));
  for (const window of [ada, grace]) await count(window).toBe(drawn);
  // Grace may have had the last edit from a service that was killed before it told Ada: until the next one has, nothing can be saved.
  await expect.poll(() => ada.evaluate(() => qz_main.editorController?.saveProject())).toBe(true);
  const { data = '' } = (await projects.getPageData(user, project.id, project.company, 'first', false, null)) ?? {};
  // Splitting gives one piece more than there are rectangles.
  expect(data.split('type="QZ_Rectangle2"').length - 1).toBe(drawn);
});

test('what fails in the service while nobody waits for it does not end it for everybody', async () => {
  // A rejection that nobody handles ends a Node process by default, which is what the service has
  // to withstand here.
  const failing = "process.on('SIGUSR2', () => void Promise.reject(new Error('Failed by itself')))";
  const app = await startApplication({ settings: { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(failing)}` } });
  const url = await app.serviceUrl();
  await soon(() => fetch(url));
  const { service } = await processesOf(app.profileFolder);
  process.kill(service as number, 'SIGUSR2');
  await expect.poll(() => app.output).toContain('Failed by itself');
  expect((await fetch(url)).ok).toBe(true);
  expect((await processesOf(app.profileFolder)).service).toBe(service);
});
