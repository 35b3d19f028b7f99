/*
 * Fills a dashboard with spaces and projects that have painted pictures, photographs it, and then
 * drags a card under several conditions. It holds no expectations: what it yields is the console
 * output and the screenshot, for somebody to look at. The pictures come from drawings in a local
 * HTML file, which a second page renders and the upload address of the service receives; the
 * dashboard is reloaded afterwards to show them.
 */
import { test } from 'vitest';
import { readFileSync } from 'node:fs';
import type { QZ_AtelionManager } from '../contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '../contract/managers/QZ_ProjectManager.ts';
import { openDashboard } from './bench/open-dashboard.ts';
import { startApplication } from './bench/start-application.ts';

test('look', async () => {
  const app = await startApplication();
  const service = await app.service();
  const url = await app.serviceUrl();
  const user = await service.signUp('ines@example.com');
  const page = await openDashboard(app, user);
  // Messages of the page are passed on to the output of the test, which is how the drag events
  // logged further down become visible.
  page.on('console', (m) => console.log(m.text()));
  page.on('pageerror', (m) => console.log(m.stack));
  await page.setViewportSize({ width: 1440, height: 900 });
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  for (const [id, title] of [['s1', 'Onboarding 2027'], ['s2', 'Design system'], ['s3', 'Field research']] as const) await spaces.create(user.company, { id, title }, user);
  const titles = ['Interview themes', 'Checkout redesign', 'Returning customer journey', 'Store manager overview', 'Help centre structure', 'A project whose name is far too long for its card to show'];
  const source = readFileSync('/work/shared/look/dashboard.html', 'utf8');
  // The dot does not match a line break, so a drawing is found only if it stands on one line. The
  // drawings are paired with the titles by their order.
  const svgs = [...source.matchAll(/qz-card-picture"[^>]*>(<svg.*?<\/svg>)/g)].map((m) => m[1] as string);
  // The drawing has the size of the painter's viewport and the body no margin, so a screenshot is
  // exactly the picture.
  const style = `<link rel=stylesheet href="http://app.localhost/none"><style>${readFileSync('/work/shared/look/tokens.css', 'utf8')} body{margin:0;background:#edf0ef} svg{display:block;width:832px;height:520px}</style>`;
  const painter = await (app as any).browser.contexts()[0]!.newPage();
  await painter.setViewportSize({ width: 832, height: 520 });
  for (const [i, title] of titles.entries()) {
    // The types take turns, so projects 0 and 3 are wireframes, 1 and 4 flows, 2 and 5 mindcoves.
    // The first five go to Field research, the one with the long name to the default space.
    await projects.create(user, { id: `p${i}`, title, projectType: 'uidrawing', drawingType: ['wireframe', 'flow', 'mindcove'][i % 3] as string, spaceId: i < 5 ? 's3' : 'default' });
    await projects.savePage(user, { projectid: `p${i}`, eid: 'one', name: 'One', data: '' });
    await painter.setContent(style + svgs[i]);
    const form = new FormData();
    for (const [k, v] of Object.entries({ username: user.username, password: user.password, project: `p${i}`, uid: 'one', pagepicture: 'true', mime: 'image/png' })) form.set(k, v);
    // No content type is set for the request, because fetch derives it from the form together with
    // the boundary between the parts.
    form.set('fileToUpload', new File([new Uint8Array(await painter.screenshot())], 'x.png', { type: 'image/png' }));
    const r = await fetch(`${url}upload`, { method: 'POST', body: form });
    if (i === 0) console.log(r.status, await r.text());
  }
  await painter.close();
  page.on('requestfailed', (m) => console.log(m.url(), m.failure()));
  await page.reload();
  // The waits add up to readings at about 300, 600, 1200 and 2200 ms. A picture that is complete
  // with a width of 0 has failed to load.
  for (const t of [300, 300, 600, 1000]) {
    await page.waitForTimeout(t);
    console.log(await page.evaluate(() => [...document.querySelectorAll('.qz-card img')].map((i) => [(i as HTMLImageElement).complete, (i as HTMLImageElement).naturalWidth])));
  }
  await page.screenshot({ path: '/tmp/d1.png' });
  await page.getByRole('button', { name: 'Field research' }).click();
  await page.waitForTimeout(500);
  await page.emulateMedia({ colorScheme: 'dark' });
  // Listening in the capture phase shows these events even if a handler further down stops them.
  await page.evaluate(() => { for (const t of ['dragstart', 'dragend', 'dragenter', 'drop', 'pointercancel']) addEventListener(t, (e) => console.log(t, (e.target as Element).className), true); });
  const card = page.getByRole('main').getByRole('button', { name: 'Checkout redesign', exact: true });
  const from = await card.boundingBox();
  const drag = async (name: string) => {
    console.log(name);
    await page.mouse.move(from!.x + 50, from!.y + 50);
    await page.mouse.down();
    // A short move in small steps lets the drag begin before the long way down.
    await page.mouse.move(from!.x + 80, from!.y + 70, { steps: 4 });
    await page.mouse.move(from!.x + 80, from!.y + 350, { steps: 8 });
    await page.waitForTimeout(300);
    await page.mouse.up();
    await page.waitForTimeout(300);
  };
  await drag('plain');
  // The menu is opened and closed again, so that the next drag shows whether it leaves something
  // behind.
  await card.click({ button: 'right' });
  await page.waitForTimeout(300);
  await page.keyboard.press('Escape');
  await drag('after menu');
  await drag('again');
  await card.focus();
  await drag('focused');
});
