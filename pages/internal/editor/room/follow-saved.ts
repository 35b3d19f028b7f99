import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { notice } from '#common/widgets/notice.ts';
import type { SavedNews } from '#contract/rooms/visitors.ts';
import { openVisitorLine } from '#subjects/visitor-line.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { renewTree } from './renew-tree.ts';

/** Many look at one link, and do not all ask at once; in milliseconds. */
const pause = 400;

/** Shows a visitor of a public link what others save meanwhile. */
export function followSaved(editor: EditorController): void {
  const socket = openVisitorLine({ project: editor.projectObj?.id ?? '' }, async () => editor.store?.open());
  const news = new Map<string, () => Promise<unknown>>();
  let hasJoined = false;
  let isWaiting = false;
  const wait = () => {
    if (!isWaiting) setTimeout(renew, pause * (1 + Math.random()));
    isWaiting = true;
  };
  const hear = (told: SavedNews) => {
    if (told.cmd !== 'savePage') news.set(told.cmd, async () => tellFeatures(editor, told));
    else news.set(`page ${told.eid}`, () => (told.eid ? renewPage(editor, told.eid) : renewPages(editor)));
    wait();
  };
  const renew = async () => {
    const all = [...news.values()];
    news.clear();
    // What cannot be fetched now comes with the next change.
    for (const renewPart of all) await renewPart().catch(() => {});
    isWaiting = false;
    if (news.size > 0) wait();
  };
  socket.on('updatemsg', (_name, told) => hear(told));
  socket.on('connect', async () => {
    const mayMiss = hasJoined || (await isOutdated(editor));
    hasJoined = true;
    if (!mayMiss) return;
    const eids = ['', ...QZ_PagePool.getPages().data.flatMap(({ loaded, eid }) => (loaded ? eid : []))];
    for (const eid of eids) hear({ cmd: 'savePage', eid });
    for (const cmd of ['addComment', 'docSaved'] as const) hear({ cmd });
  });
  editor.lifetime.addEventListener('abort', () => socket.disconnect(), { once: true });
}

/** The drawing was asked for before the code of the window: on a slow line that was a while ago. */
async function isOutdated({ store, projectObj }: EditorController): Promise<boolean> {
  const now = await store?.open().catch(() => undefined);
  return Number(now?.updateDate) > Number(projectObj?.updateDate);
}

/** The features fetch what is new, as with a message from the room. */
function tellFeatures({ features }: EditorController, told: SavedNews): void {
  for (const { receivers } of features) receivers?.[told.cmd]?.(told as never, '');
}

async function renewPage(editor: EditorController, eid: string): Promise<void> {
  const page = QZ_PagePool.getPage(eid);
  if (!page?.loaded) return;
  if (!editor.loadedPages.includes(page)) return page.remove();
  const answer = await editor.store?.loadPage(eid);
  if (answer) await editor.renewPage(page, answer);
}

async function renewPages(editor: EditorController): Promise<void> {
  const project = await editor.store?.open();
  if (!project || !editor.projectObj) return;
  takePermissions(editor, editor.projectObj, project);
  renewTree(editor, project);
  editor.followMasters();
  editor.redraw();
  if (editor.page && !QZ_PagePool.getPage(editor.page.eid)) await editor.viewPage(editor.get1stPage(), true);
}

/** The owner of a link can change what it shows while somebody looks. */
function takePermissions(editor: EditorController, shown: QZ_Project, { enableExport, enableComments, enableDocs }: QZ_Project): void {
  const mode = editor.modes.find((each) => each.isOn(editor));
  const hadComments = shown.enableComments;
  Object.assign(shown, { enableExport, enableComments, enableDocs });
  if (mode && !editor.modes.includes(mode)) {
    mode.leave(editor);
    notice(`“${mode.title}” was switched off for this link.`);
  }
  if (hadComments !== enableComments) tellFeatures(editor, { cmd: 'addComment' });
}
