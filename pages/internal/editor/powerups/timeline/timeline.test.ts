/*
 * Opens a timeline from a stored document in a real browser page, works it by role and name as a
 * user would, and compares what is drawn and what is stored afterwards. Most tests begin with
 * `open`, whose helpers read the document and the elements anew at every call, so that they can be
 * polled while changes arrive. The locators of the event dialog are shared by the tests, as they
 * look for their element only when they are used. The CSV is checked on plain documents, without a
 * page.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { lossesNow } from '#common/unfinished.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { Timeline, TimelineSettings } from '#contract/powerups/timeline.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { generateCSV } from './exports.ts';
import type { QZ_Timeline_ID } from './QZ_Timeline_ID.ts';

/**
 * The later event is stored first, so a test can tell the order of storage (Launch, Idea) from the
 * order of dates (Idea, Launch). Each call builds new objects, which a test may change without
 * touching another's.
 */
const sample = (settings: TimelineSettings = {}): Timeline => ({
  events: [
    { id: 'late', title: 'Launch', date: '2024-05-17T10:00', description: 'At last, a shop', labelValue: 'Then' },
    { id: 'early', title: 'Idea', date: '2023-01-31', labelValue: 'First' },
  ],
  settings,
});

/**
 * An Owner starts with the editor open, a Reviewer with the mere drawing. `events` and `texts` are
 * functions rather than values, as a list taken here would go stale with the first change.
 */
async function open(document = sample(), role: 'Owner' | 'Reviewer' = 'Owner') {
  const stored = storedPowerUp('QZ_Timeline_ID', 'timelineData', encodeDocument(document), { w: 900, h: 400 });
  const { powerUp: timeline, all, ...opened } = await openPowerUp<QZ_Timeline_ID>(stored, role);
  if (role === 'Owner') timeline.openEditor();
  const texts = (selector: string) => all(selector).map((each) => each.textContent);
  return { ...opened, timeline, all, texts, events: () => timeline.document?.events ?? [] };
}

const dialog = page.getByRole('dialog', { name: 'Event' });
const field = (name: string) => dialog.getByRole('textbox', { name });
const choose = (name: string, option: string) => dialog.getByRole('combobox', { name }).selectOptions(option);
/**
 * Without `exact` a name also matches as a part of a longer one, and a click needs a single match.
 */
const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();

test('all saves of a new event make one event, and none without a title; its early year reads back', async () => {
  const { timeline, inside, texts, events } = await open();
  await inside.getByRole('button', { name: 'Add event' }).click();
  await field('Year').fill('476');
  await userEvent.keyboard('{Tab}');
  await choose('Month', '—');
  await press('Done');
  // The year alone makes no event: the two of the sample remain, and there is nothing yet to
  // delete.
  expect([events().length, dialog.getByRole('button', { name: 'Delete event' }).query()]).toEqual([2, null]);
  // No field is chosen before typing, so this also needs Done to have left the dialog open with
  // the focus in the title. The spaces around the word are not stored.
  await userEvent.keyboard(' Fall {Tab}');
  await expect.poll(() => events()).toHaveLength(3);
  // The number of tabs follows the order of the dialog's fields; a field set in between would send
  // these words elsewhere.
  await userEvent.keyboard('{Tab}{Tab}{Tab}Of a city');
  await press('Done');
  // A year is stored with four digits, 476 as '0476', and is shown without the zero.
  const added = { title: 'Fall', date: '0476', description: 'Of a city', labelValue: '', coverType: null, coverFileID: null };
  // Takes all that stands behind the two events of the sample, so a second save that added another
  // event would fail here.
  await expect.poll(() => events().slice(2)).toEqual([{ id: expect.any(String), ...added }]);
  // The new event is stored last but drawn first, since the cards go by date.
  expect(texts('small')).toEqual(['476', 'January 31, 2023', 'May 17, 2024']);
  await expect.poll(() => timeline.width).toBe(1000);

  // Not awaited, because the steps below have to fill the dialog while it is open.
  void timeline.addEvent();
  await field('Description').fill('Later');
  await userEvent.keyboard('{Tab}');
  // A description without a title is reported as a loss instead of being stored.
  expect(lossesNow()).toEqual(['Your event has no title yet, so it is not kept.']);
  await field('Title').fill('Another');
  // Enter in the title both saves the event and closes the dialog.
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => events().map(({ title }) => title)).toEqual(['Launch', 'Idea', 'Fall', 'Another']);
  await expect.element(dialog).not.toBeInTheDocument();
});

test('a description shows as written words, on its card and in the dialog, and its links open no event', async () => {
  const { inside } = await open({ events: [{ id: 'a', title: 'Idea', description: 'By **Ada**, see https://example.org' }], settings: {} });
  const card = inside.getByRole('article', { name: 'Idea' });
  await expect.element(card).toHaveTextContent('By Ada, see https://example.org');
  // Keeps the link from leading the test page away, while the click still reaches whatever listens
  // around it.
  card
    .getByRole('link')
    .element()
    .addEventListener('click', (press) => press.preventDefault());
  await card.getByRole('link').click();
  await expect.element(dialog).not.toBeInTheDocument();
  // The counterpart of the click on the link: the same card does open its event when pressed
  // elsewhere.
  await card.getByRole('heading').click();
  await expect.element(dialog.getByText('By Ada, see')).toBeVisible();
});

test('an event is viewed, edited beside a co-editor, stepped from and deleted', async () => {
  const { timeline, inside, events } = await open();
  await inside.getByRole('article', { name: 'Idea' }).click();
  await press('Edit');
  // Stands for a co-editor who writes the whole document while the dialog is open. The edits that
  // follow must keep that description, so they have to go into the newest document and not into
  // the one that the dialog began with.
  const theirs = sample();
  Object.assign(theirs.events[1] ?? {}, { description: 'Theirs' });
  timeline.timelineData = encodeDocument(theirs);
  // January 31 has no counterpart in February 2023, so the day falls back to the 28th.
  await choose('Month', 'February');
  await field('Title').fill('');
  await userEvent.keyboard('{Tab}');
  // The emptied title is refused and 'Idea' stays, while this edit by date does empty the label
  // 'First'.
  await expect.poll(() => events()[1]).toEqual({ id: 'early', title: 'Idea', date: '2023-02-28', description: 'Theirs', labelValue: '' });
  await expect.element(field('Title')).toHaveValue('Idea');
  // Next goes by date: from Idea, second in storage, to Launch, which is first there.
  await press('Next event');
  await expect.element(dialog.getByText('May 17, 2024')).toBeVisible();
  await press('Edit');
  await press('Delete event');
  await expect.element(dialog).not.toBeInTheDocument();
  expect(events().map(({ id }) => id)).toEqual(['early']);
});

test('with labels, an edit keeps the date', async () => {
  const { timeline, inside, texts, events } = await open();
  timeline.change('setlabeltype', { labelType: 'label' });
  await inside.getByRole('button', { name: 'Edit Launch' }).click();
  await field('Label').fill(' Later ');
  await press('Done');
  // Idea still comes before Launch, against the order of storage, and the label has lost its outer
  // spaces.
  await expect.poll(() => texts('small')).toEqual(['First', 'Later']);
  expect(events()[0]?.date).toBe('2024-05-17T10:00');
});

test('the search dims the rest; down it is 800 wide, and a size that the user gave stands', async () => {
  const { timeline, texts, all } = await open();
  // 'SHO' finds Launch by the word 'shop' in its description, whatever the case. The class
  // `filtered` marks the cards that do not match, here Idea.
  await userEvent.keyboard('{Control>}f{/Control}SHO');
  await expect.poll(() => [texts('h3'), texts('.filtered h3')]).toEqual([['Idea', 'Launch'], ['Idea']]);
  timeline.change('setlayout', { layout: 'vertical' });
  await expect.poll(() => [timeline.width, timeline.height]).toEqual([800, 400]);
  // The cards take turns on both sides of the middle, which is at 400 of the 800.
  expect(all('article').map((card) => card.getBoundingClientRect().left < 400)).toEqual([true, false]);
  timeline.autoSize = false;
  timeline.esize = { width: 1200, height: 700 };
  timeline.change('setlayout', { layout: 'horizontal' });
  // Waits for the new layout to be drawn; the size was set before it, so checking at once would
  // prove nothing.
  await expect.poll(() => all('.is-horizontal')).toHaveLength(1);
  expect([timeline.width, timeline.height]).toEqual([1200, 700]);
});

test('a cover of the wrong type is refused and asked for again; covers open in the viewer or the player', async () => {
  const { timeline, inside, events } = await open();
  // Picks take these in turn: the video answers the first request for an image and is refused, the
  // picture answers the second. A third pick finds the list empty and gets undefined, as when a
  // user chooses nothing.
  const files = [
    { id: 'v.mp4', type: 'video' },
    { id: 'p.png', type: 'image' },
  ];
  const [view, pick] = [vi.fn(), vi.fn(async () => files.shift())];
  Object.assign(qz_main, {
    imageController: { pick },
    loadPictureViewer: async () => ({ QZ_PictureViewer: { open: view } }),
  });
  await inside.getByRole('button', { name: 'Edit Idea' }).click();
  await press('Image');
  // Closing the notice leads to the second pick.
  await page.getByRole('alertdialog', { name: 'Select only image files' }).getByRole('button').click();
  await press('View cover');
  await expect.poll(() => view.mock.lastCall).toMatchObject([[{ name: 'Idea', sub: 'Jan 31, 2023 · First' }], 0]);
  timeline.change('setcoverimage', { eventId: 'late', coverType: 'video', coverFileID: 'v.mp4' });
  // The files come in the order of the stored events, so Launch's video precedes Idea's picture.
  await expect.poll(() => timeline.getFileAssets()).toEqual(['v.mp4', 'p.png']);
  await press('Video');
  await expect.poll(() => pick.mock.lastCall).toEqual(['Choose a cover', 'video']);
  // There is still a cover to remove, since the empty pick before it changed nothing.
  await press('Remove cover');
  await press('Done');
  await inside.getByRole('button', { name: 'Play video' }).click();
  await expect
    .poll(() => document.querySelector('dialog[aria-label=Launch] video')?.getAttribute('src'))
    .toBe(timeline.getCoverMediaUrl('video', 'v.mp4'));
  expect(events()[1]).toMatchObject({ coverType: null, coverFileID: null });
});

test('the toolbar sets theme and layout, and asks the AI with or without images', async () => {
  const { editor, timeline } = await open();
  const generateAIComp = vi.fn();
  Object.assign(qz_main, { rtc: { generateAIComp, isKept: () => false, changeSync: vi.fn() } });
  editor.showQuickSettings = true;
  editor.updateQuickSettings();
  const tool = (name: string) => page.getByRole('toolbar').getByRole('button', { name, exact: true }).click();
  // Entries of an object with such keys come in the order written: theme, layout, then the AI,
  // whose prompt the steps below fill in.
  for (const [name, entry] of Object.entries({ 'Theme: Light': 'Transparent', Layout: 'Vertical', AI: 'Generate new Timeline' })) {
    await tool(name);
    await page.getByText(entry).last().click();
  }
  await tool('Include images');
  await page.getByPlaceholder('Prompt to generate new Timeline').fill('Rome');
  await tool('Send');
  expect(generateAIComp.mock.lastCall).toEqual([{ prompt: 'Rome', enableImages: true }, 'k', 'QZ_Timeline_ID', expect.any(AbortSignal)]);
  // The request itself leaves the settings alone; they hold just the two choices from the menus.
  expect(timeline.settings).toEqual({ theme: 'transparent', layout: 'vertical' });
});

test('a Reviewer only reads events', async () => {
  const { inside, all } = await open(sample(), 'Reviewer');
  // No button is drawn for a Reviewer, yet a click on a card still opens its event to read.
  expect(all('button')).toEqual([]);
  await inside.getByRole('article', { name: 'Launch' }).click();
  await expect.element(dialog.getByText('At last, a shop')).toBeVisible();
  expect(dialog.getByRole('button', { name: 'Edit' }).query()).toBeNull();
});

test('without events there is nothing to export', async () => {
  const { timeline } = await open({ events: [], settings: {} });
  timeline.exportTimeline('csv');
  // The click is the check: it fails if the notice does not appear.
  await page.getByRole('alertdialog', { name: 'No data to export' }).getByRole('button').click();
});

// Rows keep the order of storage and end in CRLF. The time of day is cut off, a text with a comma
// is quoted, and a missing description leaves an empty last column. The column of labels comes
// only with labels.
test.each([
  ['date', ['Title,Date,Description', 'Launch,2024-05-17,"At last, a shop"', 'Idea,2023-01-31,']],
  ['label', ['Title,Date,Label,Description', 'Launch,2024-05-17,Then,"At last, a shop"', 'Idea,2023-01-31,First,']],
] as const)('the CSV by %s', (labelType, lines) => expect(generateCSV(sample({ labelType })).split('\r\n')).toEqual(lines));
