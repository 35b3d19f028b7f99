import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { withFakeDevices } from './harness/fake-devices.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, pageXML } from './harness/open-project.ts';
import { enterWorkspace } from './harness/open-workspace.ts';
import { type Application, startApplication } from './harness/start-application.ts';
import { startLlama } from './harness/start-llama.ts';
import { typeInField } from './harness/type-in-field.ts';

/** "npm run guide" takes the pictures of the guide anew. */
const take = test.runIf(process.env.QZ_GUIDE);
const folder = join(import.meta.dirname, '..', 'guide', 'pictures');

async function keep(page: Page, name: string, last = async () => {}): Promise<void> {
  // Nothing lights up, or says what it is, beneath a resting pointer.
  await page.mouse.move(-1, -1);
  // Notices have gone, and what moves has arrived.
  await page.waitForTimeout(4500);
  await last();
  await mkdir(folder, { recursive: true });
  await sharp(await page.screenshot())
    .webp({ quality: 80 })
    .toFile(join(folder, `${name}.webp`));
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();

/** Ada's boards with these components, in a space of hers. Her window shows the first. */
async function openBoards(app: Application, boards: Record<string, string[]>): Promise<Page> {
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  await app.signIn(user);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Shop', title: 'Shop' }, user);
  for (const [title, components] of Object.entries(boards).reverse()) {
    const data = `<qzproject><page eid="${title}1" pageName="First"></page></qzproject>`;
    await projects.create(user, { id: title, title, projectType: 'uidrawing', drawingType: 'mindcove', spaceId: 'Shop', data });
    await projects.savePage(user, { eid: `${title}1`, name: 'First', projectid: title, data: pageXML(components) });
  }
  const page = await enterWorkspace(app, Object.keys(boards)[0] as string);
  page.context().setDefaultTimeout(15000);
  await page.setViewportSize({ width: 1280, height: 800 });
  return page;
}

async function placeTemplate(page: Page, category: string, name: string): Promise<void> {
  const dialog = page.getByRole('dialog');
  await unselect(page);
  await page.keyboard.press('Control+3');
  await dialog.getByRole('button', { name: category, exact: true }).click();
  await dialog.getByText(name, { exact: true }).first().click();
  await dialog.waitFor({ state: 'detached' });
}

/** Leaves what is open inside a component, and then the selection. */
async function unselect(page: Page): Promise<void> {
  for (const _ of [1, 2, 3]) await page.keyboard.press('Escape');
}

const stored = (type: string, place: string, name: string, document: object) =>
  `<component type="${type}" eid="${type}" cid="${type}" ${place}><settings><property name="${name}" type="String">${encodeDocument(document)}</property></settings></component>`;

const day = (fromToday: number) => `${new Date(Date.now() + fromToday * 86_400_000).toISOString().slice(0, 10)}T00:00:00.000Z`;
const card = (title: string, priority = 'medium', ...names: string[]) => ({
  id: title,
  title,
  priority,
  assignees: names.map((name) => ({ name })),
});
const task = (title: string, start: number, end: number, ...names: string[]) => ({
  ...card(title, 'medium', ...names),
  startDate: day(start),
  endDate: day(end),
});

const plans = [
  stored('QZ_Kanban_ID', 'x="5000" y="5000" w="924" h="360"', 'kanbanData', {
    columns: [
      { id: 'a', title: 'To do', color: '#64748b', cards: [card('Gift wrapping', 'low'), card('Pay on invoice', 'medium', 'Li Wei')] },
      { id: 'b', title: 'In progress', color: '#1c7ce2', cards: [card('Guest checkout', 'high', 'Grace Hopper')] },
      { id: 'c', title: 'Done', color: '#2f9e5b', cards: [card('Delivery dates', 'medium', 'Ada Byron'), card('Shorter address form')] },
    ],
    settings: { boardTitle: 'Checkout' },
  }),
  stored('QZ_GanttChart_ID', 'x="5000" y="5400" w="924" h="360"', 'ganttData', {
    columns: [
      {
        id: 'a',
        title: 'Research',
        color: '#1c7ce2',
        cards: [task('Interviews', -9, -1, 'Grace Hopper'), task('Findings', 0, 3, 'Li Wei')],
      },
      {
        id: 'b',
        title: 'Design',
        color: '#e08a1e',
        cards: [task('Checkout flow', 3, 16, 'Ada Byron'), task('Prototype', 12, 24, 'Li Wei')],
      },
    ],
    settings: { boardTitle: 'Relaunch' },
  }),
];

take('boards, and what one plans on them', async () => {
  const page = await openBoards(await startApplication(), { Checkout: [], Plans: plans, Interviews: [] });
  await page.keyboard.press('Control+3');
  await press(page, 'All templates');
  await keep(page, 'templates');
  await page.keyboard.press('Escape');
  await page.locator('.qzWSItem').getByRole('button', { name: 'Plans' }).first().click();
  await page.waitForURL(/project=Plans/);
  await page.locator('.powerup').first().waitFor();
  await page.keyboard.press('Control+1');
  await keep(page, 'plans');
});

take.each([
  ['design', 'Designs', 'Concert story'],
  ['screen', 'Wireframes', 'Shop'],
])('inside a %s', async (name, category, template) => {
  const page = await openBoards(await startApplication(), { Campaign: [] });
  await placeTemplate(page, category, template);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Properties' }).first().waitFor();
  await press(page, 'Library');
  await keep(page, name);
});

take('a video', async () => {
  const page = await openBoards(await startApplication(), { Film: [] });
  await placeTemplate(page, 'Videos', 'Something new');
  await page.keyboard.press('Enter');
  await page.getByRole('region', { name: 'Timeline' }).waitFor();
  await press(page, 'Library');
  await keep(page, 'video');
});

take('first steps', async () => {
  const app = await startApplication({ isFirstStart: true });
  const first = await app.page('signup');
  await first.setViewportSize({ width: 1280, height: 800 });
  await keep(first, 'account');
  await first.getByLabel('First name').fill('Ada');
  await first.getByLabel('Email').fill('ada@example.com');
  await first.getByLabel('Password').fill('correct horse');
  await first.keyboard.press('Enter');
  await first.getByRole('button', { name: 'Continue' }).click();
  const page = await app.page('mindcove-editorview');
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.getByRole('button', { name: 'Mobile banking' }).waitFor();
  await press(page, 'Stay signed in');
  await page.getByText('You stay signed in').waitFor();
  await page.getByText('You stay signed in').waitFor({ state: 'hidden' });
  await keep(page, 'start');
  await page.getByRole('button', { name: 'Wireframe Screens that can be played' }).click();
  await page.getByRole('button', { name: 'Phone 390 × 844' }).click();
  const hand = new Hand(page);
  await hand.draw('b', [60, 100], [200, 150]);
  await press(page, 'Link to page…');
  await keep(page, 'prototype');
});

take('two people', async () => {
  const app = await startApplication({ settings: await withFakeDevices(0) });
  const page = await openBoards(app, { Checkout: [], Plans: [], Interviews: [] });
  await press(page, 'Share');
  await keep(page, 'share');
  await page.keyboard.press('Escape');
  await placeTemplate(page, 'Planning', 'Story map');
  await placeTemplate(page, 'Wireframes', 'Shop');
  await unselect(page);
  const [service, user] = [await app.service(), app.user as UserRecord];
  const member = await service.signUp('grace@example.com', 'Grace', 'Hopper');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, 'Checkout', member.username, 'Editor');
  const other = await startApplication({ serviceUrl: await app.serviceUrl(), settings: await withFakeDevices(0) });
  await other.page('signin');
  const grace = await openEditor(other, member, { id: 'Checkout', company: user.company }, 'mindcove-editorview');
  await grace.setViewportSize({ width: 1280, height: 800 });
  for (const window of [page, grace]) await window.keyboard.press('Control+1');
  await unselect(page);
  const point = async () => {
    for (const x of [500, 560, 620]) await grace.mouse.move(x, 330, { steps: 4 });
  };
  const isSeen = async () => {
    await point();
    return page.locator('.cursors > .qz-cursor').isVisible();
  };
  await expect.poll(isSeen).toBe(true);
  await keep(page, 'board', point);
  await press(page, 'Start Meeting');
  await press(page, 'Start');
  await press(grace, 'Join meeting');
  await grace.locator('.qzMeetingTile').nth(1).waitFor();
  await keep(page, 'together', point);
});

take('the AI', async () => {
  const page = await openBoards(await startApplication({ settings: { QZ_AI: (await startLlama()).url } }), { Ideas: [] });
  await page.keyboard.press('Control+j');
  await typeInField(page, 'Draw a mind map about our offsite in May');
  await keep(page, 'veka');
});
