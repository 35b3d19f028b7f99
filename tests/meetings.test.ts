/*
 * Runs whole meetings between several application windows on one service: calling, sound, cameras,
 * presenting, screen sharing, recording, lost connections and switching boards. Fake devices give
 * Ada a tone and Grace silence, so what a window hears tells whose sound reaches it. The tests are
 * long chains in which each step builds on the meeting the earlier ones left behind. The pages are
 * read through the global qz_main, and followTracks counts the device tracks, so that the first
 * test can show at its end that all were released.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { closeWindow } from './harness/close-window.ts';
import { withFakeDevices } from './harness/fake-devices.ts';
import { glimpse } from './harness/glimpse.ts';
import { heard } from './harness/heard.ts';
import { killService } from './harness/kill-service.ts';
import { openEditor, openProject, pageXML, rectangles } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Sound, video and connections take their time, so the value is read anew every 300 ms until it
 * fits.
 */
const soon = <Value>(read: () => Promise<Value>) => expect.poll(read, { interval: 300 });

const pitch = 750;

/** Ada's microphone beeps; Grace has two windows, which are silent. */
async function openThree() {
  const app = await shareApplication({ settings: await withFakeDevices(pitch) });
  const { editor: ada, user, project } = await openProject(app, rectangles(8));
  const service = await app.service();
  const member = await service.signUp('grace@example.com', 'Grace', 'Hopper');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, member.username, 'Editor');
  // Each call starts a further application on the service of the first one, with the same member
  // signed in; Grace thus has two windows that share nothing but her account.
  const come = async () => {
    const other = await shareApplication({ serviceUrl: await app.serviceUrl(), settings: await withFakeDevices(0) });
    return openEditor(other, member, project);
  };
  const [grace, second] = await Promise.all([come(), come()]);
  // This has to happen before the meeting starts, as tracks that were handed out earlier would not
  // be counted.
  for (const page of [ada, grace, second]) await page.evaluate(followTracks);
  return { ada, grace, second };
}

/** Keeps every track that a device gives, and its copies; the screen is a drawing. */
function followTracks(): void {
  const tracks: MediaStreamTrack[] = [];
  // push returns the new length, which is above zero once a track is in, so && hands the stream on
  // to the caller.
  const keep = (stream: MediaStream) => tracks.push(...stream.getTracks()) && stream;
  const { mediaDevices } = navigator;
  // getUserMedia needs its own object as this and is bound to it; clone stays unbound, since it is
  // called on whichever track is copied.
  const [open, clone] = [mediaDevices.getUserMedia.bind(mediaDevices), MediaStreamTrack.prototype.clone];
  const getDisplayMedia = async () => {
    const pen = Object.assign(document.createElement('canvas'), { width: 320, height: 180 }).getContext('2d') as CanvasRenderingContext2D;
    // A captured canvas gives a new frame when something is painted, so the same colour is painted
    // again and again to keep the video running.
    setInterval(() => Object.assign(pen, { fillStyle: '#c2571a' }).fillRect(0, 0, 320, 180), 300);
    return keep(pen.canvas.captureStream());
  };
  Object.assign(mediaDevices, { getDisplayMedia, getUserMedia: (wanted: MediaStreamConstraints) => open(wanted).then(keep) });
  MediaStreamTrack.prototype.clone = function () {
    // With two tracks in the list, push returns 3, and index 2 is the copy just added.
    return tracks[tracks.push(clone.call(this)) - 1] as MediaStreamTrack;
  };
  // A stopped track is no longer live but stays in the list. The test reads this count at its end.
  Object.assign(window, { liveTracks: () => tracks.filter(({ readyState }) => readyState === 'live').length });
}

const viewOf = (page: Page) =>
  page.evaluate(() => {
    // The middle of the area is compared, not its corner, because windows of different sizes can
    // show the same place with different corners.
    const { x = 0, y = 0, width = 0, height = 0 } = qz_main.editorController?.areaAround(0) ?? {};
    return { x: x + width / 2, y: y + height / 2, scale: qz_main.editorController?.SCALE };
  });

async function showsSame(one: Page, other: Page): Promise<boolean> {
  const [first, second] = [await viewOf(one), await viewOf(other)];
  // The middles may lie a little apart: 2 across and 2 down make 2.8 and pass, 3 in one direction
  // does not.
  return first.scale === second.scale && Math.hypot(first.x - second.x, first.y - second.y) < 3;
}

const move = (page: Page, scale: number, top: number) =>
  page.evaluate(
    ({ scale, top }) => {
      qz_main.editorController?.zoomTo(scale);
      // The zoom is set first, as it changes how far the page can scroll. Without an animation the
      // position holds at once.
      qz_main.editorController?.canvas.holder.scrollTo({ left: 500, top, behavior: 'instant' });
    },
    { scale, top },
  );

test('three windows hear and see each other through the service, present, share a screen, and release all', async () => {
  const { ada, grace, second } = await openThree();
  const all = [ada, grace, second];
  await press(ada, 'Start Meeting');
  await press(ada, 'Start');
  await grace.getByText('Ada Byron started a meeting').waitFor();
  await photograph(grace, '1-called');
  await press(second, 'Decline');
  await press(second, 'Join meeting');
  // One user is called only until she has come in any window.
  await press(grace, 'Start Meeting');
  // Grace's two windows count as two participants. That there are three tiles also shows that her
  // Start Meeting joined the running meeting, and that declining did not shut the other window
  // out.
  for (const page of all) await soon(() => page.locator('.qzMeetingTile').count()).toBe(3);
  for (const page of [grace, second]) await soon(() => heard(page)).toBe(pitch);
  // Only Ada's microphone makes a sound, so hers must be the active tile.
  await soon(() => grace.locator('.qzMeetingTileActive').textContent()).toContain('Ada Byron');
  await photograph(grace, '2-pill');
  // Closing the window during a meeting brings up a question. Cancel keeps it open, and Grace goes
  // on in it.
  await closeWindow(grace);
  await grace
    .getByRole('alertdialog', { name: /^You are in a meeting/ })
    .getByRole('button', { name: 'Cancel' })
    .click();

  await press(ada, 'Mute');
  await grace.getByRole('img', { name: 'Muted' }).waitFor();
  await soon(() => heard(grace)).toBe(0);

  for (const page of all) await press(page, 'Camera');
  for (const page of all) await soon(() => page.locator('.qzMeetingDocked .qzMeetingTileHasVideo').count()).toBe(3);
  await photograph(grace, '3-strip');

  // After a cut she is back as she was: seen, and not heard.
  const lineOf = () => {
    // Gives the id of the socket while connected, and false or undefined otherwise.
    const { connected, signalling } = qz_main.videoChatController?.meetingController?.rtc ?? {};
    return connected && signalling?.socket.id;
  };
  const line = await ada.evaluate(lineOf);
  await ada.evaluate(() => qz_main.videoChatController?.meetingController?.rtc.signalling?.startAnew());
  // Waits for an id that is neither the old one nor missing, which means that a new connection
  // stands. Without this the checks below could still meet the state before the cut.
  await soon(async () => [line, false, undefined].includes(await ada.evaluate(lineOf))).toBe(false);
  for (const page of [ada, grace]) await soon(() => page.locator('.qzMeetingTileHasVideo').count()).toBe(3);
  // Silence alone could also mean that the sound has not come back; the tone after Unmute shows
  // that it was the mute that lasted.
  await soon(() => heard(grace)).toBe(0);
  await press(ada, 'Unmute');
  await soon(() => heard(grace)).toBe(pitch);

  // The second press turns the cameras off again.
  for (const page of all) await press(page, 'Camera');
  await grace.locator('.qzMeetingOverlay').waitFor();
  await press(second, 'Leave meeting');

  await move(ada, 1.5, 400);
  await press(ada, 'More in the meeting');
  await ada.getByRole('menuitem', { name: 'Bring everyone here' }).click();
  await soon(() => showsSame(ada, grace)).toBe(true);

  await press(ada, 'Present');
  await grace.locator('#qzFollowFrame').waitFor();
  await move(ada, 2, 700);
  await soon(() => showsSame(ada, grace)).toBe(true);
  // Each try scrolls a little further until the notice appears, so a single scroll that came too
  // early does not decide the test.
  await soon(async () => {
    await grace.evaluate(() => qz_main.editorController?.canvas.holder.scrollBy(20, 0));
    return grace.getByText('You left the view.').isVisible();
  }).toBe(true);
  // Ada moves on while Grace no longer follows, so the way back has a distance to cover.
  await move(ada, 1.5, 300);
  await photograph(grace, '4-left-the-view');
  await press(grace, 'Back to Ada Byron');
  await soon(() => showsSame(ada, grace)).toBe(true);
  // The presentation ends, and the meeting goes on.
  await press(ada, 'Collaborate');
  await ada.getByRole('menuitem', { name: 'Stop Presentation' }).click();
  await grace.locator('#qzFollowFrame').waitFor({ state: 'detached' });

  await press(ada, 'Share screen');
  await grace.getByRole('region', { name: 'Shared screen' }).getByText('Ada Byron is sharing').waitFor();
  // 320 is the width of the canvas in followTracks, so it is the drawn screen that arrives.
  await soon(() => grace.locator('#qzShareWidgetVideo').evaluate((video: HTMLVideoElement) => video.videoWidth)).toBe(320);
  await press(grace, 'Clip a region');
  // The drag spans 325 − 65 = 260 by 195 − 65 = 130 px on the widget. The still is expected at 160
  // by 80, which has the same shape.
  await grace
    .locator('#qzShareWidgetCrop')
    .dragTo(grace.locator('#qzShareWidgetCrop'), { sourcePosition: { x: 65, y: 65 }, targetPosition: { x: 325, y: 195 } });
  // The page starts with eight rectangles, so what follows them was placed during the meeting.
  const stills = () => qz_main.editorController?.page?.childComponents.data.slice(8).map(({ width, height }) => [width, height]);
  await soon(() => ada.evaluate(stills)).toEqual([[160, 80]]);
  expect(await ada.evaluate(lastLiesFree)).toBe(true);
  await photograph(grace, '5-shared');
  await press(grace, 'Record a clip and place it on the board (up to 10 minutes)');
  // Waits until the time has passed 0:02, so that the clip has some length when the share ends.
  await soon(() => grace.locator('#qzShareWidgetRecTime').textContent()).not.toMatch(/^0:0[0-2]$/);
  // The one who shares reads who records it; Grace knows.
  await ada.getByText('Recorded by Grace Hopper').waitFor();
  await photograph(ada, '5-recorded');
  expect(await grace.getByText('Recorded by').count()).toBe(0);

  // A camera that comes again takes the place that it had.
  await press(ada, 'Camera');
  await grace.locator('.qzMeetingTileHasVideo').waitFor();
  await photograph(grace, '6-shared-strip');
  await press(ada, 'Leave meeting');
  await grace.locator('#qzShareWidget').waitFor({ state: 'detached' });
  // The end of a share ends the clip, which is kept.
  await soon(() => grace.evaluate(stills)).toHaveLength(2);
  await press(grace, 'Exit meeting');
  for (const page of all) {
    await page.getByRole('button', { name: 'Start Meeting', exact: true }).waitFor();
    // The call is passed as text because the function exists only on the window of the page. Zero
    // means that every track from a device, and every copy, has been stopped, also in the window
    // that left early.
    await expect.poll(() => page.evaluate('liveTracks()')).toBe(0);
  }
});

/** Whether the newest component of the page covers no other. */
function lastLiesFree(): boolean {
  const all = qz_main.editorController?.page?.childComponents.data ?? [];
  const last = all.at(-1);
  if (!last) return false;
  // Two rectangles are apart if one lies wholly to one side of the other. Touching is allowed:
  // with the last from 100 to 260, another that starts at 260 is beside it.
  const isBeside = ({ x, y, width, height }: typeof last) =>
    x >= last.x + last.width || last.x >= x + width || y >= last.y + last.height || last.y >= y + height;
  // The last one is left out, as it would cover itself.
  return all.slice(0, -1).every(isBeside);
}

/** Grace reviews the board "Themes", whose owner Ada has another open in her workspace window. */
async function openBoard() {
  const app = await shareApplication({ signedIn: true, settings: await withFakeDevices(pitch) });
  const [service, user] = [await app.service(), app.user as UserRecord];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
  const board = { projectType: 'uidrawing', drawingType: 'mindcove', spaceId: 'Research' };
  for (const id of ['Themes', 'Journey']) {
    await projects.create(user, { ...board, id, title: id, data: `<qzproject><page eid="${id}1" pageName="First"></page></qzproject>` });
    await projects.savePage(user, { eid: `${id}1`, name: 'First', projectid: id, data: pageXML(rectangles(8)) });
  }
  // Set before Ada switches the layout, so that her workspace shows Journey while the meeting
  // takes place on Themes.
  await service.manager<QZ_DerezManager>('QZ_DerezManager').setLastBoard(user, 'Journey');
  const member = await service.signUp('grace@example.com', 'Grace', 'Hopper');
  await projects.addCollaborator(user, 'Themes', member.username, 'Reviewer');
  const other = await shareApplication({ serviceUrl: await app.serviceUrl(), settings: await withFakeDevices(0) });
  const ada = await app.page('dashboard');
  await press(ada, 'Switch to the new layout');
  const grace = await openEditor(other, member, { id: 'Themes', company: user.company }, 'mindcove-editorview');
  return { app, ada, grace };
}

test('a Reviewer follows on a board, also after the service has died; who switches boards leaves, and a pushed call leads back', async () => {
  const { app, ada, grace } = await openBoard();
  const pan = async (x: number, y: number) => {
    const before = await viewOf(ada);
    await ada.mouse.move(800, 450);
    await ada.mouse.wheel(x, y);
    // Ada's own view has to change first; otherwise the comparison could pass on the old view,
    // which both still show.
    await soon(() => viewOf(ada)).not.toEqual(before);
    await soon(() => showsSame(ada, grace)).toBe(true);
  };
  await press(grace, 'Start Meeting');
  await press(grace, 'Start');
  // Ada is on another board and joins from the workspace, without opening Themes herself.
  await ada.locator('.qzWSLiveJoin').click();
  await soon(() => heard(grace)).toBe(pitch);
  await grace.getByRole('img', { name: 'No relay server is set up' }).waitFor();
  await press(ada, 'Present');
  await grace.locator('#qzFollowFrame').waitFor();
  await pan(-4000, -3000);
  await ada.locator('.qzMeetingTile:not(.is-own)').hover();
  await press(ada, 'Mute Grace Hopper');
  // Ada muted her from outside, and Grace's own button must show it.
  await grace.getByRole('button', { name: 'Unmute' }).waitFor();

  // The kill is handed over as a function and not run beforehand, since the notice may stand for a
  // moment only.
  await glimpse(grace, 'Reconnecting…', () => killService(app));
  await soon(() => heard(grace)).toBe(pitch);
  await ada.getByRole('img', { name: 'Muted' }).waitFor();
  // Both editors must be connected again before the last pan, which depends on the changes getting
  // through. Who started the meeting must have outlived the service too.
  await soon(() => ada.evaluate(() => qz_main.rtc?.socket?.connected)).toBe(true);
  await soon(() => grace.evaluate(() => qz_main.rtc?.socket?.connected)).toBe(true);
  await soon(() => ada.evaluate(() => qz_main.videoChatController?.meeting.startuser)).toBe('Grace Hopper');
  await pan(300, 300);

  await ada.locator('.qzWSItem').getByRole('button', { name: 'Journey', exact: true }).first().click();
  await press(ada, 'Leave');
  await ada.waitForURL(/project=Journey/);
  // The selector takes in tiles and the frame of a presentation: one match is Grace's own tile,
  // with Ada and her presentation gone.
  await soon(() => grace.locator('.qzMeetingTile, #qzFollowFrame').count()).toBe(1);

  // The board is fully loaded before the address is replaced, so that the new one does not
  // interrupt the loading.
  await ada.waitForFunction(() => qz_main.editorController?.pageloaded);
  await ada.evaluate(() => location.replace('dashboard.html?projectid=Themes&joinmeeting=1'));
  // One mark was there already, as Grace is still muted; the second arrives with Ada, who has come
  // back through the address.
  await soon(() => grace.getByRole('img', { name: 'Muted' }).count()).toBe(2);
});
