/*
 * Runs the font feature in a browser, from its stored XML to the panel, the menu and the messages
 * of co-editors. The tests with a canvas first set up `fakeService`, which answers requests, and
 * then `canvasAtHand`, which gives the editor and the page. Much of what they check arrives late,
 * so they poll for it or hold it back on purpose.
 */
import '#styles/index.css';
import wideFont from '@fontsource/jetbrains-mono/files/jetbrains-mono-latin-400-normal.woff2?url';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { addCustomFamily, fontFamilyOf } from '#common/fonts/local-fonts.ts';
import type { QZ_Text } from '../../components/shapes/QZ_Text.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { readFontXML, writeFontXML } from './collection.ts';
import { fonts } from './feature.ts';

/**
 * The ampersand shows that escaping survives both reading and writing.
 */
const custom =
  '<qzfont fontFamily="A&amp;B.ttf" isGoogleFont="false" iscustomfont="true" customfontid="f1" projectid="p" clientid="c"></qzfont>';
const web = (family: string, variants: string) =>
  `<qzfont fontFamily="${family}" isGoogleFont="true" iscustomfont="false" variants="${variants}" ></qzfont>`;
const collection = (...all: string[]) => `<qzfontcollection selectedfonttab="Google">${all.join('')}</qzfontcollection>`;

test('the collection is read whatever the case of its names, and written as it is stored', () => {
  const xml = collection(custom, web('Lora', 'regular,700'));
  // Only the input has its attribute names lowered; the result has to bring back the mixed case.
  expect(writeFontXML(readFontXML(xml.replaceAll('fontFamily', 'fontfamily')))).toBe(xml);
});

test('choosing a web font is one step, and the project keeps the fonts of pages that are not open', async () => {
  // The first family is expected to be missing from the rows further down.
  const items = ['Material Signs', 'Open Sans', 'Oswald'].map((family) => ({ family, variants: ['300', 'regular'] }));
  fakeService({}, { 'sort=popularity': JSON.stringify({ items }) });
  const { editor, page, add } = await canvasAtHand(fonts);
  const sent: string[] = [];
  // Catches what would go to co-editors, so it has to be in place before a font is chosen.
  Object.assign(qz_main.rtc ?? {}, { sectionSync: (_name: string, xml: string) => sent.push(xml) });
  editor.takeSection('qzfontcollection', collection(custom, web('Lora', 'regular')));
  const text = await add<QZ_Text>('QZ_Text');
  editor.selectItems([text]);
  await screen.getByLabelText('Font family').click();
  await expect.element(screen.getByRole('tab', { name: 'Used' })).toHaveFocus();
  await screen.getByRole('tab', { name: 'Web' }).click();
  // The directory is fetched once the tab opens, so the rows come later than the click.
  await expect
    .poll(() => Array.from(document.querySelectorAll('.fonts-row'), (row) => row.textContent.trim()))
    .toEqual(['Open Sans', 'Oswald']);
  await screen.getByLabelText('Search fonts').fill('osw');
  await userEvent.keyboard('{Enter}');
  expect([text.fontType, text.isGoogleFontUsed, page.undo.length]).toEqual(['Oswald', true, 1]);
  // Lora stays although no text here uses it, and the variants of Oswald are joined with a comma.
  expect(sent).toEqual([collection(custom, web('Lora', 'regular'), web('Oswald', '300,regular'))]);

  await screen.getByRole('toolbar', { name: 'Quick settings' }).getByLabelText('Font', { exact: true }).click();
  await screen.getByRole('dialog', { name: 'Font' }).getByLabelText('Font family').click();
  await screen.getByText('Sketchy').click();
  expect([text.fontType, text.isGoogleFontUsed]).toEqual(['architectsdaughter', false]);
  await userEvent.keyboard('{Escape}');
});

test('a text gets the room that it needs in its new font, however late that comes, and one undo takes both back', async () => {
  const file = await (await fetch(wideFont)).arrayBuffer();
  fakeService({});
  const { editor, page, add } = await canvasAtHand(fonts);
  const text = await add<QZ_Text>('QZ_Text', {
    text: 'All that is gold does not glitter',
    esize: { width: 130, height: 40 },
    fontSize: 16,
  });
  let arrive = (_file: ArrayBuffer) => {};
  const arrival = new Promise<ArrayBuffer>((resolve) => {
    arrive = resolve;
  });
  addCustomFamily('Wide.ttf', () => arrival);
  const steps = page.undo.length;
  (await editor.use('fontController'))?.applyFont({ fontType: 'Wide.ttf', isGoogleFontUsed: false }, [text]);
  // Measured after the font is chosen but before its file arrives, so the growth below can come
  // only from the arrival.
  const { height } = text;
  // Should the window close now, the next one gives it the room.
  expect(page.formXML()).toContain('lacksRoom');
  arrive(file);
  await expect.poll(() => text.height).toBeGreaterThan(height + 10);
  expect(page.formXML()).not.toContain('lacksRoom');
  // The late growth adds no step of its own, which is why a single undo restores the font and the
  // height of 40.
  expect(page.undo.length).toBe(steps + 1);
  QZ_ChangeManager.execUndo();
  expect([text.fontType === 'Wide.ttf', text.height]).toEqual([false, 40]);
});

test('a font that a co-editor adds is drawn until it is deleted', async () => {
  fakeService({});
  await canvasAtHand(fonts);
  const receive = (cmd: string, message: object) => fonts.receivers?.[cmd]?.(message as never, '');
  // An id that holds a path is expected to be refused, so this name falls back to the default
  // family.
  await receive('addcustomfont', { customFontObj: { id: '../../other', filename: 'Bad.ttf' } });
  await receive('addcustomfont', { customFontObj: { id: 'f2', filename: 'Theirs.ttf', projectid: 'project', clientid: 'company' } });
  expect(['Bad.ttf', 'Theirs.ttf'].map((fontType) => fontFamilyOf({ fontType }))).toEqual(['Source Sans Pro', 'Theirs.ttf']);
  await receive('deletecustomfont', { fontfamily: 'Theirs.ttf' });
  expect(fontFamilyOf({ fontType: 'Theirs.ttf' })).toBe('Source Sans Pro');
});

// Neither capitals nor the web flag may change which family is drawn.
test.each([{ fontType: 'jost' }, { fontType: 'jost', isGoogleFontUsed: true }, { fontType: 'Jost' }])('%o is drawn in Jost', (choice) => {
  expect(fontFamilyOf(choice)).toBe('Jost');
});
