import type { Page } from 'playwright';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { Application } from './start-application.ts';

/** Gives the signed-in user the space "Research" with these boards, whose titles are their ids, and opens the first in the new layout. */
export async function openWorkspace(app: Application, boards: [string, ...string[]]) {
  const [service, user] = [await app.service(), app.user as UserRecord];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
  const board = { projectType: 'uidrawing', drawingType: 'mindcove', spaceId: 'Research', data: '<qzproject></qzproject>' };
  for (const title of boards) await projects.create(user, { ...board, id: title, title });
  return { page: await enterWorkspace(app, boards[0]), projects, user };
}

/** Goes from the classic dashboard to the workspace window, on this board. */
export async function enterWorkspace(app: Application, id: string): Promise<Page> {
  await (await app.service()).manager<QZ_DerezManager>('QZ_DerezManager').setLastBoard(app.user as UserRecord, id);
  const page = await app.page('dashboard');
  await page.getByRole('button', { name: 'Switch to the new layout' }).click();
  await shows(page, id);
  return page;
}

/** Waits until the window has this board, beside the live sidebar. */
export async function shows(page: Page, id: string): Promise<void> {
  await page.locator(`.is-painted #qzWSSidebar:not([inert]) [aria-current="page"][data-id="${id}"]`).waitFor();
  await page.waitForFunction((id) => globalThis.qz_main?.sidebarController && qz_main.editorController?.projectObj?.id === id, id);
}

export const row = (page: Page, gid: string, title: string) =>
  page.locator(`.qzWSItem[data-gid="${gid}"]`).getByRole('button', { name: new RegExp(`^${title}( Locked)?$`) });

/** The rows of the groups whose id begins so. */
export const titles = (page: Page, gid: string) =>
  page
    .locator(`.qzWSItem[data-gid^="${gid}"] .qzWSItemTitle`)
    .allInnerTexts()
    .catch(() => []);
