/*
 * Runs the interface of one meeting and connects its client with the tiles, microphone, shared
 * screen and editor. Events from the client arrive through the callbacks built in owner, which
 * update fields such as roster and isRecording and ask for a redraw; renderNow draws the view from
 * those fields and then positions it. The handlers for user actions check the current state, call
 * the client or an editor controller, and show a notice when something is refused. One
 * AbortController bounds the lifetime, and after its abort nothing is rendered.
 */
import { render } from 'lit';
import { avatarURL } from '#common/records/people.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { Peer, Roster } from '#contract/rooms/signalling.ts';
import { renderSoon } from '#editor/model/render-queue.ts';
import { type ConnectOptions, MeetingClient, type MeetingOwner } from '../client/MeetingClient.ts';
import { Floating } from '../Floating.ts';
import { ShareViewer } from '../share/ShareViewer.ts';
import type { VideoChatController } from '../VideoChatController.ts';
import { Microphone } from './Microphone.ts';
import { Tile } from './Tile.ts';
import { widgetView } from './view.ts';
import { Arrivals, QualityWatch } from './watching.ts';

/**
 * Refusal codes of a summon that have their own wording; bringAllHandler gives other codes a
 * general message.
 */
const summonRefusals: Record<string, string> = {
  too_soon: 'Wait a few seconds before bringing everyone again',
  presenting: 'Everyone is following the presenter',
};

/** A running meeting on the screen: a floating pill, a strip as soon as a camera shows, or a small chip. */
export class MeetingWidget {
  readonly element = Object.assign(document.createElement('section'), { id: 'qzVideoChatInterface', ariaLabel: 'Meeting' });
  /**
   * This initializer runs before the constructor body has created the microphone, viewer and
   * arrivals. So owner may only build callbacks here, and must not read those fields until a
   * callback is called.
   */
  readonly rtc = new MeetingClient(this.owner());
  readonly floating: Floating;
  readonly quality = new QualityWatch();
  readonly microphone: Microphone;
  readonly shareWidget: ShareViewer;

  roster: Roster | null = null;
  activeSpeaker: string | null = null;
  minimized = false;
  isRecording = false;
  /** The picker is open. */
  shareBusy = false;

  private readonly end = new AbortController();
  /**
   * By client id, the user's own included. Tiles are made on demand, and closed when their client
   * leaves the roster or the meeting stops.
   */
  private readonly tiles = new Map<string, Tile>();
  private readonly arrivals: Arrivals;
  private videoBusy = false;

  constructor(
    readonly chatController: VideoChatController,
    options: ConnectOptions,
  ) {
    const { editor } = chatController;
    const { signal } = this.end;
    this.floating = new Floating(editor, [0.5, 1, 0], 16);
    this.microphone = new Microphone(this.rtc, () => this.redraw(), signal);
    this.shareWidget = new ShareViewer(
      editor,
      () => this.rtc.own.stop('share'),
      (on) => this.rtc.recordShare(on),
    );
    this.arrivals = new Arrivals(options.roomid, signal);
    // The widget's own size is watched as well as the board's, because its content changes it and
    // the placement depends on both.
    const sides = new ResizeObserver(() => this.position());
    for (const element of [editor.canvas.holder, this.element]) sides.observe(element);
    signal.addEventListener('abort', () => sides.disconnect());
    // Only an explicit false or listenOnly mutes; an omitted audio option does not. It comes
    // before connect, so the mute is already set when joining starts.
    if (options.audio === false || options.listenOnly) this.rtc.setMute('audio', true);
    // Connects after the parts exist, since the callbacks use them.
    this.rtc.connect(options);
    this.renderNow();
  }

  /**
   * True as soon as one tile has video, but never while minimised.
   */
  get docked(): boolean {
    return !this.minimized && [...this.tiles.values()].some(({ hasVideo }) => hasVideo);
  }

  /** A follower's view is the presenter's. */
  get canMoveViews(): boolean {
    return !this.chatController.follow.isFollower;
  }

  /**
   * Undefined before the first roster, for a null id and for a client who has left.
   */
  peerFor(clientid: string | null | undefined): Peer | undefined {
    return this.roster?.peers.find((peer) => peer.clientid === clientid);
  }

  /**
   * An empty name also becomes 'Someone', because of || in place of ??.
   */
  displayNameFor(clientid: string): string {
    return this.peerFor(clientid)?.displayName || 'Someone';
  }

  /**
   * Creates a missing tile, so code that handles a remote id should check the roster first, as
   * onRemoteTrack does. Otherwise a client who has left would get a tile until the next roster
   * removes it.
   */
  tileFor(clientid: string): Tile {
    const tile = this.tiles.get(clientid) ?? new Tile(() => this.redraw(), this.end.signal);
    this.tiles.set(clientid, tile);
    return tile;
  }

  /**
   * The abort comes before the viewer and tiles are closed, so redraws they cause no longer
   * render. Hiding the viewer also lets a running clip finish and be kept.
   */
  stop(): void {
    this.rtc.disconnect();
    this.end.abort();
    this.shareWidget.hide();
    for (const tile of this.tiles.values()) tile.close();
    qz_main.cursorController?.setSpeaking(null);
  }

  setMinimized(minimized: boolean): void {
    this.minimized = minimized;
    this.redraw();
  }

  async muteVideoHandler(): Promise<void> {
    if (this.videoBusy) return;
    if (this.rtc.own.has('video')) return this.rtc.own.stop('video');
    // Ignores further clicks while the camera is being started.
    this.videoBusy = true;
    await this.rtc.own.enableCamera();
    this.videoBusy = false;
  }

  async shareScreenHandler(): Promise<void> {
    const { presenter, shareOwner } = this.roster ?? {};
    // Must precede the two refusals: the user's own share also makes them the shareOwner, and they
    // must still be able to stop it.
    if (this.rtc.own.has('share')) return this.rtc.own.stop('share');
    if (presenter) return display_ActionIndicator('Screen sharing is disabled while the presentation is active');
    if (shareOwner) return display_ActionIndicator(`${this.displayNameFor(shareOwner)} is sharing`);
    if (this.shareBusy) return;
    this.shareBusy = true;
    // Drawn before and after the wait, so that the view can follow shareBusy while the picker is
    // open.
    this.redraw();
    await this.rtc.own.startShare();
    this.shareBusy = false;
    this.redraw();
  }

  /**
   * Presenting and sharing exclude each other, and only the presenter can end a presentation here.
   * With no presenter and no share this sends true, and for the current presenter false, with the
   * page's id or null.
   */
  presenterModeHandler(): void {
    const { presenter, shareOwner } = this.roster ?? {};
    if (presenter && presenter !== this.rtc.clientid) display_ActionIndicator(`${this.displayNameFor(presenter)} is presenting`);
    else if (!presenter && shareOwner) display_ActionIndicator('Presentation mode is disabled while screen sharing is active');
    else this.rtc.setPresenter(!presenter, this.chatController.editor.page?.eid ?? null);
  }

  async bringAllHandler(): Promise<void> {
    const view = (await this.cursors())?.currentView();
    if (!view) return display_ActionIndicator('Go back to the board first');
    const result = await this.rtc.summon(view);
    // The result carries either an error code or a count. A count of 1 reads 'Brought 1 person
    // here', and 3 reads 'Brought 3 people here'.
    if ('error' in result) display_ActionIndicator(summonRefusals[result.error] ?? 'Meeting service unreachable');
    else if (result.count === 0) display_ActionIndicator('No one else is in the meeting');
    else display_ActionIndicator(`Brought ${result.count} ${result.count === 1 ? 'person' : 'people'} here`);
  }

  async tileGoToHandler({ clientid, displayName }: Peer): Promise<void> {
    (await this.cursors())?.goToUser({ clientid }, displayName);
  }

  async cursorChatHandler(): Promise<void> {
    if ((await this.cursors())?.openChat()) return;
    display_ActionIndicator(
      this.canMoveViews ? 'Cursor chat opens when someone else is on the board' : 'Cursor chat is off while you follow a presentation',
    );
  }

  async recordHandler(): Promise<void> {
    // isRecording does not change here; it follows onRecordingState, which also covers a change
    // made elsewhere.
    if (this.isRecording) this.rtc.stopRecording();
    else if (!(await this.rtc.startRecording())) display_ActionIndicator('Recording is not available');
  }

  async openTextChat(): Promise<void> {
    (await this.chatController.editor.use('textChatController'))?.toggleTextChatHandler();
  }

  redraw(): void {
    renderSoon(this);
  }

  renderNow(): void {
    // A queued redraw can come due after stop, and must not draw a closed meeting again.
    if (this.end.signal.aborted) return;
    this.element.className = `meeting ${this.docked ? 'qzMeetingDocked' : 'qzMeetingOverlay'}`;
    render(widgetView(this), this.element);
    this.position();
  }

  position(): void {
    this.shareWidget.position();
    // Clearing the inline style removes what the floating placement left, so that the stylesheet
    // alone places the strip.
    if (this.docked) this.element.style.cssText = '';
    else this.floating.place(this.element);
    // Measured after placement, as both attributes describe the final spot. In a window 900 pixels
    // high, a top of 500 sets data-low, since it is beyond 450.
    const { top, left } = this.element.getBoundingClientRect();
    this.element.toggleAttribute('data-low', top > innerHeight / 2);
    this.element.toggleAttribute('data-left', left < 280 && !this.docked);
  }

  private cursors() {
    return this.chatController.editor.use('cursorController');
  }

  private rosterHandler(roster: Roster): void {
    // Stored first, because peerFor reads it in the loop below.
    this.roster = roster;
    const others = roster.peers.filter(({ clientid }) => clientid !== this.rtc.clientid);
    this.arrivals.note(others);
    this.shareWidget.showRecorders(others.filter(({ recordsShare }) => recordsShare).map(({ displayName }) => displayName));
    for (const [clientid, tile] of this.tiles) {
      if (this.peerFor(clientid)) continue;
      tile.close();
      // Deleting the current entry of a Map during for...of is allowed and skips none of the
      // others.
      this.tiles.delete(clientid);
    }
    this.chatController.presenterChangedHandler(roster);
    this.redraw();
  }

  private owner(): MeetingOwner {
    // Wraps a callback so that a redraw follows it. It does not await, so changes that an async
    // callback makes later would miss that redraw.
    const drawing =
      <Values extends unknown[]>(work: (...values: Values) => unknown) =>
      (...values: Values) => {
        work(...values);
        this.redraw();
      };
    return {
      onStatus: (text) => display_ActionIndicator(text, 4000),
      onEnded: (text) => {
        this.chatController.closeVideoChatMode();
        display_ActionIndicator(text, 6000);
      },
      onConnection: () => this.redraw(),
      onRoster: (roster) => this.rosterHandler(roster),
      onLocalStream: drawing((stream) => {
        this.tileFor(this.rtc.clientid).show(stream.getVideoTracks()[0] ?? null);
        // The audio track may have come or gone with this stream, so the watch is started afresh.
        this.microphone.watchWhileMuted();
      }),
      onRemoteTrack: (clientid, kind, track) => {
        // Tracks of clients outside the roster are ignored, as tileFor would create a tile for
        // them. The tile holds its own redraw callback, so no wrapper is needed.
        if (this.peerFor(clientid)) this.tileFor(clientid)[kind === 'audio' ? 'play' : 'show'](track);
      },
      onShareStream: drawing((stream, clientid, isLocal) =>
        this.shareWidget.show(stream, clientid, isLocal, this.displayNameFor(clientid)),
      ),
      onShareStopped: drawing((clientid) => clientid === this.shareWidget.ownerClientId && this.shareWidget.hide()),
      onQuality: drawing((level) => this.quality.take(level)),
      onMicBlocked: (reason, error) => this.microphone.micBlockedHandler(reason, error),
      onActiveSpeaker: drawing((clientid) => {
        this.activeSpeaker = clientid;
        qz_main.cursorController?.setSpeaking(clientid);
      }),
      onRecordingState: drawing((recording, message) => {
        this.isRecording = recording;
        // The field is updated even when recording is unavailable; just the notice is held back.
        // An empty message falls back to the standard text.
        if (this.rtc.recordingAvailable)
          display_ActionIndicator(message || (recording ? 'This meeting is being recorded' : 'Recording stopped'));
      }),
      onSummoned: async ({ userid, ...summon }) => {
        const { follow } = this.chatController;
        // A follower returns to the presenter's view and is not moved to the summoned one.
        if (follow.isFollower) follow.resumeFollow();
        else (await this.cursors())?.summonedTo({ ...summon, profileImage: summon.profileImage || avatarURL(userid, 64) });
      },
      onMuteRequested: () => {
        // Goes through the microphone and not straight to the client, so the watch for speech
        // while muted starts too.
        this.microphone.setMuted(true);
        display_ActionIndicator('The presenter has muted you');
      },
    };
  }
}
