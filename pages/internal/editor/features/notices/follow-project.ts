import { QZ_ProjectManager } from '#common/managers.ts';
import { onMessage } from '#common/shell.ts';
import { readHash } from '#contract/address-hash.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { followAddress } from '../../canvas/features.ts';
import { writeAddress } from '../../canvas/view/address.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';

/** Keeps the record of the open project up to date. What the user may do with it is the room's to say. */
export async function followProject(editor: EditorController): Promise<void> {
  const channel = EditorNotices.ofWindow(editor.lifetime);
  qz_main.editorNotices = channel;

  let asked = 0;
  const refresh = async () => {
    const { projectObj } = editor;
    if (!projectObj) return;
    const turn = ++asked;
    const answer = await QZ_ProjectManager.getProjectInfoData(projectObj.company, projectObj.id).catch(() => null);
    if (!answer || turn !== asked) return;
    const { title, spaceId, company, readonly, isdeleted, sharePerm, checkPermission, share, publicURL, urlview } = answer;
    Object.assign(projectObj, { title, spaceId, company, readonly, isdeleted, sharePerm, checkPermission, share, publicURL, urlview });
    editor.redraw();
  };
  channel.follow(({ cmd, project, space }) => {
    const { id, spaceId } = editor.projectObj ?? {};
    const isOfSpace =
      (cmd === 'atelion_delete' || cmd === 'atelion_restore' || cmd === 'atelion_modifycollaborator') && space?.id === spaceId;
    if (isOfSpace || (project?.id === id && cmd !== 'atelionproject_sort')) void refresh();
  });
  // The channel tells nothing of what has happened before, and the page before may have asked for the record.
  channel.onJoin(() => void refresh());
  if (channel.sessionID) void refresh();

  onMessage('show-place', (hash) => showPlace(editor, hash), editor.lifetime);
  await qz_main.logController?.announceCreatedHere(editor.projectObj);
}

/** Does what the window would do if it opened with this hash. */
async function showPlace(editor: EditorController, hash: string): Promise<void> {
  const { page: eid, ...others } = readHash(hash);
  const page = eid ? QZ_PagePool.getPage(eid) : editor.page;
  if (!page || qz_main.SUGGESTMODE) return;
  // They lie over the page and have the address, and the user may stay there.
  await qz_main.qz_automationsHost?.close();
  if (qz_main.qz_automationsHost?.isShown) return;
  // The chat lies beside what is in focus.
  if (!others.chat) editor.exitFocusMode();
  await editor.viewPage(page);
  if (editor.page !== page) return;
  writeAddress(others);
  followAddress(editor);
}
