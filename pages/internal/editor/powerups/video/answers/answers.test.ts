/*
 * Feeds answers, as a model or an agent would send them, to an open video and checks the document
 * that comes out. The usual path is `open`, which stores a document and opens it in an editor,
 * then `answer`, which wraps what was made, then fillComponent, which puts it into the power-up.
 * Tests that change the words or scenes of a video first take its texts and its content, so that
 * the answer can be compared with what happened meanwhile. The tests of layouts skip the editor
 * and pass what arrangeScene returns through cleanPage.
 */
import '#styles/index.css';
import { array, assert, constantFrom, property, record } from 'fast-check';
import { expect, test } from 'vitest';
import { cleanPage, designForm } from '#contract/powerups/design.ts';
import { type DescribedScene, readVideo } from '#contract/powerups/video.ts';
import { textsOf } from '#editor/generating/changing.ts';
import { fillComponent } from '#editor/generating/fill-component.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { arrangeScene } from './arrange-scene.ts';

const look = { ground: '#14213d', accent: '#fca311' };
const fair = (layout: DescribedScene['layout'], heading: string, say: string, lines: string[] = []) => ({ layout, heading, lines, say });
/**
 * The design travels as JSON text inside the answer. What is in `more` lands beside it, which is
 * how `modify: true` tells a change from a new video.
 */
const answer = (made: object, more = {}) => ({ cmd: '', reqid: '', data: { generateddesign: JSON.stringify(made), ...more } });

const open = (document: object = { pages: [] }) =>
  openPowerUp<QZ_VideoMaker_ID>(storedPowerUp('QZ_VideoMaker_ID', 'videoData', designForm.write(document), { w: 640, h: 388 }));

const words = ({ document }: QZ_VideoMaker_ID) =>
  document?.pages.map(({ els }) => els.flatMap((element) => (element.type === 'text' ? element.text : [])).join(' '));

test('what a model describes becomes scenes that move and are said, and one undo takes them back', async () => {
  const { editor, powerUp } = await open();
  const scenes = [fair('title', 'School fair', 'Come to our fair!', ['12 June']), fair('end', 'See you', 'We look forward to you.')];
  await fillComponent(editor, powerUp, editor.page, answer({ title: 'Fair', w: 1080, h: 1920, look, scenes }));
  expect(words(powerUp)).toEqual(['School fair 12 June', 'See you']);
  const [first, second] = powerUp.document?.pages ?? [];
  // arrangeScene gives a transition to whatever scene it sets, yet the first one is expected to
  // have none, as no scene comes before it. The second keeps the zoom of its `end` layout.
  expect([first?.w, first?.h, first?.trans, first?.cam?.fx, first?.vo?.text]).toEqual([
    1080,
    1920,
    undefined,
    'push-in',
    'Come to our fair!',
  ]);
  expect(second?.trans?.fx).toBe('zoom');
  expect(powerUp.text).toBe('Fair');
  expect(powerUp.height).toBeGreaterThan(powerUp.width);
  QZ_ChangeManager.execUndo();
  expect([powerUp.document?.pages.length, powerUp.text]).toEqual([0, '']);
});

test('what people do while the AI changes a video stays, and so do the voices of lines that stay', async () => {
  const vo = { text: 'Hello', src: '/files/a.wav', dur: 1, said: 'Hello' };
  const scene = (id: string, more = {}) => ({ id, w: 1920, h: 1080, els: [{ id: `${id}-t`, type: 'text', text: id, size: 90 }], ...more });
  const { editor, powerUp } = await open({ pages: [scene('one', { vo }), scene('two'), scene('three')] });
  // Both are taken before setScene below, so the answer knows nothing of the nine seconds that
  // somebody sets meanwhile.
  const [asked, present] = [textsOf(powerUp), structuredClone(powerUp.generatedContent) as { pages: object[] }];
  powerUp.changeVideo('setScene', { id: 'three', dur: 9 });
  const pages = [present.pages[0], present.pages[2], fair('picture', 'Cake', 'There is cake.')];
  await fillComponent(editor, powerUp, editor.page, answer({ ...present, pages }, { modify: true }), asked);
  expect(words(powerUp)).toEqual(['one', 'three', 'Cake']);
  // The 9 survives although the answer carries scene three without it. The voice file stays
  // because the line of scene one is still the same, and the new scene has no recording yet.
  expect(powerUp.document?.pages.map(({ dur, vo }) => [dur, vo?.src])).toEqual([
    [undefined, '/files/a.wav'],
    [9, undefined],
    [3, undefined],
  ]);
});

test('a changed video keeps illustrations on white, and longer words cover none', async () => {
  const place = { x: 100, y: 100, w: 300, h: 300 };
  // One line is 75 high (60 × 1.25), so the first text ends at 175 and the second, at 190, has 15
  // to spare. Once the longer words wrap, the second has to move down.
  const line = (id: string, text: string, y: number) => ({ id, type: 'text', text, size: 60, x: 500, y, w: 400, lh: 1.25 });
  const disc = { ...place, id: 'disc', type: 'shape', shape: 'ellipse', fill: '#ffffff', stroke: '#fca311', sw: 10 };
  const picture = { ...place, id: 'cake', type: 'image', src: '/cake.svg', fit: 'contain' };
  const els = [disc, picture, line('head', 'Cake', 100), line('more', 'For all', 190)];
  const { editor, powerUp } = await open({ pages: [{ id: 'one', w: 1920, h: 1080, bg: '#14213d', els }] });
  const [asked, present] = [textsOf(powerUp), structuredClone(powerUp.generatedContent) as { pages: { els: object[] }[] }];
  Object.assign(present.pages[0]?.els[2] ?? {}, { text: 'Cake and coffee for everybody who comes' });
  const repaint = { ground: '#dff7e8', accent: '#0f766e' };
  await fillComponent(editor, powerUp, editor.page, answer({ ...present, repaint }, { modify: true }), asked);
  // The hole skips the picture. The ring takes the new accent while the fill stays white, although
  // the ground is repainted too.
  const [mount, , head, more] = powerUp.document?.pages[0]?.els ?? [];
  expect(mount).toMatchObject({ fill: '#ffffff', stroke: '#0f766e' });
  expect((more?.y ?? 0) - (head?.y ?? 0)).toBeGreaterThanOrEqual(head?.h ?? 0);
});

test('one scene gets another ground, on which its words can be read', async () => {
  const scene = (id: string) => ({
    id,
    w: 1920,
    h: 1080,
    bg: '#14213d',
    els: [{ id, type: 'text', text: id, size: 90, color: '#ffffff' }],
  });
  const { editor, powerUp } = await open({ pages: [scene('one'), scene('two')] });
  const [asked, present] = [textsOf(powerUp), powerUp.generatedContent as object];
  await fillComponent(editor, powerUp, editor.page, answer({ ...present, grounds: { two: '#f2b544' } }, { modify: true }), asked);
  // The pattern accepts colours whose red part is at most 3f, so white no longer passes on the
  // light ground. Scene one is not named in `grounds` and keeps both of its colours.
  expect(powerUp.document?.pages.map(({ bg, els }) => [bg, Reflect.get(els[0] ?? {}, 'color')])).toEqual([
    ['#14213d', '#ffffff'],
    ['#f2b544', expect.stringMatching(/^#[0-3]/)],
  ]);
});

test('a video of the web that cannot be fetched leaves no empty place, and one undo takes all of it back', async () => {
  const { editor, powerUp } = await open();
  const clip = { type: 'clip', src: 'web::https://example.invalid/cat.mp4::a cat', x: 0, y: 0, w: 800, h: 450 };
  const scenes = [{ els: [{ type: 'text', text: 'A cat', x: 0, y: 500, w: 800 }, clip] }];
  await fillComponent(editor, powerUp, editor.page, answer({ scenes }));
  const types = () => powerUp.document?.pages.map(({ els }) => els.map(({ type }) => type).join());
  expect(types()).toEqual(['text,clip']);
  // The clip is there at first and goes once its fetch has failed, hence the poll. That happens
  // after the call has returned, yet it may not add an undo step of its own: the single undo below
  // must lead back to no scenes.
  await expect.poll(types).toEqual(['text']);
  QZ_ChangeManager.execUndo();
  expect(types()).toEqual([]);
});

test('texts that an agent has set on one another move apart', async () => {
  const { editor, powerUp } = await open();
  const line = (text: string, y: number) => ({ type: 'text', text, size: 40, x: 100, y, w: 400, h: 50, lh: 1.25 });
  await fillComponent(
    editor,
    powerUp,
    editor.page,
    answer({ scenes: [{ els: [line('One', 100), line('Two', 140), line('Three', 400)] }] }),
  );
  // The first text ends at 150, so the second, set at 140, overlaps it by 10 and moves to 162,
  // which leaves 12 between them. The third has room enough and stays.
  expect(powerUp.document?.pages[0]?.els.map(({ y }) => y)).toEqual([100, 162, 400]);
});

test('an answer without a video changes nothing, and says so', async () => {
  const { editor, powerUp } = await open({ pages: [{ w: 1920, h: 1080, els: [] }] });
  const before = powerUp.videoData;
  // No design, text that does not parse and a design without scenes have to fail alike. They share
  // one power-up, so a write by one of them would show in the comparison at the end.
  for (const data of [{}, { generateddesign: 'no JSON' }, { generateddesign: { scenes: [] } }])
    await expect(fillComponent(editor, powerUp, editor.page, { cmd: '', reqid: '', data })).rejects.toThrow("Couldn't make the video.");
  expect(powerUp.videoData).toBe(before);
});

test('whatever is described lies within its scene, one text below the other', () => {
  // These reach different branches: short words, a figure that counts up, a sentence that wraps
  // and forces smaller type, and one long word that must not be broken.
  const text = constantFrom(
    'Cake',
    'Opening hours',
    '50,000',
    'Everything that we have for sale this year, and some more of it',
    'Donaudampfschifffahrt',
  );
  const described = record({
    layout: constantFrom('title', 'picture', 'points', 'number', 'quote', 'end'),
    heading: text,
    lines: array(text, { maxLength: 4 }),
    say: text,
    picture: constantFrom(undefined, { src: 'a' }, { src: 'a', isDrawing: true as const }),
    code: constantFrom(undefined, '', 'https://fair.example'),
  });
  const sizes = constantFrom({ w: 1920, h: 1080 }, { w: 1080, h: 1920 }, { w: 1080, h: 1080 }, { w: 1080, h: 1350 });
  const check = property(described, sizes, (scene, size) => {
    const texts = cleanPage(arrangeScene(scene as DescribedScene, size, look)).els.filter(({ type }) => type === 'text');
    const sorted = texts.toSorted((one, other) => one.y - other.y);
    const code = cleanPage(arrangeScene(scene as DescribedScene, size, look)).els.find(({ type }) => type === 'qr');
    const foot = Math.max(...texts.map(({ y, h }) => y + h));
    // Texts stand at whole pixels.
    if (code) expect([code.y > foot - 1, code.y + code.h <= size.h]).toEqual([true, true]);
    for (const [index, { x, y, w, h }] of sorted.entries()) {
      expect(Math.min(x, y) >= 0 && x + w <= size.w && y + h <= size.h + 1, JSON.stringify(sorted[index])).toBe(true);
      const next = sorted[index + 1];
      // The mark of a quote is as high as its line, which is empty below.
      if (next && scene.layout !== 'quote') expect(next.y).toBeGreaterThanOrEqual(Math.floor(y + h));
    }
  });
  // The fixed seed draws the same 200 cases in each run, so a failure can be repeated.
  assert(check, { numRuns: 200, seed: 1 });
});

test('prices stand in a table, and a map in place of a picture', () => {
  const prices = fair('points', 'Our prices', 'Come in.', ['Espresso: 2.20 €', 'Cake of the day 3 €']);
  const drawn = (scene: object, size = { w: 1080, h: 1920 }) => cleanPage(arrangeScene(scene as DescribedScene, size, look)).els;
  // Without a picture the two shapes of the backdrop come first, so heading and table are the last
  // two.
  const [head, table] = drawn(prices).slice(-2);
  expect(table).toMatchObject({
    type: 'table',
    rows: [
      ['Espresso', '2.20 €'],
      ['Cake of the day', '3 €'],
    ],
  });
  expect(table?.y).toBeGreaterThanOrEqual((head?.y ?? 0) + (head?.h ?? 0));
  // The colon in 10:30 has no space after it and neither line has a currency sign, so they stay
  // points.
  expect(drawn(fair('points', 'Hours', '', ['Open at 10:30', 'Closed on Mondays'])).some(({ type }) => type === 'table')).toBe(false);
  const map = { regions: [{ id: 'ES' }], focus: ['ES'] };
  expect(drawn({ ...prices, map }, { w: 1920, h: 1080 }).map(({ type }) => type)).toEqual(['map', 'text', 'table']);
});

test('a video is told to agents with its lines and sounds', async () => {
  // The second scene below uses the same recording with another text, so `said` no longer matches
  // and `voiced` must be missing. toMatchObject lets extra fields pass, hence the separate check
  // for that.
  const vo = { text: 'Hello', src: '/files/a.wav', dur: 1, said: 'Hello' };
  const { powerUp } = await open({
    pages: [
      { id: 'a', w: 1920, h: 1080, els: [], vo },
      { id: 'b', vo: { ...vo, text: 'Bye' } },
    ],
    video: { voice: {} },
  });
  expect(JSON.parse(powerUp.getAIData())).toMatchObject({
    w: 1920,
    h: 1080,
    sound: { music: false, voice: 'anna' },
    scenes: [
      { id: 'a', say: 'Hello', voiced: true },
      { id: 'b', say: 'Bye' },
    ],
  });
  expect(JSON.parse(powerUp.getAIData()).scenes[1]).not.toHaveProperty('voiced');
  expect(readVideo({}).pages).toEqual([]);
});
