/*
 * Runs a video in a browser and checks its scenes, playback, timeline, undo steps, templates and
 * voiceover. stored() turns a plain document into a stored power-up, and openInside() opens it and
 * waits until it can be worked on. The tests then press keys, pull with the pointer or call
 * methods, and compare the document, the player and the page with what is expected. Without a
 * document of its own a test gets three scenes of 2 s, which begin at 0, 2 and 4 s.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { designForm, pageOf } from '#contract/powerups/design.ts';
import { readVideo, videoChanges } from '#contract/powerups/video.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { valueAfter, withPatch } from '#editor/model/sharing/merge.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { middleOfElement, plus, pull, thingAt } from '#editor/testing/stage-pointer.ts';
import { badgeScale } from './badge.ts';
import { type QZ_VideoMaker_ID, stripWidth } from './QZ_VideoMaker_ID.ts';
import { sceneItems } from './tools.ts';

const box = (id: string, more = {}) => ({ id, type: 'shape', x: 300, y: 200, w: 400, h: 300, ...more });
/**
 * Later values win, so a test can replace the length, the size or the elements; the element's id
 * follows from the scene's, as in "a-box".
 */
const scene = (id: string, more = {}) => ({ id, w: 1920, h: 1080, dur: 2, els: [box(`${id}-box`)], ...more });
const three = { page: 0, pages: [scene('a'), scene('b'), scene('c')] };
const stored = (document: object = three) => storedPowerUp('QZ_VideoMaker_ID', 'videoData', designForm.write(document), { w: 640, h: 388 });

async function openInside(document?: object) {
  const opened = await openPowerUp<QZ_VideoMaker_ID>(stored(document));
  opened.powerUp.presence.enter();
  // The stage may come later than enter(). Tests reach it through "?.", which would silently do
  // nothing if they went on too early.
  await expect.poll(() => opened.powerUp.stage).toBeDefined();
  return opened;
}

const timeline = () => page.getByRole('region', { name: 'Timeline' });
const order = ({ document }: QZ_VideoMaker_ID) => document?.pages.map(({ id }) => id).join(' ');

test('a video tells its length while nobody works inside', async () => {
  const { powerUp, all } = await openPowerUp<QZ_VideoMaker_ID>(stored());
  const length = () => all('.video-badge')[0]?.textContent;
  expect(length()).toBe('0:06');
  powerUp.presence.enter();
  // The badge is read from the page, not from the model, so the drawing has to be brought up to
  // date before it is looked for.
  powerUp.redrawNow();
  expect(length()).toBeUndefined();
  powerUp.presence.leave();
  powerUp.changeVideo('setScene', { id: 'c', dur: 70 });
  powerUp.redrawNow();
  // The scenes now last 2 + 2 + 70 = 74 s.
  expect(length()).toBe('1:14');
});

test('who adds a scene while others add one before it stays in their own, and takes back only that', async () => {
  const { powerUp } = await openInside();
  powerUp.goScene('b');
  // The text from which both edits start. The other person's scene is built on this one, not on
  // the text that already holds the user's own scene, so the two really have to be merged.
  const before = powerUp.videoData;
  powerUp.addPage();
  const mine = powerUp.page?.id;
  const theirs = readVideo(designForm.read(before));
  // Their new scene goes in after the first one, and so before the place where this user is
  // working.
  theirs.page = 0;
  const other = videoChanges.addPage(theirs);
  const text = designForm.write(theirs);
  const change = { type: 'propSingle', eid: '', cid: '', propName: 'videoData', propValue: text } as const;
  powerUp.videoData = String(valueAfter(powerUp, withPatch(change, before, powerUp), powerUp.videoData));
  powerUp.redrawNow();
  // The user's scene moved from third to fourth place and is still the current one. It begins at 8
  // s: 2 for each of a and b, and 4 for the scene that the other person added.
  expect([order(powerUp), powerUp.page?.id, powerUp.player.t]).toEqual([`a ${other} b ${mine} c`, mine, 8]);
  QZ_ChangeManager.execUndo();
  expect(order(powerUp)).toBe(`a ${other} b c`);
});

test('Space plays, and a press on what shows goes on editing just there', async () => {
  // The first scene is over soon, and the second is long enough to be still playing when the press
  // comes.
  const { powerUp } = await openInside({ ...three, pages: [scene('a', { dur: 0.5 }), scene('b', { dur: 60 })] });
  powerUp.ground.focus();
  await userEvent.keyboard(' ');
  await expect.poll(() => powerUp.player.t).toBeGreaterThan(0.5);
  // Playing on into b does not change which scene the document is at: that stays a until somebody
  // presses.
  expect([powerUp.player.playing, powerUp.page?.id]).toEqual([true, 'a']);
  const at = thingAt('b-box');
  // Pulling from a point to itself is a press without a move.
  await pull(at, at);
  expect([powerUp.player.isOn, powerUp.page?.id, powerUp.stage?.selection.ids]).toEqual([false, 'b', ['b-box']]);
  // The time stays within b, which begins at 0.5, instead of going back to the start of the video.
  expect(powerUp.player.t).toBeGreaterThan(0.5);
  await userEvent.keyboard('{Home}');
  expect([powerUp.player.t, powerUp.page?.id]).toEqual([0, 'a']);
});

test.each(['in the video', 'on a button that was clicked'])(
  'a key pressed %s that would delete what does not show brings it back instead',
  async (where) => {
    const { powerUp } = await openInside();
    powerUp.select(['a-box']);
    // A click leaves the focus on the button, outside the stage, and the key has to work from
    // there as well.
    if (where === 'in the video') powerUp.togglePlaying();
    else await timeline().getByRole('button', { name: 'Play' }).click();
    // The first Delete only ends playback and leaves the element selected; the second one, with
    // the element in sight, removes it.
    await userEvent.keyboard('{Delete}');
    expect([powerUp.player.isOn, powerUp.page?.els.length, powerUp.stage?.selection.ids]).toEqual([false, 1, ['a-box']]);
    await userEvent.keyboard('{Delete}');
    expect(powerUp.page?.els).toEqual([]);
  },
);

test('Space writes a space in a text, and presses a button that was reached by keys', async () => {
  const { powerUp } = await openInside({ page: 0, pages: [scene('a', { els: [{ id: 't', type: 'text', text: 'Hi' }] })] });
  powerUp.stage?.writing.start('t');
  await userEvent.keyboard('a b');
  powerUp.stage?.writing.end();
  expect(powerUp.page?.els).toMatchObject([{ text: 'a b' }]);
  (timeline().getByRole('button', { name: 'Add scene' }).element() as HTMLElement).focus();
  // Going one step on and back again makes the keyboard the way by which the button got its focus.
  // The space at the end is the key under test.
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift} ');
  await expect.poll(() => powerUp.document?.pages.length).toBe(2);
  // The space went to the button, which added a scene, and did not start playback too.
  expect(powerUp.player.playing).toBe(false);
});

test('the end of a scene is dragged in one step, and Escape gives it back', async () => {
  const { powerUp, editor } = await openInside();
  const pullEdge = async (end?: 'Escape') => {
    const edge = middleOfElement(document.querySelector('.video-edge'));
    // A card is as wide as its scene is long, so half the width of the first one stands for 1 s
    // and makes 3 s out of 2.
    const { width = 0 } = document.querySelector('.video-card')?.getBoundingClientRect() ?? {};
    await pull(edge, plus(edge, width / 2, 0), {}, end);
  };
  await pullEdge('Escape');
  // Given back with Escape, the drag leaves neither a new length nor an undo step.
  expect([powerUp.document?.pages[0]?.dur, editor.page?.undo.length]).toEqual([2, 0]);
  await pullEdge();
  expect([powerUp.document?.pages.map(({ dur }) => dur), editor.page?.undo.length]).toEqual([[3, 2, 2], 1]);
});

test('what moves in a scene is dragged along it, and takes no longer than the user says', async () => {
  const anim = { in: { fx: 'fade', at: 0.5, dur: 0.5 }, out: { fx: 'fade', dur: 0.5 } };
  const { powerUp, editor } = await openInside({
    page: 0,
    pages: [scene('a', { els: [box('it', { anim }), box('fixed', { anim, lock: true })] })],
  });
  const lane = (index: number) => document.querySelectorAll('.video-lane')[index] as HTMLElement;
  // The row stands for the whole scene of 2 s.
  const perSecond = (lane(1).querySelector('div')?.getBoundingClientRect().width ?? 0) / 2;
  const drag = async (index: number, bar: string, seconds: number) => {
    const from = middleOfElement(lane(index).querySelector(bar));
    await pull(from, plus(from, seconds * perSecond, 0));
  };
  // The rows run against the order of the elements: row 1 is "it", and row 0 is the locked
  // "fixed".
  (lane(1).querySelector('button') as HTMLElement).click();
  expect(powerUp.stage?.selection.ids).toEqual(['it']);
  await drag(0, '.is-in', 0.5);
  // The locked element was pulled just like the other one will be, yet nothing was stored.
  expect(editor.page?.undo.length).toBe(0);
  await drag(1, '.is-in', 0.5);
  await drag(1, '.is-in > i', 0.25);
  await drag(1, '.is-out > i', -0.25);
  // The entrance starts at 0.5 + 0.5 = 1 and lasts 0.5 + 0.25 = 0.75. The exit is pulled at its
  // beginning, so 0.25 s to the left makes it longer, also 0.75.
  expect(powerUp.page?.els[0]?.anim).toEqual({ in: { fx: 'fade', at: 1, dur: 0.75 }, out: { fx: 'fade', dur: 0.75 } });
  // One step for each of the three drags, however many moves they were made of.
  expect(editor.page?.undo.length).toBe(3);
});

test('a scene is carried to another place, and a click on it shows it', async () => {
  const { powerUp } = await openInside();
  const card = (index: number) => middleOfElement(document.querySelectorAll('.video-scene')[index]);
  await pull(card(0), card(2));
  expect([order(powerUp), powerUp.page?.id]).toEqual(['b c a', 'a']);
  await timeline()
    .getByRole('button', { name: /^Scene 2/ })
    .click();
  // In the new order the second scene is c, which begins after the 2 s of b.
  expect([powerUp.page?.id, powerUp.player.t]).toEqual(['c', 2]);
  // Right after a click the keys belong to the stage.
  await userEvent.keyboard(' ');
  await expect.poll(() => powerUp.player.playing).toBe(true);
});

test.each([
  ['Add scene', /^a b \w+ c$/],
  ['Duplicate scene', /^a b \w+ c$/],
  ['Move earlier', /^b a c$/],
  ['Move later', /^a c b$/],
  ['Delete scene', /^a c$/],
])('"%s" in the menu of a scene does that, as one undo step', async (label, expected) => {
  const { powerUp } = await openInside();
  powerUp.goScene('b');
  // The list also holds the plain string 'line', which has no label.
  const entry = sceneItems(powerUp).find((item) => item instanceof Object && item.label === label);
  (entry as { run(): void }).run();
  expect(order(powerUp)).toMatch(expected);
  // A new scene is empty; in the other cases the scene that shows has one box, be it the copy, the
  // moved one or a neighbour of the deleted one.
  expect(powerUp.page?.els).toHaveLength(label === 'Add scene' ? 0 : 1);
  QZ_ChangeManager.execUndo();
  expect(order(powerUp)).toBe('a b c');
});

test('what lies beyond the longest length never plays, and the timeline says so', async () => {
  await openInside({ page: 0, pages: Array.from({ length: 7 }, (_, index) => scene(`s${index}`, { dur: 120 })) });
  await expect.element(timeline().getByRole('status')).toHaveTextContent('A video ends after 10 minutes');
  const never = timeline().getByRole('list', { name: 'Scenes that never play' }).getByRole('listitem');
  // Seven scenes of 120 s make 840 s. The first five fill the 600 s that play, which leaves two.
  expect(never.elements()).toHaveLength(2);
});

test('who only looks begins with the first scene, whichever was changed last, and so does an editor who plays the page', async () => {
  const { powerUp, editor } = await openPowerUp<QZ_VideoMaker_ID>(stored({ ...three, page: 2 }));
  const seen = () => [powerUp.page?.id, powerUp.player.t];
  await expect.poll(seen).toEqual(['c', 4]);
  editor.showPreview();
  await expect.poll(seen).toEqual(['a', 0]);
  editor.showEditor();
  // The preview showed the first scene without losing the place of the editor, who comes back to c
  // at 4 s.
  await expect.poll(seen).toEqual(['c', 4]);
});

test('a reviewer plays a video and finds places in it, and changes nothing', async () => {
  const long = { page: 0, pages: ['a', 'b', 'c'].map((id) => scene(id, { dur: 60 })) };
  const { powerUp, inside } = await openPowerUp<QZ_VideoMaker_ID>(stored(long), 'Reviewer');
  const before = powerUp.videoData;
  await inside.getByRole('button', { name: 'Play' }).click();
  // The negative lookahead rejects 0:00, so this waits until playback has really moved on; 3:00 is
  // three times 60 s.
  await expect.element(inside.getByRole('button', { name: 'Pause' })).toHaveTextContent(/(?!0:00)\d:\d\d \/ 3:00/);
  await inside.getByRole('button', { name: 'Timeline' }).click();
  await expect.element(timeline()).toBeVisible();
  expect(timeline().getByRole('button', { name: 'Add scene' }).elements()).toHaveLength(0);
  await timeline()
    .getByRole('button', { name: /^Scene 3/ })
    .click();
  // Finding a place works without the right to edit, and playback goes on from there.
  expect([powerUp.player.playing, powerUp.page?.id]).toEqual([true, 'c']);
  await timeline().getByRole('button', { name: 'Close' }).click();
  // These methods are called directly, as a reviewer has no button for adding scenes. The stored
  // text has to stay the same to the letter.
  powerUp.addPage();
  powerUp.useTemplate({ page: { pages: [scene('new')] } });
  expect(powerUp.videoData).toBe(before);
  await expect.element(inside.getByRole('button', { name: 'Timeline' })).toBeVisible();
});

test('a whole video as a template takes the shape of the one that is there, and its title', async () => {
  const { powerUp } = await openInside({ page: 0, pages: [scene('a', { w: 1080, h: 1350 })] });
  const upright = { pages: [scene('up', { w: 1080, h: 1920 })] };
  // The template is wide and brings an upright alternative. The video that is there is upright,
  // 1080 by 1350, so the alternative is taken.
  powerUp.useTemplate({ page: { doc: { pages: [scene('wide')] }, alts: [upright], title: 'Big sale' } });
  expect([order(powerUp), powerUp.text, powerUp.document?.preset, powerUp.document?.video]).toEqual([
    'up',
    'Big sale',
    'video-story',
    { fps: 30 },
  ]);
  // Scenes and title go back together, as one step.
  QZ_ChangeManager.execUndo();
  expect([order(powerUp), powerUp.text]).toEqual(['a', '']);
});

test('the script of a scene tells whether it was read as it stands', async () => {
  // "said" is the text that was read, and it equals the script at first. The voice starts at 0.5
  // and lasts 3 s, so it ends after the scene's 2 s.
  const vo = { text: 'Hello', said: 'Hello', src: 'https://example.com/hello.mp3', dur: 3, at: 0.5 };
  const { powerUp } = await openInside({ page: 0, pages: [scene('a', { vo })] });
  powerUp.stage?.showProperties();
  const section = page.getByRole('group', { name: 'Voiceover' });
  const write = async (text: string) => {
    await section.getByRole('textbox').fill(text);
    await userEvent.keyboard('{Tab}');
  };
  await expect.element(section.getByText('Read in 3 s, longer than the scene.')).toBeVisible();
  await write('Hello you');
  await expect.element(section.getByText('The script changed since it was read.')).toBeVisible();
  // Back at the words that were read, the recording counts again, and no new one is needed.
  await write('Hello');
  await section.getByRole('button', { name: 'Fit the scene to it' }).click();
  await expect.element(section.getByText('Read in 3 s.')).toBeVisible();
  // The start of the voice counts too: 0.5 + 3.
  expect(powerUp.document && pageOf(powerUp.document)?.dur).toBe(3.5);
});

test.each([
  [300, 420],
  [800, 800],
])('under a video that is %i wide the timeline is %i wide', (width, strip) => expect(stripWidth(width)).toBe(strip));

// At 960 wide the badge gets 1 / 0.2 = 5, which makes up for the zoom in full. The narrower ones
// get less than that: 2 instead of 4, and 0.2 instead of 10.
test.each([
  { width: 30, zoom: 0.1, scale: 0.2 },
  { width: 960, zoom: 0.2, scale: 5 },
  { width: 384, zoom: 0.25, scale: 2 },
])('the badge of a video that is $width wide is scaled by $scale at zoom $zoom', ({ width, zoom, scale }) =>
  expect(badgeScale(width, zoom)).toBe(scale),
);
