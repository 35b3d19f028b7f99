import { shared, shell } from '#common/shell.ts';
import { alert } from '#common/widgets/questions.ts';
import type { DraftRecord } from '#contract/main/files.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { boardPage, wireframingPage } from '../editor-pages.ts';
import type { PageSize, ProjectFileKind } from './kinds.ts';

/** The page that edits each kind of file. */
const editors: Partial<Record<string, string>> = {
  wire: wireframingPage,
  flow: wireframingPage,
  dsgn: wireframingPage,
  ddoc: wireframingPage,
  board: boardPage,
};
const noEditor = 'This file cannot be opened in this version';

const inTurn = taskQueue();

/** Opens a file that the user has chosen in a window of its own, or brings the window that has it to the front. */
export async function openFileWindow(path: string): Promise<void> {
  const editor = Object.entries(editors).find(([kind]) => path.toLowerCase().endsWith(`.${kind}`))?.[1];
  if (!editor) return alert(noEditor, { detail: path });
  const page = `${editor}?${new URLSearchParams({ file: path })}`;
  const open = (await shell.listWindows()).find((window) => window.page === page);
  await (open ? shell.focusWindow(open.id) : shell.openWindow(page, { state: 'maximized' }));
}

/** Opens a window with a new project, which asks for its file at the first save. */
export async function openNewProjectWindow(
  kind: ProjectFileKind,
  category: string,
  { title = '', size }: { title?: string; size?: PageSize } = {},
): Promise<void> {
  if (!editors[kind]) return alert(noEditor, { detail: `Untitled.${kind}` });
  const start = { new: kind, category, ...(title && { title }), ...(size && { size: `${size.width}x${size.height}` }) };
  await shell.openWindow(`${editors[kind]}?${new URLSearchParams(start)}`, { state: 'maximized' });
}

/** Opens what was put aside as a project without a file. */
export async function openDraftWindow({ id, kind, isProtected }: DraftRecord): Promise<void> {
  const page = `${editors[kind]}?${new URLSearchParams({ new: kind, draft: id, protected: String(isProtected) })}`;
  await shell.openWindow(page, { state: 'maximized' });
}

/** Lets the user choose project files, and opens them. */
export async function openChosenFiles(): Promise<void> {
  const filters = [{ name: 'Quazel', extensions: Object.keys(editors) }];
  for (const path of await shell.showOpenDialog({ filters, multiple: true })) await openFileWindow(path);
}

/** Opens the file that the application was started with, or that a later start hands over while it runs. */
export function openLaunchFile(): Promise<void> {
  return inTurn(async () => {
    await openNext();
    await offerLeft();
  }).catch(reportError);
}

async function openNext(): Promise<void> {
  // An answer comes after the shared values that were on their way before it.
  await shell.listWindows();
  const { path } = shared.wireFilePath;
  if (!path) return;
  await openFileWindow(path);
  await shell.forgetLaunchFile();
}

/** Offers the drafts that a crash has left. */
const offerLeft = async () => (await import('./left-drafts.ts')).offerLeftDrafts();

declare global {
  interface QZ_Main {
    /** The main process calls it when the system has asked for a project file. */
    checkAppOpenedFromWire?(): Promise<void>;
  }
}
