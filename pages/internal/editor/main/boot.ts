import { startWindow } from '#common/start-window.ts';
import { readStart } from '#contract/ai/start-prompt.ts';
import { FileController } from '#subjects/files/FileController.ts';
import { type PageSize, projectFileKindOf } from '#subjects/files/kinds.ts';
import { keepEarlyPresses } from '../canvas/input/early-presses.ts';
import { loadKind } from '../components/base/kinds.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { ServiceStore } from '../store/ServiceStore.ts';
import { beginWithMark, beginWithPicture } from '../window/opening-picture.ts';
import { askedAhead, visitedAhead } from './asked-ahead.ts';
import { keepPanel } from './keep-panel.ts';
import { openPublicView } from './public-view.ts';
import type { QZ_Main as EditorMain } from './QZ_Main.ts';

/**
 * Starts an editor window. It opens with `?project=<id>&company=<id>&publicid=<one-time key>`, with `?file=<path>` for a project
 * of this machine, or with `?new=<kind of file>&category=<palette>` for one that has no file yet, with its `title` and the `size` of
 * its pages. The service serves the same page for a public link. `workspace=true` makes it the workspace window.
 */
export async function boot(main: EditorMain): Promise<void> {
  globalThis.qz_main = main;
  if (visitedAhead) return openPublicView(main, visitedAhead.view, visitedAhead.project);

  const isSwitch = document.referrer.includes('workspace=true');
  const given = new URLSearchParams(location.search);
  if (isSwitch) beginWithPicture();
  else if (given.get('workspace') === 'true') beginWithMark();
  keepEarlyPresses(main.editorController, given.get('startwith') === 'starter');
  startWindow();
  // Only while it is developed.
  if (import.meta.hot) keepPanel(main.editorController);
  const asked = await askedAhead;
  main.WORKSPACE_WINDOW = given.get('workspace') === 'true';
  qz_main.NEWPROJECT = given.get('newproject') === 'true';

  if (!asked) return openFile(main, given);
  const project = asked.start.then((answer) => {
    const start = readStart(answer);
    main.isBeginning = start !== undefined;
    if (start?.template === undefined) main.AIMODESHOT = start;
    else main.IMPORTTEMPLATE = start.template;
    return asked.project;
  });
  // An answer that comes at once is drawn with the window, and not after it. Between two boards that would be blank meanwhile.
  await Promise.race([project.catch(() => {}), isSwitch || new Promise((resolve) => setTimeout(resolve, 100))]);
  // The code of its components comes while the window is drawn.
  for (const kind of asked.kinds) loadKind(kind).catch(() => {});
  const [id, company] = [given.get('project') ?? '', given.get('company') ?? ''];
  await main.onLoadInterface(new ServiceStore(id, company, project, asked.drafts, asked.lacksDrafts));
}

async function openFile(main: EditorMain, given: URLSearchParams): Promise<void> {
  const files = new FileController(
    (store) => main.onLoadInterface(store),
    () => QZ_ChangeManager.CHANGED(true),
  );
  qz_main.fileController = files;
  files.selectedCategory = given.get('category') ?? '';
  files.unsavedTitle = given.get('title')?.replace(/[/\\]/g, '-') || files.unsavedTitle;
  const path = given.get('file');
  const draft = given.get('draft');
  if (draft) await files.openDraft(draft, projectFileKindOf(`.${given.get('new')}`), given.get('protected') === 'true');
  else
    await (path ? files.openWireFile(path) : files.newProjectHandler(projectFileKindOf(`.${given.get('new')}`), sizeIn(given.get('size'))));
  // The user has read why, or gave no password.
  if (!main.editorController.projectObj) await main.openDashboard();
}

/** "390x844" is the size of a new file's pages. */
function sizeIn(text: string | null): PageSize | undefined {
  const [width, height] = text?.split('x').map(Number) ?? [];
  return width && height ? { width, height } : undefined;
}

type Members = Partial<Omit<EditorMain, 'editorController' | 'onLoadInterface'>>;

declare global {
  interface QZ_Main extends Members {}
}
