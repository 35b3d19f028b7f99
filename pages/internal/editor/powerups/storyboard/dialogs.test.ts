/*
 * Opens a storyboard in a browser page, works its dialogs by role, label and key, and compares the
 * stored document with what was typed, picked or generated. The storyboard tests begin with
 * `open`, which builds a document from the shared constants and hands back readers for the current
 * settings and frames. Calls that show a dialog are mostly started with `void`, because the test
 * has to go on while the dialog is up, so results are awaited by polling. The AI service and the
 * picture library are replaced by stubs. The table at the end needs no storyboard: it checks
 * `getFileNameFromUrl` alone.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { StoryboardSettings } from '#contract/powerups/storyboard.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { getFileNameFromUrl } from './draw-fields.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/**
 * The company `c` and project `p` in this path are the ones that the test of copies later gives to
 * the project, so these addresses count as its own files. The last segment is the file's id.
 */
const address = (id: string) => `https://files.example/lattico/company/c/projects/p/images/${id}`;

/**
 * Theo has neither description nor picture, which the tests of empty states rely on. The lens
 * options stand in falling order on purpose of the dropdown test: sorting them as numbers would
 * turn 50, 35 into 35, 50.
 */
const storyboardSettings = {
  features: { enableCharacters: true, enableScenes: true },
  characters: [
    { id: 'ida', name: 'Ida', description: 'A postwoman', image: address('face') },
    { id: 'theo', name: 'Theo' },
  ],
  customFields: [
    { id: 'lens', name: 'Lens', type: 'dropdown', options: ['50', '35'] },
    { id: 'song', name: 'Song', type: 'audio' },
  ],
};
/**
 * Covers are stored as bare ids, while pictures and the song are whole addresses, so both forms of
 * reference pass through the tests. Only the first frame has a picture for a cover and a
 * character.
 */
const frames = [
  { id: 'a', title: 'One', description: 'Ida runs', characterId: 'ida', coverType: 'image', coverFileID: 'cover' },
  { id: 'b', title: 'Two', coverType: 'audio', coverFileID: 'rain.mp3', metadata: { lens: '35', song: address('song.mp3') } },
];

/**
 * `settings` and `frame` are functions so that an expectation, above all a polled one, reads the
 * state of that moment and not what was there when the storyboard opened.
 */
async function open(role: 'Owner' | 'Reviewer' = 'Owner') {
  await page.viewport(1200, 900);
  const document = { scenes: [{ id: 's', title: 'Main Story', frames }], settings: { storyboardSettings } };
  const stored = storedPowerUp('QZ_StoryBoard_ID', 'storyboardData', encodeDocument(document), { w: 1040 });
  const { powerUp: storyboard, ...opened } = await openPowerUp<QZ_StoryBoard_ID>(stored, role);
  const settings = () => (storyboard.settings as StoryboardSettings).storyboardSettings;
  const frame = (id: string) => storyboard.findItem(id)?.item;
  return { ...opened, storyboard, settings, frame };
}

/**
 * Locators look up their element when they are used, so these two can be made before any dialog
 * exists and serve every test.
 */
const dialog = page.getByRole('dialog');
/**
 * Without `exact`, `Generate` would also match the button `Generate with AI`.
 */
const button = (name: string) => dialog.getByRole('button', { name, exact: true });

// Four requests are made and answered out of order: Theo's first, then Ida's while a frame is
// open, then an empty one for the frame, then its repetition. Each answer must reach the item that
// asked, not the one now shown.
test('each picture goes to whom it was asked for, however late it comes', async () => {
  const { storyboard, settings, frame } = await open();
  const asked: { type: string; told: object; answer(id: string): void }[] = [];
  const aiToolSync = (told: object, type: string) =>
    new Promise((resolve) => {
      // The reply carries its address in a field named after the request type, with the first
      // `gen` written as `generated`. An empty id stays an empty string instead of becoming an
      // address, which is how a failed generation is played below.
      const field = type.replace('gen', 'generated');
      asked.push({ type, told, answer: (id) => resolve({ data: { [field]: id && address(id) } }) });
    });
  const offeredModels = async () => ({ imagemodeltype: ['brush'] });
  const room = { memberCollection: { data: [] }, isKept: () => false, changeSync: vi.fn(), imageSync: vi.fn() };
  Object.assign(qz_main, { rtc: { ...room, aiToolSync, offeredModels } });
  void storyboard.dialogs.showEntry('characters', 'ida');
  await button('Generate with AI').click();
  await expect.element(dialog.getByRole('textbox', { name: 'Prompt' })).toHaveValue('A portrait of Ida. A postwoman');
  await dialog.getByRole('combobox', { name: 'Image model' }).selectOptions('brush');
  await button('Generate').click();
  await expect.element(button('Cancel')).toBeVisible();
  // A key pressed while the request runs must not end up in the title, which the next line checks.
  await userEvent.keyboard('x');
  await expect.element(dialog.getByRole('textbox', { name: 'Title' })).toHaveValue('Ida');
  await button('Next character').click();
  await button('Generate with AI').click();
  // A prompt of blanks counts as empty. It is refused before anything is sent, so the count of two
  // further down holds only Ida's request and the corrected one for Theo.
  await dialog.getByRole('textbox', { name: 'Prompt' }).fill(' ');
  await button('Generate').click();
  const refusal = page.getByRole('alertdialog', { name: 'Please enter a description for the image' });
  await refusal.getByRole('button').click();
  await dialog.getByRole('textbox', { name: 'Prompt' }).fill('A boy');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => asked.length).toBe(2);
  asked[1]?.answer('boy');
  await expect.poll(() => settings().characters[1]?.image).toBe(address('boy'));
  await userEvent.keyboard('{Escape}');
  void storyboard.dialogs.showFrame('a');
  await button('Generate with AI').click();
  // The panel comes with a later frame: until then Enter would press the same button again.
  await expect.element(dialog.getByRole('textbox', { name: 'Prompt' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // The prompt is prefilled from the frame's title and description, and its character goes along
  // as content. `brush` was chosen only in Ida's panel, so the choice has to carry over to later
  // ones.
  await expect
    .poll(() => asked[2]?.told)
    .toMatchObject({ userPrompt: 'One. Ida runs', content: 'Ida: A postwoman', imagemodeltype: 'brush' });
  // Ida's picture arrives after her dialog has closed and with a frame's panel waiting for its own
  // answer.
  asked[0]?.answer('woman');
  await expect.poll(() => settings().characters[0]?.image).toBe(address('woman'));
  // The empty answer brings the message and leaves the old cover in place. The same panel can then
  // ask again, which makes request four.
  asked[2]?.answer('');
  await expect.element(page.getByText('Failed to generate image. Please try again.')).toBeVisible();
  expect(frame('a')?.coverFileID).toBe('cover');
  await button('Generate').click();
  await expect.poll(() => asked.length).toBe(4);
  asked[3]?.answer('run');
  await expect.poll(() => frame('a')?.coverFileID).toBe('run');
});

test('the settings keep nobody without a name, and a new one only once it is added', async () => {
  const { storyboard, settings } = await open();
  const names = () => settings().characters.map(({ name }) => name);
  void storyboard.dialogs.nameEntry('characters');
  await button('Add character').click();
  await page.getByRole('alertdialog', { name: 'Please enter a character name' }).getByRole('button').click();
  await userEvent.keyboard('{Escape}');
  void storyboard.dialogs.nameEntry('characters');
  await expect.element(dialog.getByRole('textbox', { name: 'Title' })).toHaveFocus();
  await userEvent.keyboard('Rex');
  // Typing alone adds nobody; the new entry reaches the settings with Enter.
  expect(names()).toEqual(['Ida', 'Theo']);
  await userEvent.keyboard('{Enter}');
  await expect.poll(names).toEqual(['Ida', 'Theo', 'Rex']);

  // What was given up before must not take the picture that is chosen on a card.
  void storyboard.dialogs.nameEntry('characters');
  await button('Cancel').click();
  storyboard.pickCover = async () => 'portrait';
  await storyboard.dialogs.pickEntryPicture('characters', 'theo');
  expect(settings().characters[1]?.image).toContain('portrait');
  void storyboard.dialogs.nameEntry('characters', 'theo');
  // Leaving the field and confirming it are two ways to store a name. Both refuse an empty one and
  // bring back `Theo`, so the second round starts from the same state as the first.
  for (const key of ['{Tab}', '{Enter}']) {
    await dialog.getByRole('textbox', { name: 'Title' }).fill('');
    await userEvent.keyboard(key);
    await page.getByRole('alertdialog', { name: 'Please enter a character name' }).getByRole('button').click();
    await expect.element(dialog.getByRole('textbox', { name: 'Title' })).toHaveValue('Theo');
  }
});

test('who is added gets the name that one types at once', async () => {
  const { storyboard, settings } = await open();
  storyboard.addEntry('characters');
  // The dialog's code is loaded on demand, so keys typed before the field has focus would be lost.
  await expect.element(dialog.getByRole('textbox', { name: 'Title' })).toHaveFocus();
  await userEvent.keyboard('Rex{Enter}');
  await expect.poll(() => settings().characters.map(({ name }) => name)).toEqual(['Ida', 'Theo', 'Rex']);
});

test('fields hold what their types say, and a sound plays', async () => {
  const { storyboard, frame } = await open();
  void storyboard.dialogs.showFrame('b');
  const lens = dialog.getByRole('combobox', { name: 'Lens' });
  await expect.element(lens).toBeVisible();
  // `Mixed` is put in front by `dropDown`; the dash stands for no choice, and the options follow
  // in the order of the settings.
  expect([...(lens.element() as HTMLSelectElement).options].map(({ text }) => text)).toEqual(['Mixed', '—', '50', '35']);
  await lens.selectOptions('50');
  await button('Remove Song').click();
  // Removing a file writes an empty string and leaves the key in the metadata.
  await expect.poll(() => frame('b')?.metadata).toMatchObject({ lens: '50', song: '' });
  await expect.element(button('Select Audio: Song')).toBeVisible();
  await button('Play sound').click();
  // The song was removed above, so no player of a field is left that this selector could find
  // instead of the cover's sound.
  await expect.poll(() => document.querySelector('dialog audio')?.getAttribute('src')).toContain('rain.mp3');
});

test('a Reviewer reads frames and characters, and changes nothing', async () => {
  const { storyboard } = await open('Reviewer');
  void storyboard.dialogs.showFrame('b');
  await expect.element(dialog.getByText('35')).toBeVisible();
  // `elements()` does not wait. The text awaited before it proves that the dialog is drawn;
  // without that, an empty list would say nothing.
  expect(dialog.getByRole('textbox').elements()).toEqual([]);
  await button('Previous frame').click();
  await expect.element(dialog.getByText('Ida', { exact: true })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  void storyboard.dialogs.showEntry('characters', 'theo');
  await expect.element(dialog.getByText('No description')).toBeVisible();
  expect([dialog.getByRole('textbox').elements(), button('Delete character').elements()]).toEqual([[], []]);
});

test('a new story keeps who is there, and one that is none changes nothing', async () => {
  const { storyboard, settings } = await open();
  storyboard.change('setfeatures', { enableCharacters: false });
  // The first name differs from Ida only in case, so that character is not added and the frame's
  // reference `x` is turned into `ida`. Rex is unknown and joins at the end.
  const characters = [
    { id: 'x', name: 'ida', description: 'Another' },
    { id: 'y', name: 'Rex' },
  ];
  const scenes = [{ id: 's', frames: [{ id: 'n', title: 'New', characterId: 'x' }] }];
  storyboard.sendGenText({ data: { generatedtext: JSON.stringify({ scenes, characters, customScenes: [] }) } });
  expect(settings().characters.map(({ id }) => id)).toEqual(['ida', 'theo', 'y']);
  // Characters were switched off above; a story that brings some switches them on again.
  expect([storyboard.findItem('n')?.item.characterId, settings().features]).toEqual([
    'ida',
    { enableCharacters: true, enableScenes: true },
  ]);
  const { storyboardData } = storyboard;
  storyboard.sendGenText({ data: { generatedtext: JSON.stringify({ scenes: 'none' }) } });
  // Identity is compared, not content: a reply whose scenes are no list must leave the stored data
  // untouched.
  expect(storyboard.storyboardData).toBe(storyboardData);
});

test('all files go along into copies and templates, and pictures into what is made of it', async () => {
  const { editor, storyboard } = await open();
  // Addresses are reduced to ids here, so both forms of reference come out alike: covers first,
  // then the character's picture, then the file in a field.
  expect(storyboard.getFileAssets()).toEqual(['cover', 'rain.mp3', 'face', 'song.mp3']);
  Object.assign(editor, { projectObj: { ...editor.projectObj, company: 'c', id: 'p' } });
  const moved = storyboard.getStoreExportData(storyboard.storyboardData, 't') ?? '';
  const copy = storyboard.readText(moved);
  // A bare id grows into a path in the store, while a whole address keeps its host and has its
  // project folder exchanged. Data that has already been moved gives null.
  expect(copy?.scenes[0].frames[0]?.coverFileID).toBe('lattico/store/t/images/cover');
  expect(copy?.settings.storyboardSettings.characters[0]?.image).toBe('https://files.example/lattico/store/t/images/face');
  expect(storyboard.getStoreExportData(moved, 't')).toBeNull();
  const prompt = storyboard.getConvertPrompt('', 'QZ_Timeline_ID', 'Timeline');
  // Of the two covers only the picture is offered as `coverUrl`; the sound is left out.
  expect([prompt.match(/coverUrl/g)?.length, prompt]).toEqual([1, expect.stringContaining('Convert it to Timeline  from this existing')]);
});

// The limit is 30 characters: a name of 30 stays whole, one of 31 is cut to 25 and three dots. The
// four dots before `mp3` are those three and the ending's own. An escape that cannot be decoded
// gives `File`, as does an address that ends in a slash.
test.each([
  ['', 'Unknown file'],
  ['https://a.example/files/', 'File'],
  ['https://a.example/%E0%A4%A', 'File'],
  ['https://a.example/My%20Song.mp3?x=1', 'My Song.mp3'],
  [`https://a.example/${'a'.repeat(30)}`, 'a'.repeat(30)],
  [`https://a.example/${'a'.repeat(31)}.mp3`, `${'a'.repeat(25)}....mp3`],
  [`https://a.example/${'a'.repeat(31)}`, `${'a'.repeat(25)}...`],
])('the file at "%s" is called "%s"', (url, name) => {
  expect(getFileNameFromUrl(url)).toBe(name);
});
