import { QZ_ProjectManager } from '#common/managers.ts';
import { onMessage } from '#common/shell.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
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

  const showPage = async ({ pageId, feedbackId }: { pageId: string; feedbackId?: string }) => {
    const page = QZ_PagePool.getPage(pageId);
    if (!page || qz_main.SUGGESTMODE) return;
    await editor.viewPage(page);
    if (feedbackId) await ((await editor.use('commentController')) ?? (await editor.use('pinController')))?.openThread(feedbackId);
  };
  onMessage('show-page', showPage, editor.lifetime);
  onMessage('show-chat', async () => (await editor.use('textChatController'))?.openTextChatHandler(), editor.lifetime);
  await qz_main.logController?.announceCreatedHere(editor.projectObj);
}
