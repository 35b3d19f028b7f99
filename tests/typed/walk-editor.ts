import type { Page } from 'playwright';
import { expect } from 'vitest';
import { openEditor, openProject } from '../harness/open-project.ts';
import { shareApplication } from '../harness/share-application.ts';
import { type Step, Walk } from './walk.ts';

/** Buttons of the bar at the top. */
export const fromBar = /^(qz-bar|Mode): /;

/** The panels beside a design, and the tools below a board. */
export const fromTools = /^(Panels|Board tools): /;

/**
 * Writes into all that the window of such an editor has, down through menus and dialogs, and answers what was lost. Of several starts one is
 * walked after the other.
 */
export async function walkEditor(kind: 'wireframe' | 'mindcove', ...starts: readonly (RegExp | readonly Step[])[]): Promise<string[]> {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], kind);
  let first: Page | undefined = editor;
  const open = async () => {
    const page = first ?? (await openEditor(app, user, project, kind === 'mindcove' ? 'mindcove-editorview' : 'editor'));
    first = undefined;
    return page;
  };
  const walk = new Walk(app, open);
  for (const start of starts) await walk.from(start);
  expect(walk.count).toBeGreaterThan(0);
  return walk.lost;
}
