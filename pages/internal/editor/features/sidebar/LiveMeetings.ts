/*
 * Keeps the running meetings by their id, and offers those of other projects in the sidebar to be
 * joined or dismissed. Notices replace the whole collection, or add or remove one meeting. What
 * was dismissed is not removed here but remembered by QZ_WorkspaceSidebar, and is left out
 * whenever the visible ones are worked out.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { LiveMeeting } from '#contract/rooms/meetings.ts';
import { QZ_WorkspaceSidebar } from '../../window/QZ_WorkspaceSidebar.ts';
import { meetingsBefore } from './handoff.ts';
import type { QZ_WorkspaceSidebarController } from './QZ_WorkspaceSidebarController.ts';

export type LiveNotice = ({ cmd: 'livemeeting' } & LiveMeeting) | { cmd: 'livemeetings'; meetings: LiveMeeting[] };

/** The meetings that run on the user's other projects. */
export class LiveMeetings {
  private liveMeetings = new Map(meetingsBefore().map((meeting) => [meeting.meetingId, meeting]));

  constructor(private readonly sidebar: QZ_WorkspaceSidebarController) {}

  /** The meetings that the sidebar shows. That of the open project shows in the editor's own bar. */
  get visible(): LiveMeeting[] {
    const dismissed = this.liveMeetings.size > 0 ? QZ_WorkspaceSidebar.liveMeetingsDismissed() : {};
    return this.all.filter(({ meetingId, projectid }) => !dismissed[meetingId] && projectid !== this.sidebar.openId);
  }

  get all(): LiveMeeting[] {
    return [...this.liveMeetings.values()];
  }

  onLiveMeeting(data: LiveNotice): void {
    this.sidebar.redraw();
    if (data.cmd === 'livemeetings') {
      // The list replaces all that was known, so a meeting that is not in it is gone. Those
      // without an id or already joined are left out.
      const offered = data.meetings.filter(({ meetingId, joined }) => meetingId && !joined);
      this.liveMeetings = new Map(offered.map((meeting) => [meeting.meetingId, meeting]));
    } else if (data.meetingId && data.state === 'started') {
      // This has to be asked before the meeting is stored, or none would be new. A repeated notice
      // then updates the row without announcing it again.
      const isNew = !this.liveMeetings.has(data.meetingId);
      this.liveMeetings.set(data.meetingId, data);
      if (isNew && this.visible.includes(data)) void this.announce(data);
    } else {
      this.liveMeetings.delete(data.meetingId);
    }
  }

  /** The project joins as it loads. Where the user stays after all, the row stays too. */
  async joinLive(meeting: LiveMeeting): Promise<void> {
    const { sidebar } = this;
    const { projectid: id, stamp: drawingType } = meeting;
    const spaceId = sidebar.listing.copiesOf(id)[0]?.spaceId;
    // The intent is set before the user leaves, as the project looks for it while it loads. If the
    // user stays, it is emptied again, so that opening the project later does not join.
    QZ_WorkspaceSidebar.setJoinIntent(id);
    await sidebar.leaveWith(() => sidebar.bar.openBoard({ id, drawingType, spaceId }));
    if (sidebar.bar.isLeaving) this.dismissLive(meeting);
    else QZ_WorkspaceSidebar.setJoinIntent('');
  }

  dismissLive({ meetingId, projectid }: LiveMeeting): void {
    void qz_main.pushController?.closeMeetingNotification(projectid);
    QZ_WorkspaceSidebar.dismissLiveMeeting(meetingId);
  }

  draw(): unknown {
    const { visible } = this;
    const row = (meeting: LiveMeeting) => html`<div class="qzWSLiveRow" data-mid=${meeting.meetingId}>
      ${icon(meeting.presentmode ? 'player-play' : 'video')}
      <span class="qz-grow"><b class="qz-clip">${meeting.title || 'A board'}</b><small class="qz-clip">${starterOf(meeting)}</small></span>
      <button class="qz-btn qzWSLiveJoin" @click=${() => this.joinLive(meeting)}>Join</button>
      <button class="qz-tool is-small" aria-label="Dismiss" @click=${() => this.dismissLive(meeting)}>${icon('x')}</button>
    </div>`;
    return visible.length > 0 ? html`<section id="qzWSLive" aria-label="Live meetings">${visible.map(row)}</section>` : nothing;
  }

  /** An open sidebar shows the row, and only chimes. */
  private async announce(meeting: LiveMeeting): Promise<void> {
    // It chimes only in a window that has the focus and while snoozing is off. Without a chat
    // controller, snoozing counts as off.
    if (this.sidebar.isOpen()) return void (document.hasFocus() && !qz_main.textChatController?.toggleSnoozeMode && chime());
    const text = `started a ${meeting.presentmode ? 'presentation' : 'meeting'} on ${meeting.title || 'a board'}`;
    const chat = await this.sidebar.editor.use('textChatController');
    chat?.showChatToast({ creator: meeting.startuser }, starterOf(meeting), text, () => this.joinLive(meeting));
  }
}

/**
 * A name of nothing but spaces counts as missing.
 */
const starterOf = ({ startuser }: LiveMeeting) => startuser?.trim() || 'Someone';

/** Two rising notes. */
function chime(): void {
  const audio = new AudioContext();
  for (const [index, frequency] of [659, 880].entries()) {
    const [tone, volume, start] = [new OscillatorNode(audio, { frequency }), new GainNode(audio, { gain: 0 }), index * 0.18];
    // An exponential ramp cannot reach zero, so it ends just above it.
    volume.gain.setValueAtTime(0.12, start).exponentialRampToValueAtTime(0.001, start + 1.2);
    tone.connect(volume).connect(audio.destination);
    tone.start(start);
  }
  // The second note starts at 0.18 seconds and has faded by 1.38, so closing after 2.5 cuts
  // nothing off. It also ends the oscillators, which are not stopped one by one.
  setTimeout(() => void audio.close(), 2500);
}
