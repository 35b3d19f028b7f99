/*
 * Opens stored designs in a real browser, changes them through the power-up and compares what is
 * stored (`designData`), what is drawn (the SVG) and how large the window is. Each test builds its
 * own document with `designForm.write`, opens it with `openPowerUp` and then calls the power-up as
 * the editor or its user would. Somebody else's work is played by assigning a new `designData`
 * from outside. `QZ_ChangeManager` takes steps back, so several tests also count the undo entries
 * of the page. Drawing and loading run later than the calls that cause them, which is why
 * `redrawNow`, `renderWaiting` or a poll stands before many checks.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { areOverlapping } from '#common/utils/geometry.ts';
import { colorRoles } from '#contract/brand-kits.ts';
import { cleanDoc, designChanges, designForm, MAX_PAGES, pageOf } from '#contract/powerups/design.ts';
import { fitComponent } from '#editor/model/fit.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { renderWaiting } from '#editor/model/render-queue.ts';
import { valueAfter, withPatch } from '#editor/model/sharing/merge.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { boxAroundElements } from './library/placing.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/**
 * The picture is held in its own address, so no test needs the network. An encoded space added at
 * the end makes another address that still holds a valid drawing.
 */
const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>')}`;
/**
 * A square without a fill. Callers that need another place or size spread it and override the
 * fields.
 */
const rect = (id: string, x: number) => ({ id, type: 'shape', x, y: 0, w: 50, h: 50 });
/**
 * One page of 400 by 400 without an id, with the given elements from back to front.
 */
const stored = (...els: object[]) =>
  storedPowerUp('QZ_Design_ID', 'designData', designForm.write({ page: 0, pages: [{ w: 400, h: 400, els }] }));

test('a design is whole once its fonts, icons, countries and pictures are there', async () => {
  const els = [
    { id: 'words', type: 'text', text: 'Hello', font: 'Lato', weight: 900 },
    { id: 'icon', type: 'icon', icon: 'star' },
    { id: 'map', type: 'map', focus: ['ES'] },
    { id: 'photo', type: 'image', src: picture },
  ];
  const { powerUp, all } = await openPowerUp<QZ_Design_ID>(stored(...els));
  expect(powerUp.embedLoaded).toBe(true);
  // Drawing is forced here, since the SVG is read in the next step without waiting.
  powerUp.redrawNow();
  const [svg] = all('svg.design-page');
  expect(svg?.getAttribute('viewBox')).toBe('0 0 400 400');
  expect(svg?.querySelectorAll('[data-id="icon"] path, [data-id="map"] path').length).toBeGreaterThan(2);
  // Another picture is waited for again.
  powerUp.change('applyProp', { ids: ['photo'], key: 'src', value: `${picture}%20` });
  // The new source has to be drawn before the check below. It then finds the design waiting again,
  // and the poll sees it become whole once more.
  powerUp.redrawNow();
  expect(powerUp.embedLoaded).toBe(false);
  await expect.poll(() => powerUp.embedLoaded).toBe(true);
});

test('deleting a box frees its connector in one undo step, and drawing stores nothing', async () => {
  const line = { id: 'l', type: 'line', from: 'a', to: 'b' };
  const { editor, powerUp, all } = await openPowerUp<QZ_Design_ID>(stored(rect('a', 0), rect('b', 200), line));
  // `way` is a function because it must read the path afresh after each drawing, while `before`
  // keeps the stored text as it was at the start.
  const [before, way] = [powerUp.designData, () => all('[data-id="l"] path')[0]?.getAttribute('d')];
  // Box a ends at x = 50 and box b begins at x = 200, both with their middle at y = 25. The line
  // keeps 4 away from each: 50 + 4 = 54 and 200 - 4 = 196.
  expect(way()).toBe('M 54 25 L 196 25');
  powerUp.change('delete', { ids: ['b'] });
  powerUp.redrawNow();
  // The path is the same without box b, and the undo list has one entry, though both the box and
  // the line were changed.
  expect([way(), editor.page?.undo.length]).toEqual(['M 54 25 L 196 25', 1]);
  // The line now carries coordinates of its own, with x = 54 as it was drawn, in place of the box
  // that it was tied to.
  expect(powerUp.document?.pages[0]?.els).toMatchObject([{ id: 'a' }, { id: 'l', x: 54 }]);
  QZ_ChangeManager.execUndo();
  // The very same string must come back. A redraw that wrote anything into the design would show
  // here as a difference.
  expect(powerUp.designData).toBe(before);
});

test('a connector stays where it was drawn, below a text that has grown', async () => {
  // Three lines at size 20 need more than the stored height of 25, so the text is drawn taller
  // than its data says. A line freed by the stored height would jump up into the text.
  const text = { id: 't', type: 'text', text: 'one\ntwo\nthree', size: 20, x: 0, y: 0, w: 50, h: 25 };
  const line = { id: 'l', type: 'line', from: 't', to: 'a' };
  const { powerUp, all } = await openPowerUp<QZ_Design_ID>(stored(text, { ...rect('a', 0), y: 300 }, line));
  // The whole markup of the line is compared, so a changed cap or transform would fail the test as
  // well as a changed path.
  const place = () => all('[data-id="l"]')[0]?.outerHTML;
  const before = place();
  powerUp.change('delete', { ids: ['a'] });
  powerUp.redrawNow();
  expect(place()).toBe(before);
});

test('what two people do at once to a design without ids is merged, and undone alone', async () => {
  // Neither the page nor the text has an id here, so the merge cannot rely on ids alone to find
  // what belongs together.
  const { powerUp } = await openPowerUp<QZ_Design_ID>(stored({ type: 'text' }, rect('a', 0), rect('b', 200)));
  const [before, fills] = [powerUp.designData, () => powerUp.document?.pages[0]?.els.map((element) => Reflect.get(element, 'fill'))];
  powerUp.change('applyProp', { ids: ['a'], key: 'fill', value: '#111111' });
  // Their version grows from the same start as ours and knows nothing of the fill that box a has
  // just got.
  const theirs = cleanDoc(designForm.read(before));
  designChanges.applyProp(theirs, { ids: ['b'], key: 'fill', value: '#222222' });
  const text = designForm.write(theirs);
  // The change carries the whole design as one text. Taken as it is, it would put the old fill of
  // box a back, so it is patched against `before` and then applied to what is there now.
  const change = { type: 'propSingle', eid: '', cid: '', propName: 'designData', propValue: text } as const;
  powerUp.designData = String(valueAfter(powerUp, withPatch(change, before, powerUp), powerUp.designData));
  expect(fills()).toEqual([undefined, '#111111', '#222222']);
  QZ_ChangeManager.execUndo();
  // Box a falls back to the fill that a shape without one gets, and the colour that the other
  // person gave to box b stays.
  expect(fills()).toEqual([undefined, '#94a3b8', '#222222']);
});

/**
 * Two pages of different shape, square and twice as high as wide. `page` is the index of the one
 * stored as current and `size` that of the window.
 */
const openAt = (page: number, size: { w: number; h: number }) => {
  const pages = [
    { id: 'post', w: 1000, h: 1000, els: [rect('a', 0)] },
    { id: 'story', w: 1000, h: 2000, els: [rect('b', 0)] },
  ];
  return storedPowerUp('QZ_Design_ID', 'designData', designForm.write({ page, pages }), size);
};
/**
 * Of the height, 28 does not belong to the page: 428 - 28 = 400 makes the square that the first
 * page needs.
 */
const twoPages = openAt(0, { w: 400, h: 428 });

test('a page that is only looked at has its own size in this window, and is stored with the next change', async () => {
  const { editor, powerUp } = await openPowerUp<QZ_Design_ID>(twoPages);
  const before = powerUp.designData;
  powerUp.goPage('story');
  // The window takes the shape of the second page at about the same area: 283 by 594 - 28 = 566 is
  // twice as high as wide, and 283 × 566 is close to 400 × 400. `esize` still holds the stored
  // size, and the design is untouched.
  expect([powerUp.designData, powerUp.esize, powerUp.width, powerUp.height]).toEqual([before, { width: 400, height: 428 }, 283, 594]);
  // What somebody else does to the other page leaves this one in sight, while the user works here.
  powerUp.presence.enter();
  const theirs = cleanDoc(designForm.read(before));
  designChanges.applyProp(theirs, { ids: ['a'], key: 'fill', value: '#222222' });
  // This text still names the first page as current, since it was made from `before`.
  powerUp.designData = designForm.write(theirs);
  expect(powerUp.page?.id).toBe('story');
  powerUp.change('applyProp', { ids: ['b'], key: 'fill', value: '#111111' });
  // Only now do the current page and the size that goes with it get stored, together with the
  // fill.
  expect([designForm.read(powerUp.designData), powerUp.esize]).toMatchObject([{ page: 1 }, { width: 283, height: 594 }]);
  QZ_ChangeManager.execUndo();
  // One step back restores the current page too, and leaves no second entry for it in the undo
  // list.
  expect([designForm.read(powerUp.designData), editor.page?.undo.length]).toMatchObject([{ page: 0 }, 0]);
});

test('what is saved while another page shows has the size of the stored one, also when it was resized there', async () => {
  const { editor, powerUp } = await openPowerUp<QZ_Design_ID>(twoPages);
  // Reads the size from the XML that the page would be saved as. A missing attribute gives NaN or
  // 0 and fails the comparison.
  const saved = () => {
    const stored = new DOMParser().parseFromString(editor.page?.formXML() ?? '', 'text/xml').querySelector('[cid=k]');
    return [Number(stored?.getAttribute('w')), Number(stored?.getAttribute('h'))];
  };
  powerUp.goPage('story');
  powerUp.change('applyProp', { ids: ['b'], key: 'fill', value: '#111111' });
  powerUp.goPage('post');
  // What shows is the first page, but the second was changed last. The saved size must fit the
  // second, or the design would open there in the wrong shape.
  expect([[powerUp.width, powerUp.height], saved()]).toEqual([
    [400, 428],
    [283, 594],
  ]);
  const { x, y, width, height } = powerUp;
  // Resizes while the first page shows, from 400 by 428 to about twice that, as one edit.
  QZ_ChangeManager.edit([powerUp], () => fitComponent(powerUp, { x, y, width, height }, { x, y, width: 800, height: 828 }));
  const [across = 0, down = 0] = saved();
  expect(Math.abs(powerUp.width - 800)).toBeLessThan(20);
  // The saved size has followed the resize in the shape of the second page: without the 28, its
  // height is twice its width. The tolerance leaves room for rounding.
  expect(Math.abs(2 * across - (down - 28))).toBeLessThan(3);
});

test.each([
  { does: 'writes', typed: 'New words', shown: 'story' },
  { does: 'only looks', typed: '', shown: 'post' },
])('who $does on one page and leaves, while another was changed last, loses nothing and changes what shows', async ({ typed, shown }) => {
  const words = { id: 'words', type: 'text', text: 'Old words', x: 0, y: 0, w: 500 };
  const pages = [
    { id: 'post', w: 1000, h: 1000, els: [rect('a', 0)] },
    { id: 'story', w: 1000, h: 2000, els: [words] },
  ];
  // The second page is the current one in the stored design, so the window opens on it without any
  // turning.
  const { powerUp } = await openPowerUp<QZ_Design_ID>(
    storedPowerUp('QZ_Design_ID', 'designData', designForm.write({ page: 1, pages }), { w: 400 }),
  );
  powerUp.presence.enter();
  // The stage comes some time after the user has entered, and writing can only start on it.
  await expect.poll(() => powerUp.stage).toBeDefined();
  if (typed) powerUp.stage?.writing.start('words');
  if (typed) await userEvent.keyboard(typed);
  // Somebody else makes the first page current. Their text also has the old words, so it would
  // wipe out what is being typed if it simply took its place.
  powerUp.designData = designForm.write({ page: 0, pages });
  expect(powerUp.page?.id).toBe('story');
  powerUp.presence.leave();
  // On leaving, the typed words are a change to the second page, which makes it current. Without
  // any, the window follows the others to the first. Either way it is back at the stored size.
  expect([powerUp.page?.id, powerUp.width]).toEqual([shown, powerUp.esize.width]);
  expect(powerUp.document?.pages[1]?.els).toMatchObject([{ text: typed || 'Old words' }]);
  powerUp.change('setBackground', { bg: '#123456' });
  // Looks for the page by its new background, to prove that the change went to the page in sight
  // and not to another one.
  expect(powerUp.document?.pages.find(({ bg }) => bg === '#123456')?.id).toBe(shown);
});

test('a reviewer sees a design and cannot change it', async () => {
  const { powerUp, all } = await openPowerUp<QZ_Design_ID>(twoPages, 'Reviewer');
  const before = powerUp.designData;
  powerUp.presence.enter();
  // Each way in is tried on its own, as a page, a template, a library piece and a set of colours
  // reach the design by different methods.
  powerUp.change('addPage');
  powerUp.useTemplate({ page: { w: 500, h: 500, els: [rect('new', 0)] } });
  await powerUp.addFromPalette('text-heading');
  await powerUp.applyKitColors(colorRoles(['#ff0000', '#00ff00']));
  powerUp.redrawNow();
  // There is no stage even after entering, and box a is still drawn once.
  expect([powerUp.designData, powerUp.stage, all('[data-id="a"]').length]).toEqual([before, undefined, 1]);
  all('[aria-label="Next page"]')[0]?.click();
  powerUp.redrawNow();
  // Turning pages is allowed, as it changes the window alone: the second page shows and the stored
  // text is the same.
  expect([powerUp.designData, all('[data-id="b"]').length, all('.design-turner > span')[0]?.textContent]).toEqual([before, 1, '2 / 2']);
});

test('who edits turns the pages while playing, and has them among the tools of the drawing otherwise', async () => {
  const { editor, powerUp, inside } = await openPowerUp<QZ_Design_ID>(twoPages);
  // A locator looks the button up anew at each use, so this one serves before, during and after
  // playing.
  const next = inside.getByRole('button', { name: 'Next page' });
  expect(next.elements()).toEqual([]);
  editor.showPreview();
  await next.click();
  await expect.poll(() => powerUp.page?.id).toBe('story');
  editor.showEditor();
  await expect.element(next).not.toBeInTheDocument();
});

// The design is stored at its second page with 283 by 594. The Reviewer still begins at the first,
// so the window is given the square shape at the same area, 400 by 428, while the Owner gets what
// is stored.
test.each([
  { role: 'Reviewer', first: 'post', size: [400, 428] },
  { role: 'Owner', first: 'story', size: [283, 594] },
] as const)('a design whose second page was changed last begins for its $role with the $first', async ({ role, first, size }) => {
  const { powerUp } = await openPowerUp<QZ_Design_ID>(openAt(1, { w: 283, h: 594 }), role);
  expect([powerUp.page?.id, powerUp.width, powerUp.height]).toEqual([first, ...size]);
});

test('a whole page of the library begins a design in one step, and one that is full takes no more', async () => {
  // An empty string stands for a design that has no page yet, as the check after the undo shows.
  const { powerUp } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', ''));
  await powerUp.addFromPalette('tpl-quote');
  // The elements are matched by their number only, so the template may change its texts without
  // failing the test.
  expect(powerUp.page).toMatchObject({ w: 1080, h: 1350, els: { length: 4 } });
  QZ_ChangeManager.execUndo();
  expect(powerUp.page).toBeUndefined();
  // Fills the design to its limit, with one box on each page. Afterwards both the number of pages
  // and that one box must be unchanged.
  powerUp.storeDocument(cleanDoc({ pages: Array.from({ length: MAX_PAGES }, () => ({ els: [rect('a', 0)] })) }));
  await powerUp.addFromPalette('tpl-quote');
  expect([powerUp.document?.pages.length, powerUp.page?.els.length]).toEqual([MAX_PAGES, 1]);
});

test('a logo begins a design without a page, and one undo takes both back', async () => {
  const { editor, powerUp } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', ''));
  // Only the fields that matter here are given, hence the cast. The call returns before the
  // picture is in place, so the next check polls for it.
  powerUp.addPictureFromPalette({ id: 'logo', width: 300, height: 100 } as never);
  await expect.poll(() => powerUp.page?.els).toMatchObject([{ type: 'image', nw: 300 }]);
  expect(editor.page?.undo.length).toBe(1);
  QZ_ChangeManager.execUndo();
  expect(powerUp.page).toBeUndefined();
});

test('what comes from the library without a place covers nothing that is there, and where one points it lies exactly there', async () => {
  // The ground covers the whole page and box a stands in its middle, from 175 to 225 both ways,
  // where a new piece would otherwise fit best.
  const { powerUp } = await openPowerUp<QZ_Design_ID>(
    stored({ ...rect('ground', 0), w: 400, h: 400 }, { ...rect('a', 0), x: 175, y: 175 }),
  );
  // One after the other, since each piece has to find its place among those already added.
  for (const key of ['shape:ellipse', 'text-body', 'shape:ellipse']) await powerUp.addFromPalette(key);
  powerUp.addPictureFromPalette({ id: 'logo', width: 300, height: 100 } as never);
  await expect.poll(() => powerUp.page?.els.at(-1)?.type).toBe('image');
  // The ground is left out, as everything on the page overlaps it.
  const boxes = powerUp.page?.els.slice(1).map((element) => boxAroundElements([element])) ?? [];
  // Each box is compared with the later ones only, which meets every pair once: 5 boxes give 10
  // pairs.
  const overlaps = boxes.flatMap((box, at) => boxes.slice(at + 1).filter((other) => areOverlapping(box, other)));
  expect([boxes.length, overlaps]).toEqual([5, []]);
  // One points at what shows, and the first of these has given the design another size.
  renderWaiting();
  const { x, y, width, height } = powerUp;
  // Points at the middle of the page in the window, where the top 28 are not part of it.
  const adding = powerUp.addFromPalette('shape:ellipse', x + width / 2, y + 28 + (height - 28) / 2);
  // Somebody else moves it while the piece is loaded.
  powerUp.moveBy(100, 0);
  renderWaiting();
  await adding;
  const [{ x: left = 0, w = 0 } = {}] = powerUp.page?.els.slice(-1) ?? [];
  // The middle of a page 400 wide is 200. Measuring after the move by 100 would put the piece off
  // to one side. With 0 digits the check allows less than half a unit.
  expect(left + w / 2).toBeCloseTo(200, 0);
});

test('places for pictures come to lie between the ground of a page and what stands on it', async () => {
  const { powerUp } = await openPowerUp<QZ_Design_ID>(stored({ ...rect('ground', 0), w: 400, h: 400 }, rect('card', 20)));
  await powerUp.addFromPalette('grid-two');
  // New pictures get ids of their own, so they are named by type. The order in the list is the
  // order of drawing, from back to front.
  expect(powerUp.page?.els.map(({ id, type }) => (type === 'image' ? type : id))).toEqual(['ground', 'image', 'image', 'card']);
});

test('a photo goes into the slot below a shade, and a card leaves what stands on pictures as it is', async () => {
  const { powerUp } = await openPowerUp<QZ_Design_ID>(stored());
  await powerUp.addFromPalette('tpl-announce');
  // All but the first element, which is the slot for the photo.
  const words = () => powerUp.page?.els.slice(1);
  const before = words();
  await powerUp.applyKitColors(colorRoles(['#101010', '#fafafa', '#00ff00']));
  expect([powerUp.page?.bg, words()]).toEqual(['#fafafa', before]);
  // The point lies on the slot, though the shade above it is hit first. The check expects the
  // picture's own width on the first element and still four elements, so none was added.
  await powerUp.pictures.add({ id: picture, width: 40, height: 20 }, { x: 200, y: 220 });
  expect(powerUp.page?.els).toMatchObject([{ nw: 40 }, {}, {}, {}]);
});

test('what the AI has written anew fits the room that was there, and all else keeps its size', async () => {
  // Room for one line: at size 60, four letters fit well into 400 by 75.
  const text = (id: string, y: number) => ({ id, type: 'text', text: 'Sale', x: 0, y, w: 400, h: 75, size: 60 });
  const page = { id: 'post', w: 1000, h: 1000, els: [text('a', 0), { ...text('b', 200), text: 'Unbelievably' }] };
  const { powerUp } = await openPowerUp<QZ_Design_ID>(
    storedPowerUp('QZ_Design_ID', 'designData', designForm.write({ page: 0, pages: [page] }), { w: 400, h: 428 }),
  );
  const [first, ...others] = page.els;
  // Only the first text is new. The second comes back as it was sent, and must keep its size of
  // 60.
  const answered = { ...page, els: [{ ...first, text: 'The large summer sale begins' }, ...others] };
  powerUp.sendGenText({ data: { generateddesign: JSON.stringify({ title: 'Summer sale', page: answered, isChanged: true }) } });
  const [changed, left] = powerUp.page?.els ?? [];
  expect([changed, left]).toMatchObject([{ text: 'The large summer sale begins' }, { size: 60 }]);
  // The new text has 28 characters for the same room, so it must have been made smaller.
  // `Reflect.get` is used since not each type of element has a size.
  expect(Reflect.get(changed ?? {}, 'size')).toBeLessThan(45);
  QZ_ChangeManager.execUndo();
  // The undo also takes back the title that came with the answer, so the name is empty again.
  expect([powerUp.page?.els[0], powerUp.text]).toMatchObject([{ text: 'Sale', size: 60 }, '']);
});

test.each([
  { where: 'at rest', isInside: false, shown: 'post' },
  { where: 'inside', isInside: true, shown: 'story' },
])('an answer of the AI for another page than the one that shows turns the window to it only $where', async ({ isInside, shown }) => {
  const story = { id: 'story', w: 1000, h: 2000, els: [rect('a', 0)] };
  const post = { ...story, id: 'post', h: 1000 };
  // The window fits the second page: 828 - 28 = 800 is twice 400.
  const { powerUp } = await openPowerUp<QZ_Design_ID>(
    storedPowerUp('QZ_Design_ID', 'designData', designForm.write({ page: 1, pages: [post, story] }), { w: 400, h: 828 }),
  );
  if (isInside) powerUp.presence.enter();
  const answered = { ...post, bg: '#123456' };
  powerUp.sendGenText({ data: { generateddesign: JSON.stringify({ title: 'Sale', page: answered, isChanged: true }) } });
  // The answer is stored on its own page in both cases; only the page in sight differs.
  expect([powerUp.page?.id, powerUp.document?.pages[0]?.bg]).toEqual([shown, '#123456']);
  // The stored current page has to agree with the one in sight. The height tells the shapes apart:
  // 828 is more than 1.5 × 400, while a square page with 28 added stays below that.
  expect([pageOf(cleanDoc(designForm.read(powerUp.designData)))?.id, powerUp.height > powerUp.width * 1.5]).toEqual([shown, isInside]);
});

test.each([true, false])('a picture can go with the prompt for the AI where the user may add pictures: %s', async (canUploadImage) => {
  const { editor, inside } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', ''));
  // Rights are set on the open project itself, before the prompt is opened, so that it is drawn
  // with them.
  Object.assign(editor.projectObj ?? {}, { permissionType: 'Editor', sharePerm: { canUploadImage } });
  editor.showQuickSettings = true;
  await inside.getByRole('button', { name: 'Start with AI' }).click();
  // Waits until the prompt is there. Without this the count below could be 0 merely because
  // nothing has been drawn yet.
  await expect.element(page.getByRole('button', { name: 'Example prompts' })).toBeVisible();
  expect(page.getByRole('button', { name: /^Attach a design/ }).elements()).toHaveLength(canUploadImage ? 1 : 0);
});

test('who has let the AI start a design goes on inside, with the size of the page at hand', async () => {
  const { editor, powerUp, inside } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', ''));
  editor.showQuickSettings = true;
  await inside.getByRole('button', { name: 'Start with AI' }).click();
  const made = { w: 1000, h: 1000, els: [{ type: 'text', text: 'Sale' }] };
  powerUp.sendGenText({ data: { generateddesign: JSON.stringify({ title: 'Sale', page: made }) } });
  // Searched in the whole document through `page`, not in the power-up alone.
  const tools = page.getByRole('toolbar', { name: 'Design tools' });
  await expect.element(tools.getByRole('button', { name: 'Page size' })).toBeVisible();
});

test('a design that is made anew takes its new name, and keeps one that the user has given', async () => {
  const { powerUp } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', ''));
  const make = (title: string) => {
    // The first time there is no page and the id is undefined; later answers carry the id of the
    // page that they replace.
    const page = { id: powerUp.page?.id, w: 1000, h: 1000, els: [{ type: 'text', text: title }] };
    powerUp.sendGenText({ data: { generateddesign: JSON.stringify({ title, page }) } });
    return powerUp.getFrameTitle();
  };
  // `map` runs in order, so the second title meets a design that already bears the first and
  // replaces it.
  expect(['Garden party', 'Cook wanted'].map(make)).toEqual(['Garden party', 'Cook wanted']);
  // From here on the name differs from the last title that the AI gave, so a further answer must
  // leave it alone.
  powerUp.text = 'For Anna';
  expect(make('Flea market')).toBe('For Anna');
});
