import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { WindowAction } from '#contract/ai/hands.ts';
import { canvasCommands } from '#editor/canvas/input/canvas-commands.ts';
import type { EditorCommand } from '#editor/canvas/input/command.ts';

const openChat: EditorCommand = {
  label: 'Open the team chat',
  run: async (editor) => (await editor.use('textChatController'))?.openTextChatHandler(),
};

const startMeeting: EditorCommand = {
  label: 'Start a meeting',
  run: async (editor) => {
    const meetings = await editor.use('videoChatController');
    // The menu's entry would then leave it. Who follows a presentation is asked there.
    if (meetings?.toggleVideoMode && !meetings.follow.isFollower) display_ActionIndicator('You are in the meeting already');
    else await meetings?.chooseMeetingItem(false);
  },
};

/** What an answer can offer to press. Models know the names. */
export const offeredCommands: { readonly [Action in WindowAction]?: EditorCommand } = {
  copyComponent: { ...canvasCommands.copy, label: 'Copy what is selected' },
  pasteComponent: canvasCommands.paste,
  openChat,
  gotoTeamchat: openChat,
  startMeeting,
  gotoLayers: { label: 'Open the layers', run: (editor) => editor.sidebarShow || editor.openNavBarContent('qzNavLayersBtn') },
};
