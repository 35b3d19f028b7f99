/*
 * Handles the user's own microphone in a meeting: muting, retrying a device that did not start,
 * and the notes beside the button. The mute state itself lives in the client; each change goes
 * through setMuted, which also restarts the watch for speech while muted and redraws. A failed
 * start leaves the user muted with the reason in micBlocked.
 */
import { html, nothing } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { MeetingClient } from '../client/MeetingClient.ts';
import { captureMessage, type MicProblem } from '../client/wording.ts';
import { watchSpeech } from './watching.ts';

const micHelpText: Record<MicProblem, [heading: string, body: string]> = {
  denied: ['Your microphone is blocked', 'You can hear the others, but they cannot hear you.'],
  insecure: ['No microphone at this address', 'Open the board over https or on localhost to use the microphone.'],
  missing: ['No microphone was found', 'Plug one in, then try again.'],
  failed: ['Your microphone did not start', 'Another program may be using it.'],
};

/** The microphone's button: open, muted, or blocked with help. */
export class Microphone {
  micBlocked: MicProblem | null = null;
  /** The user speaks while muted. */
  isNudging = false;

  private micBusy = false;
  private showsHelp = false;
  private mutedWatch: AbortController | undefined;

  constructor(
    private readonly rtc: MeetingClient,
    private readonly redraw: () => void,
    private readonly lifetime: AbortSignal,
  ) {}

  get audioMuted(): boolean {
    return this.rtc.own.isMuted;
  }

  /**
   * Without an audio track there is nothing to unmute, so a connected user gets a new attempt at
   * the device. Otherwise it toggles, unless the microphone is blocked.
   */
  async muteAudioHandler(): Promise<void> {
    if (this.audioMuted && !this.rtc.own.has('audio') && this.rtc.connected) await this.retryMic();
    else if (!this.micBlocked) this.setMuted(!this.audioMuted);
  }

  setMuted(isMuted: boolean): void {
    this.rtc.setMute('audio', isMuted);
    // Follows setMute, because the watch reads the new state.
    this.watchWhileMuted();
    this.redraw();
  }

  watchWhileMuted(): void {
    const { localStream } = this.rtc.own;
    // Ends the previous watch before any early return, so at most one runs and none outlasts an
    // unmute.
    this.mutedWatch?.abort();
    if (!this.audioMuted || localStream.getAudioTracks().length === 0 || this.lifetime.aborted) return;
    this.mutedWatch = new AbortController();
    watchSpeech(localStream, AbortSignal.any([this.mutedWatch.signal, this.lifetime]), (isSpeaking) => {
      // Redraws only when the answer changes.
      if (isSpeaking !== this.isNudging) this.redraw();
      this.isNudging = isSpeaking;
    });
  }

  /** The meeting goes on, to listen. */
  micBlockedHandler(reason: MicProblem, error: unknown): void {
    this.micBlocked = reason;
    this.setMuted(true);
    display_ActionIndicator(captureMessage(error), 6000);
  }

  /** What stands beside the button. */
  note(): unknown {
    // The nudge takes precedence over the help.
    if (this.isNudging) return html`<p id="qzMeetingMutedNudge" class="meeting-note" role="status">You are muted</p>`;
    if (!this.showsHelp || !this.micBlocked) return nothing;
    const [heading, body] = micHelpText[this.micBlocked];
    const hide = () => {
      this.showsHelp = false;
      this.redraw();
    };
    return html`<div id="qzMeetingMicHelp" class="meeting-note is-help" role="alert">
      <div class="qz-line"><b class="qz-grow">${heading}</b>${toolButton('Close', 'x', hide)}</div>
      <p>${body}</p>
      ${this.micBlocked === 'denied' ? html`<p>Allow Quazel to use the microphone in the privacy settings of your system, then try again.</p>` : nothing}
      ${this.micBlocked === 'insecure' ? nothing : html`<button class="qz-btn" @click=${() => this.retryMic()}>Try again</button>`}
    </div>`;
  }

  private async retryMic(): Promise<void> {
    if (this.micBusy) return;
    this.micBusy = true;
    // An insecure address stays insecure however often one tries, so the device is not asked
    // again. A null reason means success.
    const reason = this.micBlocked === 'insecure' ? this.micBlocked : await this.rtc.own.enableMic();
    this.micBusy = false;
    this.micBlocked = reason;
    // Help opens only after a retry; the first failure shows just a notice.
    this.showsHelp = reason !== null;
    // Unmutes on success and mutes on failure, unless the meeting ended during the wait.
    if (!this.lifetime.aborted) this.setMuted(reason !== null);
  }
}
