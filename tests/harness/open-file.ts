/*
 * Opens project files by path in editor windows. The path first goes through the save dialog,
 * whose answer is set beforehand, and then the application's first page asks for the file or the
 * window. So the application needs an open page before either function is called.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import type { Application } from './start-application.ts';

/** Makes an empty project file at this path, and opens it. */
export async function openNewFile(app: Application, path: string, editorPage?: string): Promise<Page> {
  await choose(app, path);
  const texts = { 'project.xml': '<qzproject></qzproject>', 'category.xml': '<category></category>' };
  await app.ask(app.pages[0] as Page, 'createProjectFile', path, 'local', texts);
  return openFile(app, path, editorPage);
}

/** Opens a project file, as if its user had chosen it. */
export async function openFile(app: Application, path: string, editorPage = 'editor'): Promise<Page> {
  await choose(app, path);
  await app.ask(app.pages[0] as Page, 'openWindow', `${editorPage}.html?${new URLSearchParams({ file: path })}`);
  // The address encodes the path and `searchParams` decodes it again, so a path with spaces still
  // matches.
  const opened = () => app.pages.find((page) => new URL(page.url()).searchParams.get('file') === path);
  await expect.poll(opened).toBeDefined();
  const editor = opened() as Page;
  await editor.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  return editor;
}

/**
 * The answer is set before the dialog is asked for, as nobody is there to choose.
 */
async function choose(app: Application, path: string): Promise<void> {
  await app.answer('showSaveDialog', path);
  await app.ask(app.pages[0] as Page, 'showSaveDialog', {});
}
