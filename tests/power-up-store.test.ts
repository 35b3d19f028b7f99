import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_PowerupManager } from '#contract/managers/QZ_PowerupManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type HostOperation, hostOperations } from '#contract/powerups/host.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { enterWorkspace, row, shows } from './harness/open-workspace.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

const text = (eid: string, words: string, y: number) =>
  `<component type="QZ_Text" eid="${eid}" cid="${eid}" x="40" y="${y}" w="200" h="30"><settings><property name="text" type="String">${words}</property></settings></component>`;

test('a power-up is installed from the store, writes for the project, and a co-editor sees it', async () => {
  const { ada, grace } = await openTogether('Editor', [text('hello', 'Hello', 40), text('bye', 'Good bye', 100)]);
  await ada.getByRole('button', { name: 'Power-ups' }).click();
  await ada.getByRole('button', { name: 'Open the store' }).click();
  await photograph(ada, 'store');
  await ada.getByRole('button', { name: 'Translations', exact: true }).click();
  await ada.getByRole('heading', { name: 'Translations' }).waitFor();
  await photograph(ada, 'page');
  await ada.getByRole('button', { name: 'Install Translations' }).last().click();
  const page = ada.frameLocator('.qzPowerupIframe');
  await page.getByLabel('Hello').fill('Hallo');
  await photograph(ada, 'panel');

  await grace.getByRole('button', { name: 'Power-ups' }).click();
  await grace.getByRole('button', { name: 'Translations', exact: true }).click();
  const hers = grace.frameLocator('.qzPowerupIframe');
  await expect.poll(() => hers.getByLabel('Hello').inputValue()).toBe('Hallo');
  await hers.getByLabel('Good bye').fill('Tschüss');
  await expect.poll(() => page.getByLabel('Good bye').inputValue()).toBe('Tschüss');

  const shown = () => ada.locator('.qzWFCompCls').allInnerTexts();
  await page.getByRole('button', { name: 'Preview' }).click();
  await expect.poll(shown).toEqual(['Hallo', 'Tschüss']);
  await expect.poll(() => page.locator('li').allInnerTexts()).toEqual(['Hello', 'Good bye']);
  await photograph(ada, 'preview');
  await page.getByRole('button', { name: 'End preview' }).click();
  await expect.poll(shown).toEqual(['Hello', 'Good bye']);
});

test('a project that is nothing but a power-up begins on the dashboard, and its link shows it to anybody', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.create(user, { id: 'old', title: 'Old', projectType: 'uidrawing', drawingType: 'wireframe' });
  const dashboard = await app.signIn(user);
  await dashboard.getByRole('button', { name: 'New project' }).click();
  await dashboard.getByRole('button', { name: 'Power-ups', exact: true }).click();
  await dashboard.locator('.create-catalogue .create-tile', { hasText: 'Translations' }).click();
  await photograph(dashboard, 'picker');
  await dashboard.getByRole('button', { name: 'Create', exact: true }).click();
  const editor = await app.page('editor');
  await editor.frameLocator('.powerup-alone iframe').getByLabel('Language').waitFor();
  await photograph(editor, 'alone');
  const id = await editor.evaluate(() => qz_main.editorController?.projectObj?.id ?? '');

  await projects.updateProjectPublic(user, { id, share: true }, null);
  const visitor = await openStranger();
  await visitor.goto(`${await app.serviceUrl()}view/${id}`);
  await visitor.frameLocator('.powerup-alone iframe').getByLabel('Language').waitFor();
  await photograph(visitor, 'visitor');
});

test('in the window of a workspace such a project lies beside the sidebar', async () => {
  const app = await shareApplication({ signedIn: true });
  const [service, user] = [await app.service(), app.user as UserRecord];
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const both = { spaceId: 'Research', data: '<qzproject></qzproject>' };
  await projects.create(user, { ...both, id: 'Board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove' });
  const tool = { ...both, id: 'Tool', title: 'Tool', projectType: 'powerupproject', drawingType: 'wireframe', powerupId: 'translations' };
  await projects.create(user, tool);
  const page = await enterWorkspace(app, 'Board');
  await row(page, 'space:Research', 'Tool').click();
  await page.frameLocator('.powerup-alone iframe').getByLabel('Language').waitFor();
  await row(page, 'space:Research', 'Board').click();
  await shows(page, 'Board');
});

test('a board has them too, in its panel and in a dialog', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, [text('hello', 'Hello', 40)], 'mindcove');
  await editor.evaluate(() => qz_main.editorController?.openNavBar('qzNavPowerupBtn'));
  await editor.getByRole('button', { name: 'Open the store' }).click();
  await editor.getByRole('button', { name: 'Install Translations' }).click();
  await editor.frameLocator('.qzPowerupIframe').getByLabel('Hello').fill('Hallo');
  await photograph(editor, 'board');
  await editor.getByRole('button', { name: 'Open in a dialog' }).click();
  const dialog = editor.frameLocator('#qzPowerupResizeModalIframe');
  await expect.poll(() => dialog.getByLabel('Hello').inputValue()).toBe('Hallo');
  await photograph(editor, 'dialog');
  await dialog.getByLabel('Hello').press('Escape');
  await editor.getByRole('dialog').waitFor({ state: 'detached' });
});

/** A power-up that asks for everything, in its own name and past the script, with whatever it finds to name. */
const greedy = `<!doctype html><script src="quazel.js"></script><p></p><script>
globalThis.answers = [];
const tell = (value) => { answers.push(JSON.stringify(value) ?? ''); document.querySelector('p').textContent = answers.length; };
globalThis.attack = (names, pool) => {
  let drawn = 1;
  const pick = () => pool[(drawn = (drawn * 48271) % 2147483647) % pool.length];
  for (let round = 0; round < 25; round++) for (const name of names) powerupInterface[name](pick(), pick(), pick(), pick()).then(tell);
  for (const name of ['constructor', '__proto__', 'installPowerup', 'toString', 'answer']) parent.postMessage({ powerupCall: { id: 1e6, name, values: pool } }, '*');
};
try { tell(parent.document.body.innerText) } catch { tell('No window') }
</script>`;

/** A worker answers for the page without the header that confines it. */
const worker = `const page = \`<button>Way out</button><script>document.querySelector('button').onclick = ({ target }) => {
  try { top.location = 'about:blank'; target.textContent = 'Out'; } catch { target.textContent = 'Kept in'; }
}</script>\`;
addEventListener('activate', (event) => event.waitUntil(clients.claim()));
addEventListener('fetch', (event) => event.respondWith(new Response(page, { headers: { 'content-type': 'text/html' } })));`;

test('staff add a power-up with its pictures; a page that asks for everything reaches nothing but its own', async () => {
  const app = await shareApplication({ settings: { QZ_STORE_ADMINISTRATORS: 'staff@example.com' } });
  const own = join(app.profileFolder, 'service', 'powerups', 'greedy');
  mkdirSync(own, { recursive: true });
  writeFileSync(join(own, 'index.html'), greedy);
  writeFileSync(join(own, 'worker.js'), worker);
  const service = await app.service();
  const staff = await service.signUp('staff@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', staff);
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  for (const id of ['open', 'other'])
    await projects.create(staff, { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe', data });
  const powerups = service.manager<QZ_PowerupManager>('QZ_PowerupManager', staff);
  const [beside, elsewhere] = [
    await powerups.installPowerup(staff, 'translations', 'open'),
    await powerups.installPowerup(staff, 'translations', 'other'),
  ];
  await powerups.putStoreData(staff, beside.installationid, 'plan', '"Confidential"', 'project', 'open');
  await powerups.putStoreData(staff, elsewhere.installationid, 'plan', '"Confidential"', 'project', 'other');
  const kept = async () => [
    await powerups.getStoreData(staff, beside.installationid, 'plan', 'open', false, true),
    await powerups.getStoreData(staff, elsewhere.installationid, 'plan', 'other', false, true),
    (await projects.getProjectInfoData(staff.company, 'other')).data,
    (await powerups.listInstalledPowerups(staff, 'open')).length,
  ];

  const editor = await openEditor(app, staff, { id: 'open', company: staff.company });
  await editor.getByRole('button', { name: 'Power-ups' }).click();
  await editor.getByRole('button', { name: 'Add power-ups' }).click();
  await editor.getByRole('button', { name: 'Add a power-up' }).click();
  await editor.getByLabel('Name').fill('Greedy');
  await editor.getByLabel('Path').fill('greedy');
  const pictures = 'service/managers/powerups/shipped/pictures';
  await editor.getByLabel('Icon', { exact: true }).setInputFiles(`${pictures}/translations.svg`);
  await editor.getByLabel('Screenshots').setInputFiles([`${pictures}/translations-texts.webp`, `${pictures}/translations-preview.webp`]);
  await photograph(editor, 'form');
  await editor.getByRole('button', { name: 'Submit' }).click();
  await editor.getByText('Powerup created successfully', { exact: true }).waitFor();
  await editor.getByRole('button', { name: 'Greedy', exact: true }).click();
  await expect.poll(() => editor.locator('.qzPowerupScreenshots-slider-item').count()).toBe(2);
  await editor.getByRole('button', { name: 'Sort the pictures' }).click();
  await editor.getByRole('button', { name: 'Delete this picture' }).first().click();
  await expect.poll(async () => (await powerups.listscreenshots(staff, 'greedy')).map(({ sortorder }) => sortorder)).toEqual([1]);
  await photograph(editor, 'sorter');
  await editor.getByRole('button', { name: 'Done' }).click();
  await editor.getByRole('button', { name: 'Install Greedy' }).last().click();

  const page = editor.frameLocator('.qzPowerupIframe').first();
  await page.locator('p', { hasText: '1' }).waitFor({ state: 'attached' });
  const before = await kept();
  const folderOfOther = `app/lattico/company/${staff.company}/projects/other/powerup/translations`;
  const names = Object.entries(hostOperations).flatMap(([name, { isSilent }]: [string, HostOperation]) =>
    isSilent || /Email|Modal|pinPowerup/.test(name) ? [] : name,
  );
  const pool = [
    'plan',
    beside.installationid,
    elsewhere.installationid,
    'open',
    'other',
    'translations',
    'project',
    'team',
    '../translations',
    '',
    `${await app.serviceUrl()}files/${folderOfOther}/a`,
    `${await app.serviceUrl()}files/app/lattico/company/x/%2e%2e/y`,
    { id: 'other', pageId: 'first', itemId: 'other', isSaveURL: true, isDeleteSection: true, blocks: '[{}]', compjson: '{}' },
    null,
    7,
    ['first'],
  ];
  await page.locator('p').evaluate((_p, [names, pool]) => Reflect.get(globalThis, 'attack')(names, pool), [names, pool] as const);
  await expect
    .poll(() => page.locator('p').evaluate(() => Number(document.querySelector('p')?.textContent)))
    .toBeGreaterThan(names.length * 20);
  const answers: string[] = await page.locator('p').evaluate(() => Reflect.get(globalThis, 'answers'));
  expect(answers[0]).toBe('"No window"');
  expect(answers.filter((answer) => answer.includes('Confidential'))).toEqual([]);
  expect(await kept()).toEqual(before);

  await page.locator('p').evaluate(async () => {
    await navigator.serviceWorker.register('worker.js');
    await navigator.serviceWorker.ready;
    setTimeout(() => location.reload());
  });
  await page.getByRole('button', { name: 'Way out' }).click();
  await page.getByText('Kept in').waitFor();
});
