import type { Browser, Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { siteMapEdits } from '#contract/records/SharingRecord.ts';
import { makeProject, openEditor, rectangles } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { provokeErrors } from './harness/page-errors.ts';
import { shareApplication } from './harness/share-application.ts';

/** The operations that lead out of the window, or end its test. */
const leaving = /dashboard|home|leave|navigate|switchTo|openInNewWindow|addressOf|reload|closeWindow|destroy/i;

/** Calls every operation of the editor and of its features with what may fit; answers how many there were. */
function callAll(page: Page): Promise<number> {
  return page.evaluate(async (leaving) => {
    const editor = qz_main.editorController;
    if (!editor) return 0;
    // A modal dialog has the browser style all of the window anew, when it opens and when it closes.
    HTMLDialogElement.prototype.showModal = HTMLDialogElement.prototype.show;
    // Nobody looks at what it draws.
    document.documentElement.style.opacity = '0';
    const names = editor.features.flatMap(({ controller }) => controller?.name ?? []);
    const controllers: object[] = [];
    for (const name of names) controllers.push(((await editor.use(name)) ?? {}) as object);
    controllers.sort((one, other) => Number(other === qz_main.pageController) - Number(one === qz_main.pageController));
    controllers.push(editor.editManager, editor);
    // What was last saved stays, or all would be saved again after each operation.
    const { data: pages = '', ...project } = editor.projectObj ?? {};
    const states: [object, object][] = [...controllers, qz_main].map((object) => [object, { ...object }]);
    states.push([editor.projectObj ?? {}, project]);
    // One operation must not keep the next from its work.
    const restore = () => {
      for (const [object, before] of states)
        for (const [name, value] of Object.entries(before)) if (Reflect.get(object, name) !== value) Reflect.set(object, name, value);
    };
    const [first, second] = [...pages.matchAll(/eid="(\w+)"/g)].map(([, eid = '']) => eid);
    const { page } = editor;
    const component = page?.childComponents.data[0];
    const record = { eid: second, id: second, name: 'Taken', data: page?.formXML() ?? '', page };
    const fitting = [[], [page, 'Renamed'], [component, 'text', 1], [[record], record], [record, page, 'Copy'], [first, 'Renamed']];
    let calls = 0;
    for (const controller of controllers) {
      const operations = new Set<string>();
      for (let type = Object.getPrototypeOf(controller); type && type !== Object.prototype; type = Object.getPrototypeOf(type))
        for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(type)))
          if (typeof value === 'function' && name !== 'constructor' && !new RegExp(leaving, 'i').test(name)) operations.add(name);
      for (const name of operations) {
        // What takes nothing does the same with each.
        const takesNothing = /^(async )?[\w$]+\(\)/.test(Reflect.get(controller, name));
        for (const given of takesNothing ? [[]] : fitting) {
          calls++;
          try {
            const work = Promise.resolve(Reflect.get(controller, name).apply(controller, given)).catch(() => {});
            await Promise.race([work, new Promise((resolve) => setTimeout(resolve, 5))]);
          } catch {
            // What does not fit is refused in many ways.
          }
          for (const dialog of document.querySelectorAll('dialog')) dialog.close();
          const isRefused = editor.failedSaves > 0;
          restore();
          if (!isRefused) continue;
          // Pages that may not be saved as they are would be refused again after each further operation. One that is not over yet may be in the way.
          await qz_main.rtc?.fetchTree().catch(() => {});
          restore();
        }
      }
    }
    await new Promise((resolve) => setTimeout(resolve, 2000));
    return calls;
  }, leaving.source);
}

/** Each calls all of it; only the last may change the list of pages. */
const people = [
  { who: 'a visitor' },
  { who: 'a Reviewer', role: 'Reviewer' },
  { who: 'an Editor without the right to the site map', role: 'Editor', canChangeSiteMap: false },
  { who: 'an Editor', role: 'Editor', canChangeSiteMap: true },
] as const;

test.each(people)('whatever $who calls, nothing changes that is not theirs to change', async (person) => {
  const { role, canChangeSiteMap } = { role: undefined, canChangeSiteMap: false, ...person };
  const app = await shareApplication();
  // Called with anything, much throws.
  provokeErrors();
  const { user, project } = await makeProject(app, rectangles(2));
  const service = await app.service();
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const data = '<qzproject><page eid="first" pageName="First"></page><page eid="second" pageName="Second"></page></qzproject>';
  await projects.saveNew(user, { ...project, data });
  await projects.savePage(user, { projectid: project.id, eid: 'second', name: 'Second', data: '' });

  /** All that is stored; of what an Editor may change, only the list of pages. */
  const state = async () => {
    const { data, title, unsaved } = await projects.getProjectInfoData(user.company, project.id);
    const stored = await projects.getOrphanedPages(user, project.id, user.company, false, []);
    const siteMap = {
      pages: Array.from(data.matchAll(/<page [^>]*>/g), ([tag]) => tag.match(/(?:eid|pagename|parentpage)="[^"]+"/gi)?.sort()),
      stored: stored.map(({ eid }) => eid),
      trash: await projects.listDeletedPages(user, user.company, project.id),
      unsaved: unsaved?.edits.filter(({ cmd }) => (siteMapEdits as readonly string[]).includes(cmd)),
    };
    if (role === 'Editor') return siteMap;
    const pages = stored.map(({ eid }) => projects.getPageData(user, project.id, user.company, eid, false, null));
    return { ...siteMap, title, data, unsaved, texts: (await Promise.all(pages)).map((page) => page?.data) };
  };
  const before = await state();

  let page: Page;
  if (role) {
    const member = await service.signUp('grace@example.com');
    await projects.addCollaborator(user, project.id, member.username, role, { canChangeSiteMap });
    page = await openEditor(app, member, project);
  } else {
    await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
    // What does not fit fails in many ways, also later: no fault of this page counts.
    page = await ((await openStranger()).context().browser() as Browser).newPage();
    await page.goto(`${await app.serviceUrl()}view/${project.id}`);
    await page.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  }
  expect(await callAll(page)).toBeGreaterThan(1000);
  if (canChangeSiteMap) await expect.poll(state).not.toEqual(before);
  else expect(await state()).toEqual(before);
});
