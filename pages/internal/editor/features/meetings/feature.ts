/*
 * Hooks meetings into the editor: a toolbar button, menu entries, handlers for incoming messages
 * and the places where the meeting draws itself. Starting or checking a meeting goes through the
 * lazily imported controller. The rest reads `qz_main.videoChatController` and shows defaults or
 * nothing while there is none.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import type { LiveMeeting, MeetingState } from '#contract/rooms/meetings.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('videoChatController', async () => (await import('./VideoChatController.ts')).VideoChatController);

const choose = controller.run((meetings, present: boolean) => meetings.chooseMeetingItem(present));
/**
 * Takes every state, also that a meeting is over; the receiver below decides which ones are worth
 * passing on.
 */
const check = controller.run((meetings, state: MeetingState) => meetings.checkMeetingHandler(state));
/**
 * Read at each call, so the button and entries follow `qz_main.rtc` as it comes and goes.
 */
const isOffered = () => qz_main.rtc !== undefined;

/** Voice, video, presenting and shared screens. It loads when a meeting runs, or is to start. */
export const meetings: Feature = {
  controller,
  notOffline: true,
  parts: {
    barLeft: () => qz_main.videoChatController?.follow.title() ?? nothing,
    barRight() {
      const { tooltip = 'Start Meeting', colour = '' } = qz_main.videoChatController?.trigger ?? {};
      return isOffered()
        ? html`<button id="qzOpenVideoChatBtn" class="qz-tool qzMeetingTrigger ${colour}" aria-label=${tooltip} @click=${() => choose(false)}>${icon('video')}</button>`
        : nothing;
    },
    overCanvas: () => qz_main.videoChatController?.overCanvas() ?? nothing,
    foot: () => qz_main.videoChatController?.meetingController?.element ?? nothing,
  },
  menus: {
    collaboration() {
      const { label = 'Start Meeting', hint } = qz_main.videoChatController?.trigger ?? {};
      const { PRESENTER_OWNER: presents, pushController: push } = qz_main;
      const togglePush = async () => (await import('./notifications.ts')).togglePush();
      // Entries that do not apply stay in the list as falsy values.
      return [
        isOffered() && { label, hint, icon: 'video', run: () => choose(false) },
        isOffered() && {
          label: presents ? 'Stop Presentation' : 'Live Present',
          icon: 'presentation',
          danger: presents,
          // Starting and stopping make the same call; only the label and colour depend on who
          // presents.
          run: () => choose(true),
        },
        push?.isOffered && { label: `Turn ${push.isSubscribed ? 'off' : 'on'} push notifications`, icon: 'bell', run: togglePush },
      ];
    },
  },
  receivers: {
    // Without a meeting and without a controller there is nothing to do, so the controller is not
    // fetched. Once it is there, it also has to hear that the meeting has ended.
    ismeetingexist: (state: MeetingState) => (state.isMeetingExist || qz_main.videoChatController) && check(state),
    livemeeting: ({ state, projectid }: LiveMeeting) => state !== 'started' && qz_main.pushController?.closeMeetingNotification(projectid),
    changesync: (message: Edit<'changesync'>, connection) => qz_main.videoChatController?.follow.receive(message, connection),
  },
  joined(editor) {
    qz_main.rtc?.videchatSync('ismeetingexist');
    qz_main.rtc?.videchatSync('livemeetings');
    // Not awaited, so joining does not wait for the import.
    if (!qz_main.pushController) void import('./notifications.ts').then(({ startEditorPush: startPush }) => startPush(editor));
  },
  viewChanged: () => qz_main.videoChatController?.follow.followPage(),
};
