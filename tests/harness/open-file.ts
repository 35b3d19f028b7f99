import type { Page } from 'playwright';
import { expect } from 'vitest';
import type { Application } from './start-application.ts';

/** Makes an empty project file at this path, and opens it. */
export async function openNewFile(app: Application, path: string, editorPage = 'editor'): Promise<Page> {
  const [first] = app.pages as [Page];
  await app.answer('showSaveDialog', path);
  await app.ask(first, 'showSaveDialog', {});
  const texts = { 'project.xml': '<qzproject></qzproject>', 'category.xml': '<category></category>' };
  await app.ask(first, 'createProjectFile', path, 'local', texts);
  await app.ask(first, 'openWindow', `${editorPage}.html?${new URLSearchParams({ file: path })}`);
  const opened = () => app.pages.find((page) => new URL(page.url()).searchParams.get('file') === path);
  await expect.poll(opened).toBeDefined();
  const editor = opened() as Page;
  await editor.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  return editor;
}
