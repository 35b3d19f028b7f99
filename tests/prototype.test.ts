/*
 * Follows an outside link from a played hotspot to the page a stranger sees, and checks that
 * changes to layers and pages travel between two editors. In the first test the address the
 * application hands to the system browser is opened again, then altered to one that is not of the
 * web.
 */
import { expect, test } from 'vitest';
import { openProject, rectangles } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { startApplication } from './harness/start-application.ts';
import { startSystemBrowser } from './harness/system-browser.ts';

const address = 'https://example.com/?a=1&b=2';
/**
 * The `&` has to be escaped inside XML; the page must later give back the plain address.
 */
const link = `<property name="link" type="String">onclick:--:web:--:${address.replace('&', '&amp;')}</property>`;
const hotspot = `<component type="QZ_Hotspot" eid="spot" cid="spot" x="40" y="40" w="100" h="100"><settings>${link}</settings></component>`;

test('an outside link leads to a page of the service that shows the address, has not judged it, and offers only one of the web', async () => {
  const system = await startSystemBrowser();
  const { editor } = await openProject(await startApplication({ settings: system.settings }), [hotspot]);
  await editor.getByRole('button', { name: 'Play', exact: true }).click();
  await editor.locator('#spot').click();
  await editor.getByRole('button', { name: 'Open', exact: true }).click();
  const opened = new URL(await system.next());

  const page = await openStranger();
  await page.goto(opened.href);
  await page.getByText('has not checked').waitFor();
  await expect.poll(() => page.getByRole('link', { name: 'Continue to example.com' }).getAttribute('href')).toBe(address);

  opened.searchParams.set('url', 'javascript:<img src=x>');
  await page.goto(opened.href);
  // Seeing the markup as plain text also proves the page is there, so the count of 0 links below
  // is not that of an unloaded page.
  await page.getByText('javascript:<img src=x>').waitFor();
  await expect.poll(() => page.getByRole('link').count()).toBe(0);
});

test("a layer dragged into a group arrives at a co-editor, whose new page leaves the saved component's page open", async () => {
  // The first two rectangles form group `g`, leaving `r2` outside to be dragged in.
  const components = rectangles(3).map((xml, index) => (index < 2 ? xml.replace(' x=', ' groupid="g" x=') : xml));
  const { ada, grace } = await openTogether('Editor', components);
  await ada.getByRole('button', { name: 'Layers', exact: true }).click();
  const layer = (name: string) => ada.getByRole('treeitem').filter({ has: ada.getByText(name, { exact: true }) });
  await layer('2').dragTo(layer('Group'), { steps: 8 });
  await expect.poll(() => grace.evaluate(() => qz_main.editorController?.page?.getComponentByCID('r2')?.GROUPID)).toBe('g');

  await ada.evaluate(() => qz_main.editorController?.startEditCompMode());
  await grace.evaluate(async () => (await qz_main.editorController?.use('pageController'))?.openAddPageDialog());
  // Ada must have received the new page before the last check, or it would pass without testing
  // anything.
  await expect.poll(() => ada.evaluate(() => qz_main.editorController?.getProjectXML())).toContain('New page');
  await expect.poll(() => ada.evaluate(() => qz_main.editorController?.page === qz_main.editorController?.editCompPage)).toBe(true);
});
