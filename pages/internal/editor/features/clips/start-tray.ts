import { shell } from '#common/shell.ts';
import { clipIn, followBox, followTo, onFollowed } from '#subjects/clips/follow-box.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** The tray of an editor comes when there are clips, and opens when the user has come here for them. */
export async function startTray(editor: EditorController, check: () => unknown): Promise<void> {
  const channel = EditorNotices.ofWindow(editor.lifetime);
  onFollowed(check, editor.lifetime);
  await followBox(channel, check);
  // The extension leads to the board that it names. One without a window is opened by the dashboard, or by what stands in its place.
  channel.follow({
    async clips_open({ address }) {
      const [board, clip] = [String(address).replace(/#.*/, ''), clipIn(String(address))];
      if (board === location.href.replace(/#.*/, '')) {
        await shell.focusWindow();
        const tray = await editor.use('clipBox');
        if (clip) await tray?.openInVideoMaker(clip);
        else tray?.open();
      } else if (qz_main.WORKSPACE_WINDOW) {
        const bar = await editor.use('derezBarController');
        await followTo(String(address), async (board) => bar?.openInNewWindow(board));
      }
    },
  });
}
