/*
 * Carries a window into a meeting and out again, and passes on who presents. Menu choices and
 * accepted calls arrive at openVideoChat, which creates the widget that holds the connection;
 * leaving goes through closeVideoChatMode, which drops it. Each roster sets the two presenter
 * flags on qz_main before Follow is told, because Follow reads them to decide between sending and
 * following. The ringing and the answers to a call come from the mixed-in operations, which share
 * the meeting state and the dismissal with this class.
 */
import './meetings.css';
import { html, nothing } from 'lit';
import { avatarURL } from '#common/records/people.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { confirm } from '#common/widgets/questions.ts';
import { withOperations } from '#common/with-operations.ts';
import { meetingTitle } from '#contract/notices/push.ts';
import type { Roster } from '#contract/rooms/signalling.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { CallState } from './CallState.ts';
import { callOperations } from './calls.ts';
import type { ConnectOptions } from './client/MeetingClient.ts';
import { Follow } from './Follow.ts';
import { showMeetingHelp } from './help.ts';
import { MeetingWidget } from './widget/MeetingWidget.ts';

/** `qz_main.videoChatController`: the way into the project's meeting and out of it, in either editor. */
export class VideoChatController extends withOperations(CallState, callOperations) {
  /**
   * Field initialisers run after super(editor) has returned, so this.editor has to be set by then.
   * The callback looks the widget up at each call, for it changes with every meeting and is null
   * between them.
   */
  readonly follow = new Follow(this.editor, (pageId) => this.meetingController?.rtc.changePage(pageId));

  constructor(editor: EditorController) {
    super(editor);
    // This may run twice, on pagehide and again on abort: without a widget closeVideoChatMode
    // returns at once, and stopping a silent ringtone changes nothing.
    const end = () => {
      this.closeVideoChatMode();
      this.stopRingtone();
    };
    addEventListener('pagehide', end, { signal: editor.lifetime });
    editor.lifetime.addEventListener('abort', end);
  }

  /** The name of this window in the meeting that it is in. */
  get clientid(): string | undefined {
    // The client's name is empty until it has joined, which is turned into undefined here.
    return this.meetingController?.rtc.clientid || undefined;
  }

  /** What the meeting's button and menu entry say. */
  get trigger(): { label: string; tooltip: string; colour?: string; hint?: string } {
    if (this.toggleVideoMode) return { label: 'Exit Meeting', tooltip: 'Exit meeting', colour: 'qzNavbarMeetingGreen' };
    // A declined call can still be joined. After leaving, dismissed is 'left' instead, so the
    // label falls through to 'Start meeting', and the hint tells that a running one will be
    // joined.
    if (this.isCalled || this.dismissed === 'declined')
      return { label: 'Join meeting', tooltip: 'Join meeting', colour: 'qzNavbarMeetingBlue' };
    const label = this.dismissed ? 'Start meeting' : 'Start Meeting';
    return { label, tooltip: label, hint: this.meeting.isMeetingExist ? 'Joins the one that is running' : undefined };
  }

  isInMeeting(username: string): boolean {
    return this.meeting.meetingMembers?.includes(username) ?? false;
  }

  /** The two entries of the collaboration menu. */
  async chooseMeetingItem(present: boolean): Promise<void> {
    const question = 'A live presentation is in progress. Only exit is allowed. Continue?';
    // Someone who watches a presentation can do nothing here but leave, whichever entry was
    // chosen. Presenting from inside a meeting is open while nobody else presents; the other cases
    // go to openVideoChatHandler, which leaves if the window is in a meeting.
    if (this.follow.isFollower) {
      if (await confirm(question, { action: 'Exit' })) this.closeVideoChatMode();
    } else if (present && this.meetingController && (!qz_main.PRESENTER_MODE || qz_main.PRESENTER_OWNER))
      this.meetingController.presenterModeHandler();
    else await this.openVideoChatHandler(present);
  }

  /** Leaves, joins or starts. */
  async openVideoChatHandler(present = false): Promise<void> {
    this.stopRingtone();
    // The help comes up only when a new meeting would be started, and a falsy answer from it
    // starts none.
    if (this.toggleVideoMode) this.closeVideoChatMode();
    else if (this.meeting.isMeetingExist || (await showMeetingHelp(present))) this.openVideoChat(present);
  }

  openVideoChat(present: boolean, options: Omit<ConnectOptions, 'roomid'> = {}): void {
    const { editor, meeting } = this;
    if (this.toggleVideoMode || !editor.projectObj) return;
    if (present) editor.exitFocusMode();
    this.meetingController = new MeetingWidget(this, { ...options, roomid: editor.projectObj.id });
    this.endCall();
    // meeting was read before the widget was made, so this tests the state from before joining: a
    // running meeting is joined without being announced again.
    if (!meeting.isMeetingExist) qz_main.rtc?.videchatSync('startmeeting', present);
    // If somebody presents already, the role is not asked for, so accepting a call to a
    // presentation joins it as a watcher. A client that has not joined yet remembers the request
    // and makes it on joining.
    if (present && !meeting.presentmode) this.meetingController.rtc.setPresenter(true, editor.page?.eid ?? null);
  }

  /** Leaves the meeting, if this window is in it, and releases every device. */
  closeVideoChatMode(): void {
    const widget = this.meetingController;
    if (!widget) return;
    // Cleared before anything else, so that a call arriving back here during the steps below finds
    // no widget and returns.
    this.meetingController = null;
    this.dismissMeeting('left');
    qz_main.rtc?.videchatSync('leavemeeting');
    widget.stop();
    // With no roster both presenter flags become false and Follow drops its presenter, which ends
    // the frame and the title.
    this.presenterChangedHandler(null);
  }

  /** The machine has gone offline, which may last: no device stays open for that long. */
  closeVideoChatHandler(): void {
    // Tested before the meeting is closed, so that a window that was in none shows no notice.
    if (this.toggleVideoMode) display_ActionIndicator('You are offline, and have left the meeting', 6000);
    this.closeVideoChatMode();
  }

  presenterChangedHandler(roster: Roster | null): void {
    // A roster whose presenter is not among its peers counts as having none.
    const presenter = roster?.peers.find(({ clientid }) => clientid === roster.presenter);
    qz_main.PRESENTER_MODE = presenter !== undefined;
    qz_main.PRESENTER_OWNER = presenter !== undefined && presenter.clientid === this.clientid;
    this.follow.setPresenter(presenter, roster?.currentPageId ?? null);
  }

  overCanvas(): unknown {
    return [this.follow.frame(), this.isCalled ? html`<div id="qzMeetingBar" class="qz-float meeting-call">${this.call()}</div>` : nothing];
  }

  /** The call as the card of the team chat shows it. */
  callScreen(): unknown {
    return this.isCalled ? html`<div id="qzChatCallingScreen" class="meeting-call is-card">${this.call()}</div>` : nothing;
  }

  /** The recorder is another site's, and runs in a frame of its own: none of its code comes into this window. */
  openLoomRecording(): void {
    const address = URL.parse(import.meta.env.VITE_LOOM_RECORDER_URL ?? '');
    // An address of this origin is turned down because a frame with both allow-scripts and
    // allow-same-origin is kept apart from this window only if its origin differs. URL.parse gives
    // null for an address it cannot read, where the constructor would throw.
    if (!/Chrome|Edge/.test(navigator.userAgent)) display_ActionIndicator('Recording videos is supported only in Chrome and Edge browsers');
    else if (!address || address.origin === location.origin) display_ActionIndicator('No video recorder is set up');
    else {
      const body = () =>
        html`<iframe class="meeting-recorder" title="Recorder" src=${address.href} sandbox="allow-scripts allow-same-origin allow-forms" allow="camera; microphone; display-capture"></iframe>`;
      void openDialog({ title: 'Record a video', width: 720, body });
    }
  }

  private call(): unknown {
    // Defaults are filled in from left to right, so membercount can fall back on the list before
    // it. Three members without a count read '3 people in it', one reads '1 person in it', and
    // none leaves the line out.
    const { startuser = '', startuseremail = '', presentmode, meetingMembers = [], membercount = meetingMembers.length } = this.meeting;
    return html`${avatar({ id: startuseremail, name: startuser || 'Someone', picture: avatarURL(startuseremail, 28) }, 'large')}
      <div role="alert">
        <b class="qz-clip">${meetingTitle(startuser, presentmode)}</b>
        ${membercount > 0 ? html`<span class="qz-quiet">${membercount} ${membercount === 1 ? 'person' : 'people'} in it</span>` : nothing}
      </div>
      <button class="qz-btn" @click=${() => this.declineCallHandler()}>Decline</button>
      <button class="qz-btn is-main" @click=${() => this.acceptCallHandler()}>Join</button>`;
  }
}

declare global {
  interface QZ_Main {
    videoChatController?: VideoChatController;
  }
}
