/*
 * Tests the artwork components in a browser against a fake file service, from fetching a file
 * through recolouring it to undo and merging. The helper place adds one picture and waits until
 * its file has come or failed, and the tests then read the drawn elements or the stored
 * properties. Two tests set up the canvas themselves, one to make a file appear late and one for
 * the font icon, which needs no file.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { mergeProperty } from '../../model/sharing/merge.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { noSvg } from '../base/svg-file.ts';
import type { QZ_Icon } from './QZ_Icon.ts';
import type { QZ_Illustration } from './QZ_Illustration.ts';

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10">${content}</svg>`;
/**
 * The first file writes its colours in several ways: in a style rule, inherited from a group, as
 * an attribute in capitals and in a gradient stop.
 */
const files = {
  'colours.svg': svg(`<style>.red { fill: red }</style><rect class="red"/><g fill="#00f"><path stroke="RED"/></g>
    <linearGradient id="g"><stop stop-color="Gold"/></linearGradient><circle fill="url(#g)"/>`),
  'line.svg': svg('<path fill="none" stroke="currentColor" d="M0 0h9"/>'),
  'attack.svg': svg('<script>window.attacked = true</script><style>body { display: none }</style><rect onclick="window.attacked = true"/>'),
  'page.svg': '<html><body>Not found</body></html>',
};

async function place(type: string, file: string, values = {}) {
  fakeService({}, files);
  const canvas = await canvasAtHand();
  const picture = await canvas.add<QZ_Illustration>(type, { SVGUrl: `/illustrations/test/${file}`, ...values });
  // A recorded problem also counts as loaded, so this wait ends for files that cannot be shown
  // too.
  await expect.poll(() => picture.svgLoaded).toBe(true);
  await nextFrame();
  const paint = (selector: string, property = 'fill') =>
    getComputedStyle(picture.element.querySelector(selector) as Element).getPropertyValue(property);
  return { ...canvas, picture, paint };
}

test('an illustration finds its colours wherever they are written, and drawing it is no edit', async () => {
  const { picture, page, sent } = await place('QZ_Illustration', 'colours.svg');
  // The class's red and the attribute's RED become one key, #00f is written out in six digits, and
  // Gold keeps its name in lower case.
  expect(Object.keys(picture.currentColors)).toEqual(['#ff0000', '#0000ff', '#000000', 'gold']);
  expect([page.undo, sent]).toEqual([[], []]);
});

test('two colours change places, and the reset brings all back in one step', async () => {
  const map = { '#ff0000': '#0000ff', '#0000ff': '#ff0000', gold: '#00ff00', nocolor: '#123456' };
  const { editor, page, picture, paint } = await place('QZ_Illustration', 'colours.svg', { currentColorsData: JSON.stringify(map) });
  const [red, blue] = ['rgb(255, 0, 0)', 'rgb(0, 0, 255)'];
  // Each colour of the file is looked up once in the map, so red turns blue and is not turned back
  // by the entry for blue. The path takes its fill from the group, which is why it shows red.
  expect([paint('rect'), paint('path'), paint('path', 'stroke'), paint('stop', 'stop-color')]).toEqual([blue, red, blue, 'rgb(0, 255, 0)']);
  editor.selectItems([picture]);
  await screen.getByRole('button', { name: 'Reset colours' }).click();
  await nextFrame();
  // The reset keeps the keys of the stored map, even nocolor, and gives each its original value.
  expect(JSON.parse(picture.currentColorsData)).toEqual({ '#ff0000': '#ff0000', '#0000ff': '#0000ff', gold: 'gold', nocolor: '#000000' });
  expect([paint('rect'), page.undo.length, editor.selectedItems]).toEqual([red, 1, []]);
});

test('a tint colours the lines of an icon and leaves it hollow', async () => {
  const { paint } = await place('QZ_SVGIcon', 'line.svg', { colorEnabled: true, rgb: '1,2,3' });
  // The stroke takes the tint, while a fill of none is no colour to replace; filling it would turn
  // the line drawing into a solid shape.
  expect([paint('path', 'stroke'), paint('path')]).toEqual(['rgb(1, 2, 3)', 'none']);
});

test('a file neither runs nor styles the window', async () => {
  const { picture } = await place('QZ_Illustration', 'attack.svg');
  // The rectangle has to survive, or an empty drawing would pass the next check as well.
  expect(picture.element.innerHTML).toContain('<rect');
  expect(picture.element.innerHTML).not.toContain('attacked');
  expect(document.body.checkVisibility()).toBe(true);
});

// The first file arrives but holds HTML, while the second is not among the served files, so each
// gets a different sentence.
test.each([
  ['page.svg', noSvg],
  ['missing.svg', 'This picture could not be fetched.'],
])('%s says why it does not show', async (file, sentence) => {
  const { picture } = await place('QZ_SVGIcon', file);
  // The sentence is the problem kept from the failed load, which the placeholder carries as its
  // title.
  expect(picture.element.querySelector('[title]')?.getAttribute('title')).toBe(sentence);
});

test.each([
  ['QZ_SVGIcon', 'SVGUrl', '/svg/late/one.svg', 'svg path'],
  ['QZ_ImageComp', 'imageID', '/shapes/late/two.svg', 'img[src^="data:"]'],
])('a %s that did not come during an outage is fetched after it', async (type, name, path, drawn) => {
  const served: Record<string, string> = {};
  fakeService({}, served);
  const { editor, add } = await canvasAtHand();
  const picture = await add<QZ_Illustration>(type, { [name]: path });
  // The failure must be recorded first, because retryMissing of a vector picture does nothing
  // without a problem.
  await editor.whenLoaded(60_000);
  // The fake service was given this same object, so a path added now is served from here on.
  served[path] = svg('<path id="late" d="M1 2z"/>');
  picture.retryMissing();
  // The image carries its drawing in a data address, where the space in the path may be written as
  // %20.
  await expect.poll(() => picture.element.querySelector(drawn)?.outerHTML).toMatch(/M1( |%20)2z/);
});

test('a font icon takes another glyph, by keyboard too, and one undo brings the old one back', async () => {
  const { editor, add } = await canvasAtHand();
  const icon = await add<QZ_Icon>('QZ_Icon_html', { x: 50, y: 50 });
  editor.selectItems([icon]);
  await screen.getByRole('button', { name: /^Icon: / }).click();
  await screen.getByLabelText('Search icons').fill('anchor');
  await screen.getByLabelText('Category').selectOptions('Weather');
  await expect.element(screen.getByLabelText('Search icons')).toHaveValue('');
  // Capitals and outer spaces must not keep the search from finding the glyph.
  await screen.getByLabelText('Search icons').fill(' Anchor ');
  // The arrows go from the search field into the results and one further, so Enter takes
  // anchor-off.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{Enter}');
  expect(icon.fontClass).toBe('ti ti-anchor-off');
  QZ_ChangeManager.execUndo();
  expect(icon.fontClass).toBe('ti ti-star');
});

test('two people who replace different colours of one illustration get both', async () => {
  const { picture } = await place('QZ_Illustration', 'colours.svg');
  // Both versions start from the same two colours: one replaces only gold, the other only red.
  // Taking either text whole would lose the other person's change, so the merge has to go colour
  // by colour.
  const [base, one, other] = [{}, { gold: '#111111' }, { '#ff0000': '#222222' }].map((own) =>
    JSON.stringify({ '#ff0000': '#ff0000', gold: 'gold', ...own }),
  ) as [string, string, string];
  expect(JSON.parse(mergeProperty(picture, 'currentColorsData', base, one, other))).toEqual({ '#ff0000': '#222222', gold: '#111111' });
});
