/*
 * Exercises the meeting feature in a real browser page, from the incoming call to microphone,
 * following, notes and clips. Most tests begin with `openMeetings`, which opens an editor and puts
 * a controller on the global `qz_main`, with the connection, the ringtone and the signalling
 * replaced by mocks. As `qz_main`, the timers and the browser's prototypes are shared between
 * tests, they are put back after each one. Fake timers replace only the functions a test names, so
 * that the waiting assertions can go on polling.
 */
import '../../components/base/kinds.ts';
import '../../window/editor.css';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import type { Peer } from '#contract/rooms/signalling.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { QZ_WorkspaceSidebar } from '../../window/QZ_WorkspaceSidebar.ts';
import { type ConnectOptions, MeetingClient } from './client/MeetingClient.ts';
import { qualityOf } from './client/wording.ts';
import { meetings } from './feature.ts';
import { ClipRecorder } from './share/ClipRecorder.ts';
import { draggedRegion } from './share/clipping.ts';
import { VideoChatController } from './VideoChatController.ts';
import type { MeetingWidget } from './widget/MeetingWidget.ts';
import { Arrivals, QualityWatch, watchSpeech } from './widget/watching.ts';

// The meeting is closed while the mocks still stand. The stored entry has to go as well, since
// localStorage outlasts a test and could silence a later call.
afterEach(() => {
  qz_main.videoChatController?.closeVideoChatMode();
  localStorage.removeItem(QZ_WorkspaceSidebar.liveDismissKey);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const running = { isMeetingExist: true, meetingId: 'first', startuser: 'Ada', startuseremail: 'ada@example.com', currentUserJoined: false };
const over = { isMeetingExist: false, currentUserJoined: false };
/**
 * One name serves as client, user and display name, so a test can use the same string for all
 * three.
 */
const peer = (name: string): Peer => ({
  clientid: name,
  userid: name,
  displayName: name,
  profileImage: '',
  audioMuted: false,
  handRaised: false,
});
/**
 * Waits until the text is there; `first` allows for it appearing more than once.
 */
const shown = (text: string) => expect.element(browser.getByText(text, { exact: true }).first()).toBeInTheDocument();

/** The client gets no connection: `joins` has what it was asked for. */
async function openMeetings() {
  const opened = await openTestEditor({ first: '', second: '' }, undefined, 'Owner', {}, { features: [meetings] });
  const joins: ConnectOptions[] = [];
  vi.spyOn(MeetingClient.prototype, 'connect').mockImplementation((options) => void joins.push(options));
  const rtc = { videchatSync: vi.fn(), showNotification: vi.fn(), followPage() {} };
  const controller = new VideoChatController(opened.editor);
  // The controller is set directly, so these tests do not depend on the lazy loading in
  // `feature.ts`.
  Object.assign(qz_main, { rtc, videoChatController: controller });
  return { ...opened, controller, joins, rtc, rings: vi.spyOn(controller.ringtone, 'play').mockResolvedValue() };
}

test('a call rings once, and a decline holds until the meeting ends', async () => {
  const { controller, rings } = await openMeetings();
  // Each row is a step, the total of rings so far and whether the call is showing. The count rises
  // only twice: for 'first', and for 'second', whose id the decline did not cover.
  const steps: [() => unknown, number, boolean][] = [
    [() => controller.checkMeetingHandler(running), 1, true],
    [() => controller.checkMeetingHandler({ ...running, membercount: 2 }), 1, true],
    [() => controller.declineCallHandler(), 1, false],
    [() => controller.checkMeetingHandler({ ...running, membercount: 3 }), 1, false],
    [() => controller.checkMeetingHandler({ ...running, meetingId: 'second' }), 2, true],
    [() => controller.checkMeetingHandler(over), 2, false],
    [() => controller.checkMeetingHandler({ ...running, currentUserJoined: true }), 2, false],
    // As after loading the page again: only the stored answer is left.
    [() => controller.checkMeetingHandler(running), 2, false],
  ];
  for (const [step, count, isCalled] of steps) {
    step();
    expect([rings.mock.calls.length, controller.isCalled]).toEqual([count, isCalled]);
  }
});

test('in the background the title flashes, and a click on the notification joins unless it is over', async () => {
  const { controller, rtc, joins } = await openMeetings();
  // Stands for a tab in the background.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  // `setTimeout` stays real, because `shown` below waits in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  controller.checkMeetingHandler(running);
  vi.advanceTimersByTime(1000);
  expect(controller.tabTitle('Ideas')).toBe('🔴 Meeting in progress');
  dispatchEvent(new Event('focus'));
  expect(controller.tabTitle('Ideas')).toBe('Ideas');
  // The fourth argument is what runs when the user clicks the notification.
  const click = rtc.showNotification.mock.lastCall?.[3];
  click();
  controller.checkMeetingHandler(over);
  await shown('This meeting has ended.');
  // The same callback as before, but now the meeting is over: it explains instead of joining, and
  // `joins` keeps its single entry.
  click();
  controller.checkMeetingHandler(running);
  expect(joins).toEqual([{ roomid: 'project' }]);
});

test('an address joins without opening the microphone', async () => {
  const { controller, joins } = await openMeetings();
  const address = new URL(location.href);
  address.searchParams.set('joinmeeting', '1');
  // Changes the address without loading the page.
  history.replaceState(null, '', address);
  controller.checkMeetingHandler(running);
  expect(joins).toEqual([{ roomid: 'project', audio: false }]);
  // The parameter is used up, so loading the page again would not join once more.
  expect(location.search).not.toContain('joinmeeting');
});

test.each([false, true])('a closed microphone opens with the connection only if it was unmuted meanwhile: %s', async (unmutes) => {
  const { controller } = await openMeetings();
  controller.openVideoChat(false, { audio: false });
  const { rtc, microphone } = controller.meetingController as MeetingWidget;
  const asked = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'NotFoundError'));
  // There are no transports yet, so the wish to unmute can only be remembered for the `publish`
  // that follows.
  if (unmutes) await microphone.muteAudioHandler();
  await rtc.own.publish({ roomid: 'project', audio: false });
  // The device is asked for 0 times or once. It is missing in either case, so the button stays
  // muted even after an unmute.
  expect([asked.mock.calls.length, microphone.audioMuted]).toEqual([Number(unmutes), true]);
});

test('a refused microphone leaves the meeting standing, and its button asks again', async () => {
  const { controller } = await openMeetings();
  controller.openVideoChat(false);
  const { rtc, element, microphone } = controller.meetingController as MeetingWidget;
  document.body.append(element);
  const produce = vi.fn(async () => {});
  // With `canSend` true, `enableMic` gets as far as asking for the device. The other members are
  // there for what the widget and `OwnMedia` call.
  Object.assign(rtc, { connected: true, transports: { canSend: true, produce, closeProducer() {}, close() {}, consumers: new Map() } });
  const asked = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'NotAllowedError'));
  // The options leave `audio` at its default of true, so the first publish asks for the microphone
  // by itself.
  await rtc.own.publish({ roomid: 'project' });
  await shown('Microphone access was blocked');
  await microphone.muteAudioHandler();
  await shown('Your microphone is blocked');
  const context = new AudioContext();
  onTestFinished(() => context.close());
  // An audio context supplies a real track without any device, which `OwnMedia` can clone and
  // stop.
  asked.mockResolvedValue(context.createMediaStreamDestination().stream);
  await microphone.muteAudioHandler();
  // Two refusals and one success: `produce` runs once, as a refused microphone never gets that
  // far.
  expect([microphone.micBlocked, microphone.audioMuted, produce.mock.calls.length]).toEqual([null, false, 1]);
});

test("a follower takes the presenter's pages and views and nobody else's, and finds them again after going away", async () => {
  const { controller, editor, pageOf } = await openMeetings();
  const { follow } = controller;
  const present = (currentPageId: string) =>
    controller.presenterChangedHandler({ peers: [peer('ada')], presenter: 'ada', currentPageId, shareOwner: null });
  // The sender is known only from the connection string, which is how ada's messages are told from
  // eve's.
  const zoom = (user: string, pageid: string, scale: number) =>
    follow.receive(
      { pageid, changeobj: { type: 'presenterZoom', zoomData: { scale, contentCenterX: 9, contentCenterY: 9 } } } as never,
      `1#--__--#${user}/project`,
    );
  const state = () => [editor.page?.eid, editor.SCALE, follow.followPaused];
  present('second');
  zoom('ada', 'second', 2);
  // Eve does not present, so her scale of 3 must not show up in the state below.
  zoom('eve', 'second', 3);
  await expect.poll(state).toEqual(['second', 2, false]);
  // Leaving the presenter's page pauses the following. The 1.5 sent next is kept but not applied,
  // until `resumeFollow` brings both page and scale.
  await editor.viewPage(pageOf('first'));
  zoom('ada', 'second', 1.5);
  await expect.poll(state).toEqual(['first', 2, true]);
  follow.resumeFollow();
  await expect.poll(state).toEqual(['second', 1.5, false]);

  // A follower who writes stays there until the text is done.
  const writing = new AbortController();
  editor.textEditor = { ended: writing.signal } as never;
  zoom('ada', 'second', 2);
  // Checked at once, without polling: the scale is still 1.5 while the text is being written.
  expect(state()).toEqual(['second', 1.5, false]);
  // The editor is cleared before the signal fires, so that whoever listens finds no writing in
  // progress.
  editor.textEditor = null;
  writing.abort();
  await expect.poll(state).toEqual(['second', 2, false]);
});

test.each([
  [['Bo'], 'Bo joined'],
  [['Bo', 'Cy'], 'Bo and Cy joined'],
  [['Bo', 'Cy', 'Di'], 'Bo and 2 others joined'],
])('who come together get one note: %j', async (names, note) => {
  await openMeetings();
  const arrivals = new Arrivals(note, new AbortController().signal);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Ada alone comes first, as the people already there; then one name is added per call. For Bo
  // and Cy that makes three lists, yet a single note.
  for (let count = 0; count <= names.length; count++) arrivals.note(['Ada', ...names.slice(0, count)].map(peer));
  vi.advanceTimersByTime(1500);
  expect(document.body.textContent).toContain(note);
});

test('a bad connection is told at its second sample, and not again within a minute', async () => {
  await openMeetings();
  const watch = new QualityWatch();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Pairs of packet loss and round trip. 0.16 and 601 are just over the limits for 'poor', while
  // 600 is still 'fair' and breaks the row.
  const samples = [
    [0.16, 0],
    [0, 601],
    [0.2, 0],
    [0, 600],
    [0.16, 0],
    [0.16, 0],
  ];
  const told = samples.map(([packetLoss = 0, rtt = 0]) => {
    vi.advanceTimersByTime(5000);
    watch.take(qualityOf({ packetLoss, rtt }));
    return browser.getByText('Your connection is unstable').query()?.checkVisibility() ?? false;
  });
  // The second sample tells, and by the third the note is gone. The last two are poor in a row
  // again, but come at 25 and 30 seconds, within a minute of the note at 10.
  expect(told).toEqual([false, true, false, false, false, false]);
});

test('two loud samples in a row are speech', () => {
  // Every bin gets the same value, so each number is the loudness of one sample. The lone 30 and
  // the first of the pair stay silent, the second of the pair is speech, and 18 ends it.
  const levels = [30, 0, 30, 30, 18];
  vi.spyOn(AnalyserNode.prototype, 'getByteFrequencyData').mockImplementation((bins) => void bins.fill(levels.shift() ?? 0));
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const [heard, end, context] = [[] as boolean[], new AbortController(), new AudioContext()];
  onTestFinished(() => context.close());
  watchSpeech(context.createMediaStreamDestination().stream, end.signal, (isSpeaking) => heard.push(isSpeaking));
  vi.advanceTimersByTime(2000);
  expect(heard).toEqual([false, false, false, true, false]);
  end.abort();
});

// The picture of 1920 by 1080 is shown at half size in a box of 960 by 600, which leaves bars of
// 30 above and below. So y 50 becomes (50 - 30) * 2 = 40. The second drag is cut to the picture's
// edges. The third covers only 7 pixels of picture, 14 in the video, which is too little for a
// region.
test.each([
  [
    { x: 100, y: 50, width: 200, height: 200 },
    { x: 200, y: 40, width: 400, height: 400 },
  ],
  [
    { x: -20, y: 0, width: 120, height: 700 },
    { x: 0, y: 0, width: 200, height: 1080 },
  ],
  [{ x: 100, y: 0, width: 200, height: 37 }, undefined],
])('a drag over %j clips %j', (drag, region) => {
  expect(draggedRegion(drag, { videoWidth: 1920, videoHeight: 1080, clientWidth: 960, clientHeight: 600 })).toEqual(region);
});

test.each(['long', 'large'])('a clip that grows too %s is ended and kept', async (limit) => {
  await openMeetings();
  const pen = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;
  // The spy is there for its `contexts`, the only way to reach the recorder that `ClipRecorder`
  // makes for itself.
  const started = vi.spyOn(MediaRecorder.prototype, 'start');
  const clip = new Promise<File | undefined>((done) => new ClipRecorder(pen.canvas.captureStream(), () => {}, done));
  // For 'large' the first piece alone is 48.5 MiB; for 'long' it is tiny, and the clock is moved
  // ten minutes on instead.
  const data = new Blob([new Uint8Array(limit === 'large' ? 48.5 * 2 ** 20 : 10)]);
  (started.mock.contexts[0] as MediaRecorder).dispatchEvent(new BlobEvent('dataavailable', { data }));
  if (limit === 'long') vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  // Not an exact size, since the real recorder may add data of its own to the piece sent by hand.
  expect((await clip)?.size).toBeGreaterThanOrEqual(data.size);
});
