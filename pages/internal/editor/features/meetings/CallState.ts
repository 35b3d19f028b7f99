import type { MeetingState } from '#contract/rooms/meetings.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { MeetingWidget } from './widget/MeetingWidget.ts';

/** The state that the topics of the meeting controller share. */
export class CallState {
  /** The meeting as the room has last told it. */
  meeting: MeetingState = { isMeetingExist: false, currentUserJoined: false };
  /** The meeting that this window is in. */
  meetingController: MeetingWidget | null = null;

  /** The user is asked to join. */
  isCalled = false;
  /** The answer to the running meeting: the user is not called to it again. */
  dismissed: 'declined' | 'left' | null = null;
  /** The user has answered a notification. */
  joinOnMeetingState = false;
  autoJoinConsumed = false;

  readonly ringtone = Object.assign(new Audio(), {
    id: 'qzChatCallingRingtone',
    preload: 'none',
    src: 'audio/videochat_ringtone.mp3',
    loop: true,
  });
  ringTimer = 0;
  /** The window's flashing title. */
  tabAlert: { readonly end: AbortController; isShown: boolean } | null = null;

  constructor(readonly editor: EditorController) {}

  /** This window is in the meeting. */
  get toggleVideoMode(): boolean {
    return this.meetingController !== null;
  }

  redraw(): void {
    this.editor.redraw();
    qz_main.textChatController?.redraw();
  }
}
