import '#styles/index.css';
import { lexer, parse, walk } from 'css-tree';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { kindNames, loadKind } from '../../components/base/kinds.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { styleGuide } from '../style-guide/feature.ts';
import { colorEntriesOf } from './colors.ts';
import { specs } from './feature.ts';
import { getDefaultSaveFileName } from './QZ_ImageContentSpecs.ts';
import { getContent, getCSSCode } from './sheet.ts';

const make = async (kind: string, values = {}) => Object.assign(new (await loadKind(kind)).Component(), values);

test('the CSS of every kind is one valid rule, also when stored values are not', async () => {
  await Promise.all(kindNames.map(loadKind));
  const broken = { fontColor: 'red} body{color:red', fontType: '"; }', isGoogleFontUsed: true, borderColor: '<b>', eangle: 30 };
  for (const [kind, values] of kindNames.flatMap((kind) => [{}, broken].map((values) => [kind, values] as const))) {
    const code = getCSSCode(await make(kind, values));
    const found = { rules: 0, problems: [] as string[] };
    walk(parse(code, { onParseError: ({ message }) => found.problems.push(message) }), (node) => {
      if (node.type === 'Rule') found.rules++;
      if (node.type === 'Declaration' && lexer.matchProperty(node.property, node.value).error) found.problems.push(node.property);
    });
    expect(found, code).toEqual({ rules: 1, problems: [] });
    expect(code).toMatch(/left: -?\d+px;\s+top: -?\d+px;\s+width: \d+px;\s+height: \d+px;/);
  }
});

test('the CSS says what is drawn, the same for both generations of a kind', async () => {
  const values = { x: 10.5, y: -2.5, fontColor: '#112233' };
  const code = getCSSCode(await make('QZ_Button', values));
  expect(code).toMatch(
    /^\.Button \{\s+left: 11px;\s+top: -2px;.*color: #112233;.*border: 1px solid #\w+;\s+border-radius: 6px;\s+background:/s,
  );
  expect(getCSSCode(await make('QZ_Button2', values))).toBe(code);
});

test('what the user has written in CSS follows what the component is drawn with', async () => {
  const code = getCSSCode(await make('QZ_Text', { cssJson: '{"text_css":{"color":"red","letter-spacing":"2px"}}' }));
  expect(code).toMatch(/color: #333333;.*\}\n\n\/\* Custom CSS \*\/\n\.text_css \{\n {2}color: red;\n {2}letter-spacing: 2px;\n\}\n$/s);
  expect(getCSSCode(await make('QZ_Text', { cssJson: '{' }))).not.toContain('Custom');
});

test('the CSS of a hand-drawn kind has its stroke and its fill; that of a picture has neither the frame nor the font of an empty one', async () => {
  const sketched = getCSSCode(await make('QZ_SketchButton', { borderWidth: 2, borderColor: '#112233', fillColor: '#FF0000' }));
  expect(sketched).toMatch(/border: 2px solid #112233;.*background: rgba\(255, ?0, ?0/s);
  expect(getCSSCode(await make('QZ_ImageComp', { imageID: 'sun.png' }))).not.toMatch(/border:|font/);
});

test.each([
  ['QZ_Rectangle2', { fillType: 'radial' }, 'Background, Background 2, Border'],
  ['QZ_Circle2', { fillType: 'none', borderType: 'none' }, ''],
  ['QZ_TextInput2', {}, 'Background, Border, Font'],
  ['QZ_SearchBox_html', {}, 'Background, Border, Font'],
  ['QZ_Dropdown2', {}, 'Background, Border, Font, Selected Font'],
  ['QZ_Calendar', {}, 'Background, Border, Header, Week, Font, Week Font, Header Font'],
  ['QZ_DateInput', {}, 'Background, Border, Icon, Font'],
  ['QZ_Spinner3', {}, 'Background, Border, Font, Button, Button Bg'],
  ['QZ_ToggleButton', { borderType: 'solid' }, 'Background, Border, Selected Button, Font'],
  ['QZ_Tree_html', { fillType: 'solid', borderType: 'solid' }, 'Background, Border, Font, Selected Font'],
  ['QZ_NavBar', { fillType: 'solid', borderType: 'none', selectedFillType: 'solid' }, 'Selected Button, Font, Selected Font'],
  ['QZ_BrowserFrame', {}, 'Background, Border, Header, Button, Font'],
  ['QZ_Windows10', {}, 'Background, Border, Header, Font'],
  ['QZ_DataGrid', { headerFillType: 'radial' }, 'Header, Header 2, Border, Row Color 1, Row Color 2, Font, Header Font'],
  ['QZ_SketchDataGrid', { borderType: 'none' }, 'Header, Border, Row Color 1, Row Color 2, Font, Header Font'],
  ['QZ_SketchButton', {}, 'Background, Border, Font'],
  ['QZ_SketchButton', { fillType: 'none' }, 'Border, Font'],
  ['QZ_AdvancedDataGrid', {}, 'Background, Border, Font'],
  ['QZ_ImageComp', { imageID: 'sun.png' }, ''],
  ['QZ_HorizontalSlider2', {}, 'Line, Progress Bar, Button'],
  ['QZ_ProgressBar', { borderType: 'solid' }, 'Background, Border, Progress Bar'],
  ['QZ_ProgressBar2', { borderType: ['none'] }, 'Background, Progress Bar'],
])('a %s with %o lists the colours %s', async (kind, values, labels) => {
  expect(
    colorEntriesOf(await make(kind, values))
      .map(({ style }) => style)
      .join(', '),
  ).toBe(labels);
});

test.each([
  ['QZ_Rectangle2', { text: ' <br>' }, undefined],
  ['QZ_Button2', { text: '' }, ''],
  ['QZ_Text', { text: 'a &lt;b&gt;<div><b>c</b></div>' }, 'a <b>\nc'],
  ['QZ_Banner', { bannerLabel: 'Sale' }, 'Sale'],
  ['QZ_Calendar', { month: 1, year: 2031 }, 'January 2031'],
  ['QZ_ProgressBar', {}, undefined],
  ['QZ_SketchCircle', {}, undefined],
  ['QZ_Icon', { fontClass: 'fa-home' }, 'Icon Class: fa-home'],
])('the text of a %s with %o is %j', async (kind, values, text) => {
  expect(getContent(await make(kind, values))).toBe(text);
});

test.each([
  ['data:image/svg+xml;base64,AA', 'svg'],
  ['data:text/plain;base64,AA', 'png'],
  ['https://a.example/b.JPG?c=d.e', 'jpg'],
  ['https://a.example/b.longer', 'png'],
  ['https://a.example/b', 'png'],
])('%s is saved as %s', (address, extension) => {
  expect(getDefaultSaveFileName(address).split('.')[1]).toBe(extension);
});

test('a click shows the sheet with stored values as text; nothing can be edited, and a hidden hotspot stays hidden', async () => {
  await screen.viewport(1280, 800);
  const { editor, page, add, drag, send } = await canvasAtHand(specs, styleGuide);
  const fontColor = '<img src=x id=injected>';
  const button = await add('QZ_Button2', { x: 20, y: 20, fontColor, imageID: 'dot', dataUrl: redPicture() } as never);
  const [cover, hidden] = [await add('QZ_Hotspot', { x: 0, y: 0 }), await add('QZ_Hotspot', { HIDE: true })];
  const before = page.formXML();
  await screen.getByRole('button', { name: 'Spec' }).click();
  await expect.element(screen.getByText('Style Guide')).toBeVisible();
  await drag({ x: 30, y: 30 }, { x: 60, y: 60 }, { x: 90, y: 90 });
  send('click', { x: 30, y: 30 });
  await userEvent.keyboard('{Delete}r');
  expect(qz_main.specController?.currentComponent).toBe(button);
  await expect.element(screen.getByText(fontColor)).toBeInTheDocument();
  await expect.element(screen.getByRole('button', { name: 'Color 1 #FF0000' })).toBeInTheDocument();
  await userEvent.keyboard('{Escape}{Escape}');
  await nextFrame();
  expect([editor.SPECMODE, document.getElementById('injected'), page.formXML()]).toEqual([false, null, before]);
  expect([cover, hidden].map(({ element }) => element.checkVisibility({ visibilityProperty: true }))).toEqual([true, false]);
});

function redPicture(): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas.getContext('2d') as CanvasRenderingContext2D, { fillStyle: 'red' }).fillRect(0, 0, 300, 150);
  return canvas.toDataURL();
}
