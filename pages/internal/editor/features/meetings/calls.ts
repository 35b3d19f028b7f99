import { consumeUrlFlag } from '#common/utils/addresses.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { meetingTitle } from '#contract/notices/push.ts';
import type { MeetingState } from '#contract/rooms/meetings.ts';
import { QZ_WorkspaceSidebar } from '../../window/QZ_WorkspaceSidebar.ts';
import type { VideoChatController } from './VideoChatController.ts';

/** In milliseconds. The bar stays until it is answered, so the sound need not. */
const ringTime = 6000;

/** Being called to a meeting that somebody else has started. */
export const callOperations = {
  checkMeetingHandler(state: MeetingState): void {
    if (qz_main.PUBLIC) return;
    const { joinOnMeetingState: waitsToJoin, meeting: before } = this;
    this.meeting = state;
    this.joinOnMeetingState = false;
    // An outage may have hidden that one meeting has ended and the next begun.
    if (!state.isMeetingExist || state.meetingId !== before.meetingId) {
      this.dismissed = null;
      this.endCall();
    }
    if (state.isMeetingExist && !state.currentUserJoined && !this.toggleVideoMode) this.receiveCallAction(waitsToJoin);
    else this.endCall();
    if (waitsToJoin && !state.isMeetingExist) display_ActionIndicator('This meeting has ended.');
    this.redraw();
  },

  receiveCallAction(waitsToJoin: boolean): void {
    const isLinked = !this.autoJoinConsumed && consumeUrlFlag('joinmeeting');
    this.autoJoinConsumed = true;
    if (waitsToJoin || QZ_WorkspaceSidebar.consumeJoinIntent(this.editor.projectObj?.id ?? '')) this.acceptCallHandler();
    // Anybody can write an address: it opens no microphone.
    else if (isLinked) this.openVideoChat(false, { audio: false });
    // The answer may have been given on another board, or before this page was loaded again.
    else if (QZ_WorkspaceSidebar.liveMeetingsDismissed()[this.meeting.meetingId ?? '']) this.dismissMeeting(this.dismissed ?? 'declined');
    else if (!this.isCalled && !this.dismissed) {
      this.isCalled = true;
      this.playRingtone();
      this.alertMeetingInBackground();
    }
  },

  acceptCallHandler(): void {
    this.openVideoChat(this.meeting.presentmode === true);
  },

  declineCallHandler(): void {
    this.dismissMeeting('declined');
  },

  dismissMeeting(how: 'declined' | 'left'): void {
    this.dismissed = how;
    if (this.meeting.meetingId) QZ_WorkspaceSidebar.dismissLiveMeeting(this.meeting.meetingId);
    this.endCall();
  },

  /** The room is asked again, for the meeting may be over. */
  focusMeetingFromNotification(): void {
    this.joinOnMeetingState = true;
    qz_main.rtc?.videchatSync('ismeetingexist');
  },

  endCall(): void {
    if (this.isCalled) void qz_main.pushController?.closeMeetingNotification(this.editor.projectObj?.id ?? '');
    this.isCalled = false;
    this.stopRingtone();
    this.stopMeetingTabAlert();
    this.redraw();
  },

  playRingtone(): void {
    this.stopRingtone();
    this.ringtone.play().catch(() => {});
    this.ringTimer = window.setTimeout(() => this.stopRingtone(), ringTime);
  },

  stopRingtone(): void {
    clearTimeout(this.ringTimer);
    this.ringtone.pause();
    this.ringtone.currentTime = 0;
  },

  alertMeetingInBackground(): void {
    if (document.hasFocus()) return;
    const { startuser, startuseremail, presentmode } = this.meeting;
    const { id, title } = this.editor.projectObj ?? {};
    this.startMeetingTabAlert();
    if (!startuseremail) return;
    const body = `started a ${presentmode ? 'live presentation' : 'meeting'} on this board`;
    const fallback = () =>
      qz_main.rtc?.showNotification(startuseremail, startuser || 'Someone', body, () => this.focusMeetingFromNotification());
    const { pushController: push } = qz_main;
    void (push ? push.showMeetingNotification(id ?? '', meetingTitle(startuser, presentmode), title || 'Quazel', fallback) : fallback());
  },

  startMeetingTabAlert(): void {
    if (this.tabAlert) return;
    const alert = { end: new AbortController(), isShown: false };
    const signal = AbortSignal.any([alert.end.signal, this.editor.lifetime]);
    const timer = setInterval(() => {
      alert.isShown = !alert.isShown;
      // A hidden window gets no frames to draw in.
      this.editor.view?.renderNow();
    }, 1000);
    signal.addEventListener('abort', () => clearInterval(timer));
    addEventListener('focus', () => this.stopMeetingTabAlert(), { signal });
    this.tabAlert = alert;
  },

  stopMeetingTabAlert(): void {
    if (!this.tabAlert) return;
    this.tabAlert.end.abort();
    this.tabAlert = null;
    this.editor.view?.renderNow();
  },

  /** What the window is called now, given its own title. */
  tabTitle(title: string): string {
    if (this.tabAlert?.isShown) return this.meeting.presentmode ? '🔴 Live presentation' : '🔴 Meeting in progress';
    return this.toggleVideoMode ? `🔴 ${title}` : title;
  },
} satisfies ThisType<VideoChatController>;
