/*
 * Walks through a shared project as a visitor without an account and presses whatever is on offer,
 * up to three levels deep, collecting errors on the way. The names found after loading are the
 * first level; names that appear after a press are the next. The variable pressed holds the
 * current path, and the listeners put it before each fault, so it must be set before the press.
 * The page is loaded afresh between branches, and the faults are judged together at the end.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openProject, rectangles } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

/** What can be pressed now, by its name. Fields and the canvas are no buttons. */
const buttons = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    // An open dialog or popover covers the rest, so its buttons alone count. With several open,
    // the last in the document is taken.
    const scope = [...document.querySelectorAll('dialog:modal, [popover]:popover-open')].at(-1) ?? document.body;
    const all = [...scope.querySelectorAll<HTMLElement>('button:enabled, [role^="menuitem"], a[href]')];
    const seen = all.filter((element) => element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert]'));
    // Buttons that share a name count once, and those without a name are left out.
    return [...new Set(seen.map((element) => element.ariaLabel || element.textContent.trim()))].filter(Boolean);
  });

const press = (page: Page, name: string) =>
  page.evaluate((name) => {
    const scope = [...document.querySelectorAll('dialog:modal, [popover]:popover-open')].at(-1) ?? document.body;
    const all = [...scope.querySelectorAll<HTMLElement>('button:enabled, [role^="menuitem"], a[href]')];
    // The click is made in the page itself, without Playwright's waiting for the element. If the
    // name is gone, nothing happens.
    all.find((element) => (element.ariaLabel || element.textContent.trim()) === name)?.click();
  }, name);

/** What can be pressed once nothing new comes any more. */
async function rest(page: Page): Promise<string[]> {
  // Returns when two looks in a row agree: after A, B, B it ends at the third. With nothing to
  // press it returns at once, as before starts empty. It sets no limit of its own, so a page that
  // keeps changing runs into the test's timeout.
  for (let before = ''; ; ) {
    const now = await buttons(page);
    if (now.join() === before) return now;
    before = now.join();
    await page.evaluate(() => new Promise((done) => setTimeout(() => requestIdleCallback(done), 150)));
  }
}

test.each(['wireframe', 'mindcove'] as const)('whatever the visitor of a %s can press works in a plain browser', async (drawingType) => {
  const app = await shareApplication({ settings: { QZ_AI: 'off' } });
  const { editor, project, user } = await openProject(app, rectangles(2), drawingType);
  if (drawingType === 'wireframe') {
    await editor.getByRole('button', { name: 'Docs' }).click();
    await editor.locator('.doc-text [contenteditable]').first().click();
    // The address in the text is there to give the visitor a link to press.
    await editor.keyboard.type('Read https://example.org/more now');
    await editor.evaluate(() => qz_main.editorController?.saveProject());
    // Visitors see the picture of the page in its lists.
    await editor.evaluate(() => qz_main.editorController?.renewPictures(['first'], true));
    const hasPicture = () => fetch(qz_main.editorController?.page?.thumbnailURL ?? '', { credentials: 'include' }).then(({ ok }) => ok);
    await expect.poll(() => editor.evaluate(hasPicture)).toBe(true);
  }
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);

  const stranger = await openStranger();
  const faults: string[] = [];
  let pressed = '';
  stranger.on('console', (message) => message.type() === 'error' && faults.push(`${pressed}: ${message.text()}`));
  // What a notice says is gone a moment later.
  await stranger.exposeFunction('tellFault', (text: string) => faults.push(`${pressed}: ${text}`));
  // Runs anew at each load, before the page's own scripts. New windows and printing are disabled,
  // as they would lead the walk out of this page.
  await stranger.addInitScript(() => {
    window.open = () => null;
    window.print = () => {};
    // Watches the document itself, since the body may not exist yet. The texts looked for are
    // signs of a call that a plain browser cannot answer.
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const { textContent } of addedNodes)
          if (/outside the application|is not a function|undefined/.test(textContent ?? ''))
            Reflect.get(globalThis, 'tellFault')(textContent);
    }).observe(document, { childList: true, subtree: true, characterData: true });
  });
  const start = async () => {
    await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
    await stranger.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  };
  await start();
  const first = await rest(stranger);
  for (const name of first) {
    // Kept as a function because the way into a menu may have to be gone again.
    const begin = async () => {
      pressed = name;
      await press(stranger, name);
      return (await rest(stranger)).filter((each) => !first.includes(each));
    };
    const offered = await begin();
    await photograph(stranger, `${drawingType}-${name.replace(/\W/g, '')}`);
    for (const inner of offered) {
      // An earlier press may have closed the menu or led elsewhere. If A offers B and C, and B
      // closes the menu, the page is loaded and A pressed again before C.
      if (!(await buttons(stranger)).includes(inner)) {
        await start();
        await begin();
      }
      pressed = `${name} > ${inner}`;
      await press(stranger, inner);
      // Names known from the two levels above are left out; they have their own turn.
      const others = (await rest(stranger)).filter((each) => !first.includes(each) && !offered.includes(each));
      for (const last of others) {
        pressed = `${name} > ${inner} > ${last}`;
        await press(stranger, last);
        await rest(stranger);
      }
    }
    await start();
  }
  expect(faults).toEqual([]);
});
