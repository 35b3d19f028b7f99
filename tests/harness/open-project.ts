import type { Page } from 'playwright';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { NewPage, QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { Application } from './start-application.ts';

export interface OpenedProject {
  user: UserRecord;
  project: ProjectRecord;
  editor: Page;
}

/** Signs a new user in, makes a project whose one page holds these components, and opens it in its editor. */
export async function openProject(
  app: Application,
  components: readonly string[] = [],
  drawingType: 'wireframe' | 'mindcove' = 'wireframe',
): Promise<OpenedProject> {
  const { user, project } = await makeProject(app, components, drawingType);
  return { user, project, editor: await openEditor(app, user, project, drawingType === 'mindcove' ? 'mindcove-editorview' : 'editor') };
}

/** The same without a window. */
export async function makeProject(
  app: Application,
  components: readonly string[],
  drawingType: 'wireframe' | 'mindcove' = 'wireframe',
): Promise<Omit<OpenedProject, 'editor'>> {
  const service = await app.service();
  const user = await service.signUp(`ada.${crypto.randomUUID()}@example.com`);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const id = crypto.randomUUID();
  const page: NewPage = { eid: 'first', name: 'First', projectid: id, data: pageXML(components) };
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  await projects.create(user, { id, title: 'Checkout redesign', projectType: 'uidrawing', drawingType, data });
  await projects.savePage(user, page);
  return { user, project: await projects.getProjectInfoData(user.company, id) };
}

/** Opens an editor window, and waits until its page is drawn. */
export async function openEditor(
  app: Application,
  user: UserRecord,
  { id, company }: Pick<ProjectRecord, 'id' | 'company'>,
  page = 'editor',
): Promise<Page> {
  const [first] = app.pages as [Page];
  await app.ask(first, 'keepLogin', { ...user }, false);
  const key = crypto.randomUUID();
  await (await app.service()).manager<QZ_Authentication>('QZ_Authentication').addSecureKeyHash(user, key, crypto.randomUUID());
  await app.ask(first, 'openWindow', `${page}.html?project=${id}&company=${company}&publicid=${key}`);
  const editor = await app.page(page);
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  if (page === 'editor') await showAtFullSize(editor);
  return editor;
}

/** Makes the window so wide that the page has its full size between the panels: places on it are then those of the screen. */
async function showAtFullSize(editor: Page): Promise<void> {
  await editor.setViewportSize({ width: 1560, height: 800 });
  await editor.evaluate(async () => {
    await qz_main.editorController?.whenSidesRest();
    qz_main.editorController?.showFirstPage();
  });
}

/** Rectangles in rows of fifty, each with its number. */
export function rectangles(count: number): string[] {
  return Array.from({ length: count }, (_, index) => {
    const place = `x="${(index % 50) * 30}" y="${Math.floor(index / 50) * 30}"`;
    return `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}" ${place} w="24" h="20"><settings><property name="text" type="String">${index}</property></settings></component>`;
  });
}

export const pageXML = (components: readonly string[]): string =>
  `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;
