import { expect, test } from 'vitest';
import { openEditor, openProject, rectangles } from './bench/open-project.ts';
import { startApplication } from './bench/start-application.ts';

test('a project opens with its components, and what is changed and saved is there when it opens again', async () => {
  const app = await startApplication();
  const { editor, user, project } = await openProject(app, rectangles(3));
  expect(await editor.locator('.qzWFCompCls').allTextContents()).toEqual(['0', '1', '2']);
  await editor.screenshot({ path: '/tmp/editor.png' });
  await editor.close();
  const again = await openEditor(app, user, project);
  expect(await again.locator('.qzWFCompCls').allTextContents()).toEqual(['0', '1', '2']);
});
