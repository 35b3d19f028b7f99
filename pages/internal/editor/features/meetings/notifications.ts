/*
 * Links push notifications to the editor window: one function installs a controller on qz_main
 * whose callbacks read the editor's state at the moment they are asked, the other switches the
 * subscription and reports the result.
 */
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { PushController } from '#subjects/notices/push/PushController.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** Starts the push controller, which tells the worker what this window shows, and acts on clicks on its notifications. */
export function startEditorPush(editor: EditorController): void {
  if (editor.lifetime.aborted) return;
  // An existing controller is kept, so a second call replaces neither it nor its lifetime.
  qz_main.pushController ??= new PushController({
    lifetime: editor.lifetime,
    showsProject: (projectId) => projectId === editor.projectObj?.id && qz_main.rtc?.socket?.connected === true,
    showsLiveMeeting: (projectId) => qz_main.workspaceSidebar?.showsLiveMeeting(projectId) ?? false,
    raisesAlerts: () => Boolean(qz_main.workspaceSidebar?.toastsAlerts() && qz_main.editorNotices?.socket?.connected),
    async clicked(pushType, commentid) {
      // If use yields no controller, the click does nothing here.
      if (pushType === 'meeting-start') (await editor.use('videoChatController'))?.focusMeetingFromNotification();
      else if (commentid) (await editor.use('commentController'))?.openCommentHandler();
    },
  });
}

export async function togglePush(): Promise<void> {
  const isOn = !qz_main.pushController?.isSubscribed;
  const problem = await qz_main.pushController?.setPushEnabled(isOn);
  display_ActionIndicator(problem ?? `Push notifications are ${isOn ? 'on' : 'off'}`);
}
