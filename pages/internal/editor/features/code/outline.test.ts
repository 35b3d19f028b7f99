/*
 * Checks the outline in words that is made from components, with its short picture names, and the
 * list of fonts found in XML.
 */
import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { getFontsFromXML, outlineOfComponents } from './outline.ts';

/**
 * Turns a place such as "100,100 400x300" into x, y, w and h. The same text serves as both ids, so
 * no two components in a test may share a place.
 */
const component = (type: string, place: string, properties: Record<string, string>) =>
  `<component type="${type}" eid="${place}" cid="${place}" ${place.replace(/(\d+),(\d+) (\d+)x(\d+)/, 'x="$1" y="$2" w="$3" h="$4"')}><settings>${Object.entries(
    properties,
  )
    .map(([name, value]) => `<property name="${name}" type="String">${value}</property>`)
    .join('')}</settings></component>`;

test('a model reads in words what lies in what, and finds pictures by short names', async () => {
  const { editor } = await openTestEditor({
    one: `<component type="Page" w="800" h="600"><settings></settings><children>${[
      component('QZ_Rectangle2', '100,100 400x300', { text: '' }),
      component('QZ_Button2', '300,350 100x40', { text: 'Pay &amp;amp; go' }),
      component('QZ_Text', '120,120 200x30', { text: '&lt;b&gt;Your cart&lt;/b&gt;' }),
      component('QZ_ImageComp', '120,350 100x40', { imageID: 'https://example.com/logo.svg' }),
    ].join('')}</children></component>`,
  });
  const { outline, pictures } = outlineOfComponents(editor.page?.childComponents.data ?? [], '#FFFFFF');
  // Colours, edges and fonts are cut off before comparing, which leaves nesting, places and texts.
  // Places count from the component around: the text at 120,120 in the rectangle at 100,100 is at
  // 20,20. The page takes the size of the rectangle and not its own 800x600.
  expect(outline.split('\n').map((line) => line.replace(/ (?:on|edge|radius|\d+px|#).*(?= from)| (?:on|edge|\d+px).*/, ''))).toEqual([
    'Page 400x300 #FFFFFF',
    '  Rectangle 0,0 400x300',
    '    Text 20,20 200x30 "Your cart"',
    '    Image 20,250 100x40 from images/picture-1.svg',
    '    Button 200,250 100x40 "Pay & go"',
  ]);
  expect(pictures).toEqual({ 'images/picture-1.svg': 'https://example.com/logo.svg' });
});

test('a family is listed once, and that of hand-drawn components not at all', () => {
  // The repeated name, the one in small letters and the empty one add nothing to the list.
  const xml = ['Roboto', 'Roboto', 'roboto', 'architectsdaughter', ''].map(
    (font) => `<property name="fontType" type="String">${font}</property>`,
  );
  expect(getFontsFromXML(xml.join(''))).toEqual(['Roboto']);
});
