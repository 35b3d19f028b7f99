import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { boardPage, isEditorPage, wireframingPage } from '#subjects/editor-pages.ts';

/** An open editor window. */
export interface DrawingWindow {
  windowid: string;
  title: string;
  /** Empty for a file of this machine. */
  projectid: string;
  /** "default" for a project in no workspace. */
  spaceid: string;
}

/** The page that opens the project; nothing for an item that no editor here can open. */
export function editorAddress({ id, company, spaceId, projectType, drawingType, flash }: QZ_Project): string | undefined {
  if ((projectType !== 'uidrawing' && projectType !== 'powerupproject') || flash) return undefined;
  const editor = drawingType === 'mindcove' ? boardPage : wireframingPage;
  return `${editor}?${new URLSearchParams({ project: id, company, space: spaceId || 'default' })}`;
}

/** The main process knows them all, also those that were open before this page was loaded again. */
export async function readDrawingWindows(): Promise<DrawingWindow[]> {
  const windows = await shell.listWindows();
  return windows.flatMap(({ id, page, title }) => {
    if (!isEditorPage(page)) return [];
    const given = new URLSearchParams(page.slice(page.indexOf('?')));
    return [{ windowid: id, title, projectid: given.get('project') ?? '', spaceid: given.get('space') ?? 'default' }];
  });
}
