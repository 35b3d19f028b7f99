/*
 * Tests how two people on one board talk: by chat, by comments and reactions pinned to it, by a
 * shared timer, and by recorded notes of voice and camera. The first test gets both windows from
 * openTogether; the other two use shareBoard, which sets up members and project and brings Grace
 * in only when callGrace is called. Signs that may pass quickly, such as a toast, are awaited
 * together with the act that raises them, as a wait begun later could miss them. The last test
 * also needs ffprobe installed, to count what the recorded files hold.
 */
import { execFile } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { expectSame } from './harness/expect-same.ts';
import { withFakeDevices } from './harness/fake-devices.ts';
import { glimpse } from './harness/glimpse.ts';
import { pageXML, rectangles } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/** Chooses an entry of a menu, whose name may end with a key. */
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name: new RegExp(`^${name}(?: .)?$`) }).click();
const soon = <Value>(read: () => Promise<Value>) => expect.poll(read);

async function openBoard(app: Application, user: UserRecord, { id, company }: ProjectRecord): Promise<Page> {
  const [first] = app.pages as [Page];
  // The login and the key both come before the window, whose address carries the key as publicid.
  await app.ask(first, 'keepLogin', { ...user }, false);
  const key = crypto.randomUUID();
  await (await app.service()).manager<QZ_Authentication>('QZ_Authentication').addSecureKeyHash(user, key, crypto.randomUUID());
  await app.ask(first, 'openWindow', `mindcove-editorview.html?project=${id}&company=${company}&publicid=${key}`);
  const board = await app.page('mindcove-editorview');
  // An open window is not enough: the board must also be in step and have its page loaded, or what
  // a test does next could come too early.
  await board.waitForFunction(() => qz_main.rtc?.isInStep && qz_main.editorController?.pageloaded);
  return board;
}

/** Ada has a board open; Grace is a member with this role, and comes when she is called. */
async function shareBoard(role: 'Reviewer' | 'Editor') {
  const app = await shareApplication({ settings: await withFakeDevices() });
  const service = await app.service();
  const [user, member] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com', 'Grace', 'Hopper')];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const data = '<qzproject><page eid="board" pageName="Board"></page></qzproject>';
  await projects.create(user, { id: 'ideas', title: 'Ideas', projectType: 'uidrawing', drawingType: 'mindcove', data });
  await projects.savePage(user, { eid: 'board', name: 'Board', projectid: 'ideas', data: pageXML([]) });
  await projects.addCollaborator(user, 'ideas', member.username, role);
  const project = await projects.getProjectInfoData(user.company, 'ideas');
  // Her application starts only when this is called, so a test can first make something that she
  // finds on coming late.
  const callGrace = async () => {
    const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
    const grace = await openBoard(second, member, project);
    await grace.emulateMedia({ colorScheme: 'dark' });
    return grace;
  };
  return { ada: await openBoard(app, user, project), member, callGrace, folder: app.profileFolder };
}

/** Opens the chat by its toast, which soon goes by itself: begin before it comes. Until then, the button of the chat has a badge. */
async function openByToast(page: Page, badge: string, words: string): Promise<void> {
  // Runs in the page, which knows nothing of the variables here, so the badge is handed over as an
  // argument.
  const isShown = (badge: string) => document.getElementById('qzNavbarCollabUnread')?.textContent === badge;
  await Promise.all([page.waitForFunction(isShown, badge), page.locator('#qzTeamChatToast').getByText(words).click()]);
}

/**
 * Ends only with the dialog of the pin open, so that the caller can type or press at once. The
 * kind names both the entry of the menu and the dialog.
 */
async function dropPin(board: Page, kind: string, x: number, y: number): Promise<void> {
  await press(board, 'Comment or react (C)');
  await choose(board, kind);
  await board.mouse.click(x, y);
  await board.getByRole('dialog', { name: kind }).waitFor();
}

test('a message with a spot raises a toast, leads to its spot, becomes a comment, and an invitation opens the chat', async () => {
  const { ada, grace, second, member } = await openTogether('Reviewer', rectangles(8));
  await press(grace, 'Team chat');
  await grace.getByText('No messages yet').waitFor();
  await photograph(grace, 'empty-chat');
  // The tags must stay as they are typed, and the link must end before the comma.
  await typeInField(grace, 'Is <b>this</b> like https://example.com/a?b=1&c=2, too? ');
  await press(grace, 'Emoji');
  await grace
    .getByRole('menuitem', { name: /grinning face,/ })
    .first()
    .click();
  // The button is dragged, not clicked: the spot is where the mouse lets go, at 1000, 500.
  await grace.locator('#qzVideoTextChatAnnotateBtn').hover();
  await grace.mouse.down();
  await grace.mouse.move(1000, 500, { steps: 4 });
  await grace.mouse.up();
  await photograph(grace, 'pointing');
  await Promise.all([openByToast(ada, '1', 'Is <b>this</b> like https://example.com/a?b=1&c=2, too? 😀'), press(grace, 'Send')]);
  await expect.poll(() => ada.getByRole('log').getByRole('link').getAttribute('href')).toBe('https://example.com/a?b=1&c=2');
  await Promise.all([ada.getByText(' is typing...').waitFor(), typeInField(grace, 'And')]);
  await press(ada, 'Click to show');
  await ada.locator('#qzVideoChatAnnotateArrow').waitFor();
  await photograph(ada, 'spot');
  await press(ada, 'Add as comment');
  await expect.poll(() => ada.getByRole('textbox', { name: 'Add a comment' }).inputValue()).toContain('Is <b>this</b>');
  await photograph(ada, 'as-comment');

  await press(ada, '2 online');
  await glimpse(ada, 'Chat invite has been sent to grace@example.com', () => ada.getByRole('button', { name: 'Invite' }).click());
  await photograph(ada, 'members');
  // With her window closed, the invitation has to wait for her among the notifications, and from
  // there it opens the editor with the chat and its earlier messages.
  await grace.close();
  const dashboard = await second.signIn(member);
  await dashboard.getByRole('button', { name: 'Notifications' }).click();
  await dashboard.getByText('Invites you to the team chat').click();
  await (await second.page('editor')).getByRole('log').getByText('Is <b>this</b>').waitFor();
});

test('a reviewer who comes late sees the timer and sets it going, is mentioned, replies, reacts, and after an outage is told what was said', async () => {
  const { ada, callGrace } = await shareBoard('Reviewer');
  await press(ada, 'Collaborate');
  await photograph(ada, 'collaborate');
  await choose(ada, 'Timer');
  await ada.getByLabel('Title').fill('Silent writing');
  await press(ada, '5 min');
  await photograph(ada, 'timer-dialog');
  await press(ada, 'Start');
  const grace = await callGrace();
  await grace.getByText('Silent writing').waitFor();
  await press(ada, 'Pause');
  await grace.getByRole('button', { name: 'Resume' }).waitFor();
  // Compared while paused, as a running clock could move on between the two readings.
  await expectSame(ada, grace, (board) => board.getByRole('timer').textContent());
  await press(grace, 'Resume');
  await ada.getByRole('button', { name: 'Pause' }).waitFor();

  await dropPin(ada, 'Comment', 400, 300);
  await typeInField(ada, 'What do you think, @gr');
  await photograph(ada, 'mention');
  // The first line break takes the suggested name, the question mark follows it, and the second
  // line break sends the comment.
  await ada.keyboard.type('\n?\n');
  await grace.getByRole('img', { name: 'Unread' }).click();
  await grace.locator('.message-text .qzMine').getByText('@Grace').waitFor();
  await typeInField(grace, 'I like it\n');
  await ada.getByText('I like it').waitFor();
  await press(ada, 'Resolve');
  await grace.getByText('Resolved by Ada').waitFor();
  await photograph(grace, 'thread');
  // She acts on the thread only when nothing in her window is marked unconfirmed any more; the
  // turns below wait in the same way.
  await expect.poll(() => grace.getByText('Unconfirmed').count()).toBe(0);
  await press(grace, 'Reopen');
  await ada.getByText('Resolved by you').waitFor({ state: 'detached' });
  await press(grace, 'Resolve');
  await ada.getByText('Resolved by Grace').waitFor();
  await expect.poll(() => ada.getByText('Unconfirmed').count()).toBe(0);
  await press(ada, 'Reopen');
  await press(grace, 'Delete comment');
  await ada.getByText('I like it').waitFor({ state: 'detached' });
  await expect.poll(() => grace.getByText('Unconfirmed').count()).toBe(0);

  await press(grace, 'Comment (C)');
  await grace.mouse.click(700, 300);
  await typeInField(grace, 'And here?');
  await photograph(grace, 'reviewer-pins');
  // Ada sees just her own pin until Grace presses Enter: a comment that is being written stays
  // with its writer.
  await expect.poll(() => ada.locator('.pin').count()).toBe(1);
  await grace.keyboard.press('Enter');
  await ada.locator('.pin[title="And here?"]').waitFor();
  await grace.getByRole('dialog').locator('.message-text').getByText('And here?').waitFor();
  await expect.poll(() => grace.getByText('Unconfirmed').count()).toBe(0);
  await grace.keyboard.press('Escape');

  await dropPin(ada, 'Reaction', 300, 450);
  await ada.locator('.pin-choices img').evaluateAll((all: HTMLImageElement[]) => Promise.all(all.map((picture) => picture.decode())));
  await photograph(ada, 'reactions');
  await press(ada, 'party popper');
  await grace.getByRole('img', { name: 'Reaction' }).click();
  // Both press at the same moment, and the 2 on both boards shows that neither took the other's
  // place.
  await Promise.all([press(ada, 'Add my reaction'), press(grace, 'Add my reaction')]);
  for (const board of [ada, grace]) await board.locator('.pin.is-reaction').getByText('2').waitFor();

  await press(ada, 'Comment or react (C)');
  await choose(ada, 'All comments');
  // She has never opened the chat.
  await grace.evaluate(() => void qz_main.rtc?.socket?.disconnect());
  await press(ada, 'Team chat');
  await ada.getByText('No messages yet').waitFor();
  // Each line break sends, so two messages are missed and the badge must say 2.
  await typeInField(ada, 'Are you\nthere?\n');
  await grace.evaluate(() => void qz_main.rtc?.socket?.connect());
  await soon(() => grace.locator('#qzNavbarCollabUnread').textContent()).toBe('2');
  // A mention shows @ in the badge instead of a number. The first line break again picks the name.
  await Promise.all([openByToast(grace, '@', 'Ada mentioned you'), typeInField(ada, '@Gr\nyour turn\n')]);
  await typeInField(grace, 'On it\nThanks, @\n');
  await ada.getByText('On it').waitFor();
  await photograph(ada, 'board');
  await photograph(grace, 'board-dark');
});

test('a voice and a camera note are taken, posted, played and sought by another, and leave the devices free', async () => {
  const { ada, member, callGrace, folder } = await shareBoard('Editor');
  const grace = await callGrace();
  // Puts a function in front of getUserMedia that notes the tracks handed out. It has to be in
  // place before the first recording. The handle keeps the array in the page, so that tracks added
  // later are seen in it too.
  const tracks = await ada.evaluateHandle(() => {
    const all: MediaStreamTrack[] = [];
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints);
      all.push(...stream.getTracks());
      return stream;
    };
    return all;
  });
  // A track is live until it is stopped, so 0 means that camera and microphone are free.
  const live = () => tracks.evaluate((all) => all.filter(({ readyState }) => readyState === 'live').length);
  const take = async (seconds: number, picture: string) => {
    await press(ada, 'Record');
    const taken = ada.getByText(/^00:\d\d \/ 02:00$/);
    // In "00:03 / 02:00" the slice from 3 to 5 is "03", so 3 seconds.
    await expect.poll(async () => Number((await taken.textContent())?.slice(3, 5))).toBeGreaterThanOrEqual(seconds);
    // A busy machine takes fewer pictures in that time.
    const pictures = () =>
      ada.locator('.pin-stage').evaluate((stage) => stage.querySelector('video')?.getVideoPlaybackQuality().totalVideoFrames);
    if (picture.startsWith('video')) await expect.poll(pictures).toBeGreaterThan(20);
    await photograph(ada, picture);
    await press(ada, 'Stop');
    await ada.getByRole('button', { name: 'Record again' }).waitFor();
    // The devices must be free as soon as the take ends, not only when the dialog closes.
    await expect.poll(live).toBe(0);
  };

  await dropPin(ada, 'Video comment', 300, 200);
  // Merely opened, the video comment already holds one track; Escape must let it go and leave
  // neither a pin nor an undo step.
  await soon(live).toBe(1);
  await ada.keyboard.press('Escape');
  await soon(live).toBe(0);
  await soon(() => ada.evaluate(() => [document.querySelectorAll('.pin').length, qz_main.editorController?.page?.undo.length])).toEqual([
    0, 0,
  ]);

  // The third entry lists the kinds of stream that the file must have, in the order of the
  // alphabet, since the found ones are sorted.
  for (const [kind, medium, streams] of [
    ['Voice comment', 'audio', ['audio']],
    ['Video comment', 'video', ['audio', 'video']],
  ] as const) {
    await dropPin(ada, kind, 300, medium === 'audio' ? 400 : 200);
    await take(1, `${medium}-recording`);
    await press(ada, 'Record again');
    await take(3, `${medium}-recording`);
    await press(ada, 'Post');
    await ada.getByRole('dialog').waitFor({ state: 'detached' });

    await grace.getByRole('img', { name: 'Unread' }).click();
    const player = grace.locator(`.pin-player ${medium}[src]`);
    // A length that is not known reads as NaN or Infinity, which both fail here, so the poll goes
    // on until a real one is there. The bound lies just above the 120 seconds that the recorder
    // shows as 02:00.
    await soon(() => player.evaluate((media: HTMLMediaElement) => media.duration)).toBeLessThan(121);
    await grace.getByRole('slider', { name: 'Position' }).fill('2');
    // While the player is still seeking this yields false, so 2 is only accepted on arrival.
    await soon(() => player.evaluate((media: HTMLMediaElement) => !media.seeking && media.currentTime)).toBe(2);
    await photograph(grace, `${medium}-player`);
    await press(grace, 'Play');
    await soon(() => player.evaluate((media: HTMLMediaElement) => media.ended)).toBe(true);

    const file = join(folder, `${medium}.webm`);
    const address = await player.evaluate(({ src }: HTMLMediaElement) => src);
    await writeFile(file, Buffer.from(await (await fetch(address, { headers: proofOf(member) })).arrayBuffer()));
    const probe = await promisify(execFile)('ffprobe', [
      '-v',
      'error',
      '-count_frames',
      '-show_streams',
      '-show_format',
      '-of',
      'json',
      file,
    ]);
    const found: { streams: { codec_type: string; nb_read_frames: string }[]; format: { duration: string } } = JSON.parse(probe.stdout);
    // A stream with 5 frames or fewer counts as missing, so a track with next to no content does
    // not pass.
    expect(
      found.streams
        .filter((stream) => Number(stream.nb_read_frames) > 5)
        .map((stream) => stream.codec_type)
        .sort(),
    ).toEqual(streams);
    expect(Number(found.format.duration)).toBeGreaterThan(2);
    await press(grace, 'Close');
  }
});
