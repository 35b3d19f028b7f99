/*
 * Sets up an editor window around an empty page and offers short ways to fill it and work its
 * panels. openPanels comes first: it replaces the exported editor and shown, which select then
 * uses, and ends the lifetime of the editor before. The locators are looked up when used, so they
 * also fit windows opened later.
 */
import { vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { EditorController } from '../canvas/EditorController.ts';
import { showLoadedPages } from '../canvas/project/loading.ts';
import type { WritableEditor } from '../canvas/WritableEditor.ts';
import { loadKind } from '../components/base/kinds.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import { QZ_Page } from '../model/QZ_Page.ts';
import { EditorWindow } from '../window/EditorWindow.ts';
import { nextFrame } from './next-frame.ts';

/**
 * An exported let is a live binding: importers see the editor of the latest openPanels, and
 * undefined before the first.
 */
export let editor: WritableEditor;
export let shown: QZ_Page;
export const changeSync = vi.fn();
let lifetime = new AbortController();

/** Opens an editor window with an empty page, for tests of kinds. `changeSync` gets what co-editors would. */
export async function openPanels(): Promise<void> {
  lifetime.abort();
  lifetime = new AbortController();
  changeSync.mockClear();
  // Also the same size again would take longer than the window.
  if (innerWidth !== 1200 || innerHeight !== 800) await page.viewport(1200, 800);
  const root = Object.assign(document.createElement('div'), { style: 'height: 100vh' });
  document.body.replaceChildren(root);
  editor = Object.assign(new EditorController(lifetime.signal), { EDITOR: true });
  Object.assign(globalThis, { qz_main: { editorController: editor, rtc: { changeSync } } });
  shown = Object.assign(new QZ_Page(), { eid: 'page', width: 600, height: 500 });
  Object.assign(editor, { page: shown, loadedPages: [shown] });
  new EditorWindow(editor, root);
  showLoadedPages(editor);
}

/** Puts a component of that kind on the page for each set of values, and selects them. */
export async function select(kind: string, ...starts: object[]): Promise<[QZ_Component, ...QZ_Component[]]> {
  const { Component } = await loadKind(`QZ_${kind}`);
  const components = starts.map((start, index) => {
    const id = crypto.randomUUID();
    // The first component lies at y 100, the second at 150. `start` comes last, so its values win,
    // even over the ids.
    return Object.assign(new Component(), { eid: id, cid: id, x: 40, y: 100 + 50 * index }, start);
  });
  for (const component of components) shown.addComponent(component);
  editor.selectItems(components);
  await nextFrame();
  // The return type needs at least one start; without any the list is empty.
  return components as never;
}

export const panel = page.getByRole('complementary', { name: 'Properties' });
export const toolbar = page.getByRole('toolbar', { name: 'Quick settings' });
export const control = (label: string, within = panel) => within.getByLabelText(label, { exact: true });
/**
 * Returns the step instead of taking it, so a test can hold it and run it later.
 */
export const press = (label: string) => () => control(label).click();
export const type = (label: string, text: string) => async () => {
  await userEvent.fill(control(label), text);
  await userEvent.keyboard('{Enter}');
};
/**
 * The component's own width wins over a stored property of that name.
 */
export const stored = (component: QZ_Component) => ({ ...component.e2xml.settings.properties, width: component.width });
