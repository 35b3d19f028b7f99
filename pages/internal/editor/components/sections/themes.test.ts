/*
 * Tests the themes of sections from the colour arithmetic up to the panel, the undo list and the
 * sharing of changes. Most tests open real panels in a browser, select sections with given
 * starting values, then act through buttons or through direct edits. They compare what is stored
 * before and after, which shows both that a theme writes its colours along with it and that one
 * undo takes all of it back.
 */
import { expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { applyChange } from '../../model/sharing/apply-change.ts';
import { changeSync, control, editor, openPanels, panel, select, shown, stored, toolbar, type } from '../../testing/panels-at-hand.ts';
import type { QZ_Section } from './QZ_Section.ts';
import { accentInk, blendColor, getSimpleLuminance, THEMES } from './themes.ts';

/**
 * Selects one section for each starting object. The type promises two, so a test that passes one
 * object must use only the first.
 */
async function open(...starts: object[]) {
  await openPanels();
  return (await select('Section', ...starts)) as [QZ_Section, QZ_Section];
}
/**
 * The name must match exactly, so a theme's name cannot hit a button with a longer label.
 */
const press = (name: string) => panel.getByRole('button', { name, exact: true }).click();
/**
 * Goes past the controls but still through the change manager, so the edit can be undone and
 * shared.
 */
const edit = (section: QZ_Section, values: object) => QZ_ChangeManager.edit([section], () => Object.assign(section, values));

test('colours are read, blended and made readable', () => {
  // The short form equals the long one and transparency does not count; an empty or unreadable
  // colour is as light as white.
  expect(['#abc', '#000', '#ffffff', '', 'red'].map(getSimpleLuminance)).toEqual([getSimpleLuminance('#aabbcc80'), 0, 1, 1, 1]);
  // A fifth of the way from 0 to 255 is 51, which is 33 in hexadecimal.
  expect(blendColor('#000000', '#ffffff', 0.2)).toBe('#333333');
  // Yellow has a luminance of 0.886, too near white. One step makes 255 into 204, still only 0.29
  // away; the second makes it 163, or a3, which is enough. The dark blue needs no step, and an
  // unreadable colour comes back as it was.
  expect(['#ffff00', '#112233', 'red'].map((accent) => accentInk(accent, '#ffffff'))).toEqual(['#a3a300', '#112233', 'red']);
});

test('the title is readable in every theme and layout', async () => {
  const [section] = await open({});
  for (const theme of Object.keys(THEMES)) {
    for (const layoutType of ['card', 'tab', 'minimal', 'appear']) {
      edit(section, { theme, layoutType });
      // Measured against the backdrop that the layout really puts behind the title, as the band,
      // the strong colour or the bare page may lie there.
      const gap = Math.abs(getSimpleLuminance(section.fontColor) - getSimpleLuminance(section.getTitleBackdropColor()));
      expect(gap, `${theme} ${layoutType}`).toBeGreaterThan(0.45);
    }
  }
});

test('a theme is written by its edit, shared, and undone in one step; drawing writes nothing', async () => {
  const [section] = await open({ fillColors: ['#123456', '#123456'] });
  const before = stored(section);
  expect(section.fillColors[0]).toBe('#123456');
  // The section gives its starting colour when asked, yet its XML does not hold it, because
  // nothing has been edited so far.
  expect(section.e2xml.formXML()).not.toContain('#123456');
  await press('Cherry');
  expect(section).toMatchObject({ fillColors: ['#fef2f2', '#fef2f2'], fontColor: '#821f23' });
  // The theme is sent ahead of the colours that follow from it.
  expect(changeSync.mock.calls.map(([{ propName }]) => propName)).toEqual(['theme', 'fillColors', 'borderColors', 'fontColor']);
  QZ_ChangeManager.execUndo();
  // An empty undo list shows that the theme and its colours were one step.
  expect([stored(section), shown.undo.length]).toEqual([before, 0]);
});

// Each row has the values set on a mint section and part of what is stored afterwards. An own
// fill, font colour or zero opacity releases the theme; a border width does not, and a width of
// zero returns to 1.
test.each([
  [{ fillColors: ['#000080', '#000080'] }, { theme: '', fontColor: '#ffffff', autoFontColor: true }],
  [{ fontColor: '#FF0000' }, { theme: '', fontColor: '#FF0000', autoFontColor: false, fillColors: ['#f0faf3', '#f0faf3'] }],
  [{ fillAlpha: 0 }, { theme: '', fontColor: '#000000' }],
  [{ borderWidth: [0, 0, 0, 0, 0] }, { theme: 'mint', borderWidth: [1, 1, 1, 1, 1] }],
  [{ borderWidth: [3, 3, 3, 3, 3] }, { theme: 'mint', borderWidth: [3, 3, 3, 3, 3] }],
  [{ theme: 'ink', layoutType: 'appear' }, { borderShow: false }],
  [
    { layoutType: 'tab', themeAccent: '#FFFF00' },
    { theme: 'mint', fontColor: '#16181d' },
  ],
])('%j on a themed section gives %j', async (values, result) => {
  const [section] = await open({});
  edit(section, { theme: 'mint' });
  const before = stored(section);
  edit(section, values);
  expect(stored(section)).toMatchObject(result);
  // An edit that leaves the stored values as they were may add no step, and an undo would then
  // take back the mint theme itself.
  if (shown.undo.length > 1) QZ_ChangeManager.execUndo();
  expect(stored(section)).toEqual(before);
});

test('an accent gives an unthemed section a theme, and a style goes from the first section to all', async () => {
  const [one, other] = await open({ theme: '' }, { theme: 'ink' });
  await press('Paste style');
  await expect.element(screen.getByText('Copy a section style first')).toBeVisible();
  editor.selectItems([one]);
  // Typed without the number sign, which the stored accent has nevertheless.
  await type('Accent colour', 'FF0000')();
  expect(one).toMatchObject({ theme: 'white', themeAccent: '#FF0000' });
  editor.selectItems([one, other]);
  await press('Copy style');
  await press('Paste style');
  expect(other).toMatchObject({ theme: 'white', borderColors: one.borderColors });
  await press('Clear accent');
  // Both sections are selected, so clearing on the first also gives the other the line colour of
  // the white theme back.
  expect(other.borderColors[0]).toBe(THEMES.white?.line);
});

test('a prompt goes out with the palette, and comes back when it is cancelled', async () => {
  const [section] = await open({ theme: 'teal' });
  // The promise settles only through the abort, which keeps the toolbar busy until Cancel is
  // pressed.
  const generateAIComp = vi.fn(
    (_asked: object, _eid: string, _kind: string, signal: AbortSignal) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  );
  Object.assign(qz_main.rtc ?? {}, { generateAIComp });
  // The AI button depends on the source that was just put in place, so the toolbar has to be drawn
  // again.
  editor.updateQuickSettings();
  await control('AI', toolbar).click();
  // Opening the prompt focuses its input, so the keys arrive there; the spaces around the word are
  // trimmed.
  await userEvent.keyboard(' Risks {Enter}');
  const asked = { prompt: 'Risks', themeLabel: 'Teal', themeAccent: '#11808a' };
  expect(generateAIComp).toHaveBeenCalledWith(asked, section.eid, 'QZ_Section', expect.any(AbortSignal));
  await control('Cancel', toolbar).click();
  await expect.element(screen.getByRole('textbox', { name: 'Prompt' })).toHaveValue('Risks');
});

test('a colour from a version that does not release the theme by itself releases it; an undo of our own version does not', async () => {
  const [section] = await open({});
  edit(section, { theme: 'mint', themeAccent: '#FF0000' });
  edit(section, { theme: 'ink' });
  const inked = stored(section);
  // Forgets the changes of both edits, so that only those of the undo are collected.
  changeSync.mockClear();
  QZ_ChangeManager.execUndo();
  const [minted, undone] = [stored(section), changeSync.mock.calls.map(([change]) => change)];
  // Puts the section back to its state before the undo, so the collected changes meet it as they
  // would meet another participant's copy.
  Object.assign(section, inked);
  for (const change of undone) await applyChange(shown, change);
  expect(stored(section)).toEqual(minted);
  const { eid, cid } = section;
  // A fill that arrives without a change of theme counts as an own colour: the theme is emptied
  // and the title turns white on the dark blue.
  await applyChange(shown, { type: 'propArray', eid, cid, propName: 'fillColors', propValue: ['#000080', '#000080'], arrayType: 'String' });
  expect(section).toMatchObject({ theme: '', fillColors: ['#000080', '#000080'], fontColor: '#ffffff' });
});

test('a black icon takes the colour of the title', async () => {
  // The path names no fill, which SVG paints black.
  const titleIcon = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"><path d="M0 0h9v9z"/></svg>')}`;
  const [section] = await open({ theme: 'ink', titleIcon });
  // The expected colour is #f3f4f6, the title colour of the ink theme. It is polled because the
  // recoloured image may appear later.
  await expect.poll(() => decodeURIComponent(section.element.querySelector('img')?.src ?? '')).toContain('fill: rgb(243, 244, 246)');
});
