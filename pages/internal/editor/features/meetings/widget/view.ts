/*
 * Draws the meeting widget from its current state as a lit template: the participants' tiles, a
 * connection mark, the microphone button and the other controls. widgetView() is the entry and the
 * functions below fill its parts. They keep no state of their own: a press goes back to the
 * widget, its rtc client, its microphone or its chat controller. The minimized form uses the same
 * markup with the tiles hidden and one button in place of the full controls, so the video elements
 * survive the switch.
 */
import { html, nothing } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { repeat } from 'lit/directives/repeat.js';
import { type IconName, icon } from '#common/icons.ts';
import { avatarURL } from '#common/records/people.ts';
import { ctrl } from '#common/utils/platform.ts';
import { announce } from '#common/widgets/announce.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { Peer } from '#contract/rooms/signalling.ts';
import { noRelay } from '../client/wording.ts';
import type { MeetingWidget } from './MeetingWidget.ts';

/** How many of the other faces the pill shows; the strip shows all. */
const pillFaceLimit = 3;

/** The tiles stay in the page while the chip shows: a picture that is taken out stops playing. */
export function widgetView(widget: MeetingWidget): unknown {
  const { rtc, roster, minimized, docked, microphone } = widget;
  const own = widget.peerFor(rtc.clientid);
  // The own tile is drawn first and apart, so it is taken out here by identity: peerFor() has to
  // return the very object that is in the roster. Without an own peer nobody is taken out, and
  // without a roster the list is empty.
  const others = roster?.peers.filter((peer) => peer !== own) ?? [];
  // With five others in the floating pill this is 2 and the counter reads +2. With two others it
  // is -1, and the counter is left out because it needs a value above zero. The docked strip has
  // no limit, hence 0.
  const hidden = docked ? 0 : others.length - pillFaceLimit;
  // A docked widget has its place in the layout, so a press on it starts no drag.
  const drag = (press: PointerEvent) => docked || widget.floating.drag(press, widget.element, () => widget.position());
  return html`<div id=${minimized ? 'qzMeetingChip' : 'qzVideoChatVideoWrapper'} class="meeting-card" @pointerdown=${drag}>
      <span class="meeting-grip">${icon('grip-vertical')}</span>
      <div class="meeting-tiles" ?hidden=${minimized}>
        ${own ? tile(widget, own, false) : nothing}
        ${repeat(
          others,
          ({ clientid }) => clientid,
          (peer, index) => tile(widget, peer, !docked && index >= pillFaceLimit),
        )}
        ${hidden > 0 ? html`<span id="qzMeetingPeopleMore" class="qz-quiet">+${hidden}</span>` : nothing}
      </div>
      <div id="qzVideoChatControls" class="meeting-controls">
        ${connection(widget)}${micButton(widget)}
        ${minimized ? toolButton('Show the meeting', 'arrows-maximize', () => widget.setMinimized(false)) : controls(widget)}
      </div>
    </div>
    ${microphone.note()}`;
}

function tile(widget: MeetingWidget, peer: Peer, isOverflow: boolean): unknown {
  const { clientid, userid, displayName, profileImage, audioMuted, handRaised } = peer;
  // The video element belongs to the Tile and is placed into the template as it is, so a redraw
  // moves no stream and starts no playback.
  const { video, hasVideo } = widget.tileFor(clientid);
  const isOwn = clientid === widget.rtc.clientid;
  const name = isOwn ? 'You' : displayName;
  // Your own face leads nowhere, and the others lead to their view only while canMoveViews holds.
  // The button is marked with aria-disabled, which still lets clicks through, so the click handler
  // tests this value again.
  const leadsThere = !isOwn && widget.canMoveViews;
  const marks = {
    'is-own': isOwn,
    qzMeetingTileHasVideo: hasVideo,
    qzMeetingTileActive: clientid === widget.activeSpeaker,
    qzMeetingTileMuted: audioMuted,
    qzMeetingTileHandUp: handRaised,
  };
  const label = leadsThere ? `Go to ${name}` : name;
  // Placed in the tile only for another person who is not muted yet, and only while
  // PRESENTER_OWNER is set. Once that person is muted, the plain muted sign stands there instead.
  const mute = html`<button class="qzMeetingTileMic" aria-label="Mute ${name}" data-tooltip @click=${() => widget.rtc.hostMute(clientid)}>${icon('microphone')}</button>`;
  return html`<div id="qzMeetingTile_${clientid}" class="qzMeetingTile ${classMap(marks)}" data-clientid=${clientid} ?hidden=${isOverflow}>
    <button class="meeting-face" aria-label=${label} data-tooltip aria-disabled=${!leadsThere} @click=${() => leadsThere && widget.tileGoToHandler(peer)}>
      <span aria-hidden="true">${avatar({ id: userid, name: displayName, picture: profileImage || avatarURL(userid, 64) }, 'large')}</span>${video}
    </button>
    <span class="qzMeetingTileName qz-clip">${name}</span>
    ${handRaised ? html`<span class="qzMeetingTileHand" role="img" aria-label="Hand raised">${icon('hand-stop')}</span>` : nothing}
    ${audioMuted ? html`<span class="qzMeetingTileMic qzMeetingTileMicOff" role="img" aria-label="Muted">${icon('microphone-off')}</span>` : nothing}
    ${!audioMuted && !isOwn && qz_main.PRESENTER_OWNER ? mute : nothing}
  </div>`;
}

/**
 * The level is undefined until a first quality sample has been taken, and counts as good until
 * then.
 */
function connection({ rtc, roster, quality: { level = 'good' } }: MeetingWidget): unknown {
  // A roster without transports means that the meeting was already joined and the link was lost,
  // so it says Reconnecting. Without a roster, or with transports that are not connected yet, it
  // says Connecting.
  if (!rtc.connected)
    return html`<span class="qz-quiet meeting-state" role="status">${roster && !rtc.transports ? 'Reconnecting…' : 'Connecting…'}</span>`;
  const mark = { good: 'qzMeetingQualityGood', fair: 'qzMeetingQualityFair', poor: 'qzMeetingQualityPoor' }[level];
  // A fair connection with a relay reads "Connection: fair". Without a relay the noRelay sentence
  // follows after a full stop.
  const label = `Connection: ${level}${rtc.hasRelay ? '' : `. ${noRelay}`}`;
  return html`<span id="qzMeetingQuality" class=${mark} role="img" aria-label=${label} data-tooltip></span>`;
}

function micButton({ microphone }: MeetingWidget): unknown {
  const { audioMuted, micBlocked } = microphone;
  // Blocked wins over muted in the label, but the button stays usable and its press goes to the
  // same handler in all three cases.
  const label = micBlocked ? 'Microphone is blocked' : audioMuted ? 'Unmute' : 'Mute';
  const marks = classMap({ 'is-off': audioMuted, qzMeetingMicBlocked: Boolean(micBlocked) });
  return html`<button id="qzVideoChatMuteAudio" class="qz-tool ${marks}" aria-label=${label} @click=${() => microphone.muteAudioHandler()}>
    ${icon(audioMuted ? 'microphone-off' : 'microphone')}
  </button>`;
}

function controls(widget: MeetingWidget): unknown {
  const { rtc, chatController } = widget;
  // Sharing also counts as on while shareBusy is set, so the button looks pressed before the share
  // track exists.
  const [hasCamera, isSharing] = [rtc.own.has('video'), rtc.own.has('share') || widget.shareBusy];
  const presents = Boolean(qz_main.PRESENTER_OWNER);
  // The label stays the same in both states and aria-pressed tells which one holds, so a label
  // should not be worded as the opposite action.
  const toggle = (id: string, label: string, name: IconName, isOn: boolean, press: () => unknown) =>
    html`<button id=${id} class="qz-tool" aria-label=${label} aria-pressed=${isOn} @click=${press}>${icon(name)}</button>`;
  return html`${toggle('qzVideoChatMuteVideo', 'Camera', hasCamera ? 'video' : 'video-off', hasCamera, () => widget.muteVideoHandler())}
    ${toggle('qzMeetingShareScreen', 'Share screen', 'screen-share', isSharing, () => widget.shareScreenHandler())}
    ${toggle('qzVideoChatPresenterMode', 'Present', 'presentation', presents, () => widget.presenterModeHandler())}
    ${rtc.recordingAvailable ? toggle('qzMeetingRecord', 'Record', 'player-record', widget.isRecording, () => widget.recordHandler()) : nothing}
    <button class="qz-tool" aria-label="More in the meeting" aria-haspopup="menu" @click=${(event: Event) => moreHandler(widget, event)}>${icon('dots')}</button>
    <button class="qz-tool meeting-leave" aria-label="Leave meeting" @click=${() => leave(chatController)}>${icon('phone-off')}</button>`;
}

/** The widget goes, with the focus that it may have. */
function leave(chatController: MeetingWidget['chatController']): void {
  chatController.closeVideoChatMode();
  announce('You have left the meeting');
  focusCanvas(document.body);
}

function moreHandler(widget: MeetingWidget, { currentTarget }: Event): void {
  // The hand is read when the menu opens, and the entry's name and its action both come from that
  // one value. Without an own peer the hand counts as down.
  const { handRaised = false } = widget.peerFor(widget.rtc.clientid) ?? {};
  openMenu(currentTarget as HTMLElement, [
    widget.canMoveViews && { label: 'Bring everyone here', icon: 'focus-2', run: () => widget.bringAllHandler() },
    { label: handRaised ? 'Lower hand' : 'Raise hand', icon: 'hand-stop', run: () => widget.rtc.raiseHand(!handRaised) },
    { label: 'Cursor chat', icon: 'message', shortcut: ctrl('/'), run: () => widget.cursorChatHandler() },
    { label: 'Team Chat', icon: 'messages', run: () => widget.openTextChat() },
    'line',
    { label: 'Minimise', icon: 'minus', run: () => widget.setMinimized(true) },
  ]);
}
