/*
 * Ties the team chat to the editor through its bar buttons, menus, room messages and address.
 * Actions that need the chat go through `controller.run`, while labels and states read
 * `qz_main.textChatController` and make do without it. `firstJoined` links joining with the
 * address: before the first join, an address that names the chat has to wait.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { AgentStatus, ChatHistory, ChatMessage, TypingReport } from '#contract/rooms/chat.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addressPart, writeAddress } from '../../canvas/view/address.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/**
 * The import stands inside the function, so the chat's code is fetched when it is called and not
 * along with this module.
 */
const controller = new Lazy('textChatController', async () => (await import('./TextChatController.ts')).TextChatController);

const toggle = controller.run((chat) => chat.toggleTextChatHandler());

let firstJoined: number | undefined;

/** The team chat, and beside its button the menu of all that members do together. */
export const chat: Feature = {
  controller,
  parts: { barRight: (editor) => (qz_main.rtc ? buttons(editor) : nothing) },
  menus: {
    dock: () => [
      qz_main.rtc && {
        label: 'Team Chat',
        icon: 'messages',
        shortcut: qz_main.textChatController?.unreadLabel,
        checked: qz_main.textChatController?.isOpen ?? false,
        run: controller.run((chat) => chat.openTextChatHandler()),
      },
    ],
    collaboration() {
      const { isOpen, unreadLabel, toggleSnoozeMode } = qz_main.textChatController ?? {};
      const snooze = controller.run((chat) => chat.toggleSnoozeModeHandler());
      return [
        { label: isOpen ? 'Close Chat' : 'Team Chat', icon: 'messages', shortcut: unreadLabel, run: toggle },
        { label: toggleSnoozeMode ? 'Turn off Do-not-Disturb' : 'Do not disturb', icon: 'bell-off', run: snooze },
      ];
    },
  },
  receivers: {
    textmsg: controller.run((chat, message: ChatMessage) => chat.receiveMessage(message)),
    teamchattyping: controller.run((chat, report: TypingReport) => chat.typists.receiveTypingState(report)),
    // These two do not go through `controller.run`: without a chat there is no status line to set
    // and no history that was asked for. A `textmsg` does, since it must count as unread even in a
    // chat never opened.
    teamchatagent: (news: AgentStatus) => qz_main.textChatController?.receiveAgentStatus(news),
    teamchathistory: (history: ChatHistory) => qz_main.textChatController?.receiveHistory(history),
  },
  joined() {
    const { textChatController: chat, rtc } = qz_main;
    chat?.catchUp();
    // After an outage, a chat that was never opened has no history to catch up with.
    if (firstJoined && rtc?.isNumbered && (chat?.history ?? 'unasked') === 'unasked')
      rtc.send('teamchatmissed', { during: Date.now() - firstJoined });
    // Set after the check above, so the first join reports nothing missed. Later joins keep the
    // first time: joined at 10:00 and back at 10:05, `during` is 300,000 milliseconds.
    firstJoined ??= Date.now();
    openNamed();
  },
  addressed: () => firstJoined && openNamed(),
};

/** Opens the chat for an address that names it. */
function openNamed(): void {
  if (!addressPart('chat')) return;
  // Cleared before opening, because `joined` comes here after every outage and would otherwise
  // reopen a chat closed since.
  writeAddress({ chat: null });
  void controller.run((chat) => chat.openTextChatHandler())();
}

function buttons(editor: EditorController): unknown {
  const { isOpen = false, unreadLabel } = qz_main.textChatController ?? {};
  // The items are asked for at the click, so their labels fit the chat's state at that moment.
  const menu = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, editor.featureItems('collaboration'));
  return html`<button id="qzTeamChatBtn" class="qz-tool editor-chat-button" aria-label="Team chat" aria-pressed=${isOpen} @click=${toggle}>
      ${icon('messages')}${unreadLabel ? html`<span id="qzNavbarCollabUnread">${unreadLabel}</span>` : nothing}
    </button>
    <button class="qz-tool is-small" aria-label="Collaborate" aria-haspopup="menu" @click=${menu}>${icon('chevron-down')}</button>`;
}
