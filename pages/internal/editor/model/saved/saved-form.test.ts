/*
 * Checks that components and pages survive being stored and read again. Markup goes into a
 * component through `e2xml.applySettings` or into a page through `loadPage`; then the values are
 * compared, and the text from `formXML` is searched for what must be in it or must be gone.
 * Several tests read that text a second time and expect the same text again, so that repeated
 * saves change nothing. Others feed in markup that is old, broken, not understood or very large.
 * The first import is there for its effect alone.
 */
import '../../components/base/kinds.ts';
import { beforeEach, expect, test } from 'vitest';
import { writeProperty } from '#contract/saved-property.ts';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { QZ_Rhombus } from '../../components/shapes/QZ_Rhombus.ts';
import { QZ_Text } from '../../components/shapes/QZ_Text.ts';
import { QZ_Triangle2 } from '../../components/shapes/QZ_Triangle2.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import { QZ_Page } from '../QZ_Page.ts';
import { loadPage } from './load-page.ts';
import { parseMarkup } from './markup.ts';

beforeEach(() => Object.assign(globalThis, { qz_main: {} }));

/**
 * One text of all 65536 code units, from NUL to U+FFFF. Among them are carriage returns, which
 * parsers turn into line feeds unless they are written as references, and halves of pairs that
 * stand alone.
 */
const everyCharacter = Array.from({ length: 0x10000 }, (_, code) => String.fromCharCode(code)).join('');

test.each([
  ['plain text', 'text'],
  ['an empty text', ''],
  ['every character', everyCharacter],
  ['line ends', 'a\r\nb\rc\n\td  '],
  ['markup', '<b>a</b><br>&amp;&nbsp;</property><script>1</script>'],
  ['pairs', '😀 \ud83d'],
  ['numbers', [0, -1.5, 1e300, Number.NaN, Number.POSITIVE_INFINITY]],
  ['a yes', true],
  ['null', null],
  ['texts', ['a', '', '<"\'&>\u0001']],
  ['an empty list', []],
  ['an empty object', {}],
  ['mixed items', [1, 'a', null, [true]]],
  ['objects', [{ x: 1, 'a"b': 'c\r' }, { x: null }]],
  ['nested objects', { a: { b: [{ c: '\u0000' }] }, d: 2 }],
])('%s reads back equal, as XML and as HTML', (_, value) => {
  const component = new QZ_Rectangle2();
  // The property name holds quotes itself, so the escaping of the attribute is checked along with
  // that of the value.
  component.e2xml.setProperty('value "1"', value);
  const saved = component.e2xml.formXML();
  // The same text goes through `parseMarkup` and through the HTML parser, which has its own rules
  // for references and white space. Neither may change the value.
  const elements = [parseMarkup(saved).firstElementChild, new DOMParser().parseFromString(saved, 'text/html').body.firstElementChild];
  for (const element of elements) {
    const copy = new QZ_Rectangle2();
    copy.e2xml.applySettings(element as Element);
    expect(copy.e2xml.settings.properties['value "1"']).toEqual(value);
    expect(copy.e2xml.formXML()).toBe(saved);
  }
  // None of these values may fall back on the type `JSON`, which `readText` in
  // `property-element.ts` still accepts.
  expect(saved).not.toContain('JSON');
});

const saved = (components: string, more = '') =>
  `<component type="Page" eid="page" w="800" h="600" sizeType="a4"><settings><own></own></settings><children>${components}</children>${more}</component>`;

test('a page writes back what it does not understand, and the rest still loads', async () => {
  // Only the start tag: the end tag follows in the call of `loadPage`, after the settings and an
  // `extra` element.
  const unknown =
    '<component type="QZ_Unheard" eid="u" cid="u" x="1" y="2" w="3" h="4" angle="5" locked="true" groupid="g" Later="&lt;1&gt;">';
  const settings =
    '<settings><property name="wings" type="Feather">7</property><property name="hue" type="Number">red</property></settings>';
  const page = Object.assign(new QZ_Page(), { eid: 'page' });
  const group = '<qzgroup id="g" parent=""></qzgroup>';
  // The rectangle comes without ids, place or size. It gets an `eid` that begins with that of the
  // page, x 0 and width 100.
  await loadPage(page, saved(`${unknown}${settings}<extra a="1"></extra></component><component type="QZ_Rectangle2"></component>`, group));
  expect(page.childComponents.data.map(({ NAME, eid, x, width }) => [NAME, eid, x, width])).toEqual([
    ['QZ_Unheard', 'u', 1, 3],
    ['QZ_Rectangle2', 'page-1', 0, 100],
  ]);
  const written = page.formXML();
  // All of these stood in the input letter for letter, such as the capital in `Later` and the word
  // `red` under the type `Number`.
  for (const part of [
    'sizeType="a4"',
    '<own></own>',
    'Later="&lt;1&gt;"',
    'type="Feather">7<',
    'type="Number">red<',
    '<extra a="1"></extra>',
    group,
  ]) {
    expect(written).toContain(part);
  }
  // The page needs the same `eid` as before, because the generated id `page-1` begins with it.
  const again = Object.assign(new QZ_Page(), { eid: 'page' });
  await loadPage(again, written);
  expect(again.formXML()).toBe(written);
});

// The value comes out in the kind that the property has, whatever type it was stored with: "20" as
// `String` gives the number 20, and "7" as `Number` gives the text '7'. What an object lacks is
// filled in, such as the height of 100 in `esize`. Where the text cannot be used, the component
// has its usual value, and `isKept` says that the stored markup is written back unchanged.
test.each([
  { name: 'fontSize', type: 'String', text: '20', value: 20 },
  { name: 'text', type: 'Number', text: '7', value: '7' },
  { name: 'borderShow', type: 'String', text: 'false', value: false },
  { name: 'borderWidth', type: 'Array', text: '<array type="String"><val>1</val><val>2</val></array>', value: [1, 2] },
  { name: 'esize', type: 'Object', text: '<obj><prop name="width" type="String">7</prop></obj>', value: { width: 7, height: 100 } },
  { name: 'fontSize', type: 'number', text: '20', value: 20 },
  { name: 'fontType', type: 'String', text: 'Open Sans', value: 'opensans' },
  { name: 'rows', type: 'JSON', text: '[[1],{"a":[]}]', value: [[1], { a: [] }] },
  { name: 'fontSize', type: 'String', text: 'large', value: 14, isKept: true },
  { name: 'fillColors', type: 'String', text: 'red', value: ['#FFFFFF', '#FFFFFF'], isKept: true },
  { name: 'ecoordinates', type: 'String', text: 'far away', value: { x: 5, y: 0 }, isKept: true },
  { name: '__proto__', type: 'Object', text: '<obj><prop name="text" type="String">x</prop></obj>', value: Object.prototype, isKept: true },
])('$name, stored as $type "$text", is $value', ({ name, type, text, value, isKept = false }) => {
  const component = new QZ_Rectangle2();
  const stored = `<property name="${name}" type="${type}">${text}</property>`;
  // The x of 5 turns up again in the row of `ecoordinates`, whose own text cannot be read.
  component.e2xml.applySettings(parseMarkup(`<component x="5"><settings>${stored}</settings></component>`).firstElementChild as Element);
  // For `__proto__` this looks up the prototype: `Object.prototype` shows that the stored object
  // has not taken its place.
  expect(Reflect.get(component.e2xml.settings.properties, name)).toEqual(value);
  expect(component.e2xml.formXML().includes(stored)).toBe(isKept);
});

test('only what a new component has anyway is left out of a text before it is read', async () => {
  const first = new QZ_Rectangle2();
  // `HIDE` is taken out so that the only one in the rectangle lies inside `later`, where it is no
  // property of the component. The text `</settings>` would mislead a search for the end of the
  // settings if it were not escaped.
  const { HIDE: _, ...older } = { ...first.defaults, textAlign: 'left', text: '</settings>', fontSize: 20 };
  const properties = Object.entries(older).map(([name, value]) => writeProperty(name, value));
  const hidden = writeProperty('HIDE', false);
  const rectangle = `<component type="QZ_Rectangle2" eid="a" cid="a"><settings>${properties.join('')}<later>${hidden}</later></settings></component>`;
  const page = new QZ_Page();
  // What a new `QZ_Unheard` would have is not known, so its `HIDE` must stay in the text, though
  // it is the same markup.
  await loadPage(page, saved(`${rectangle}<component type="QZ_Unheard" eid="b" cid="b"><settings>${hidden}</settings></component>`));
  const [known, unknown] = page.childComponents.data.map(({ e2xml }) => e2xml);
  expect(known?.settings.properties).toMatchObject({ ...older, esize: first.esize, HIDE: false });
  expect([known?.formXML().includes(`<later>${hidden}</later>`), unknown?.formXML().includes(hidden)]).toEqual([true, true]);
});

test('an empty property that is written in one tag takes nothing from the next component', async () => {
  const centred = writeProperty('text', 'Title') + writeProperty('textAlign', 'center');
  // An HTML parser ignores the slash in a tag it does not know. The property would stay open and
  // take in the second component with its title.
  const stored = `<component type="QZ_Rectangle2" eid="a" cid="a"><settings><property name="text" type="String"/></settings></component>
    <component type="QZ_Text" eid="b" cid="b"><settings>${centred}</settings></component>`;
  const page = new QZ_Page();
  await loadPage(page, saved(stored));
  expect(page.getComponentByCID('b')?.e2xml.settings.properties).toMatchObject({ text: 'Title', textAlign: 'center' });
});

test('what only this editor knows of a component is stored while it says something, and beside what all know', () => {
  // Writes a component with the given values, reads the text into a new one of the same class, and
  // expects the same text and values from that. The text is returned for further checks.
  const stored = (component: QZ_Component, values: object = {}) => {
    const text = Object.assign(component, values).e2xml.formXML();
    const copy = new (component.constructor as new () => QZ_Component)();
    copy.e2xml.applySettings(parseMarkup(text).firstElementChild as Element);
    expect(copy.e2xml.formXML()).toBe(text);
    expect(copy).toMatchObject(values);
    return text;
  };
  expect(stored(new QZ_Text())).not.toMatch(/wordsWidth|cssJson/);
  expect(stored(new QZ_Text(), { cssJson: '{"text_css":{"color":"red"}}' })).toContain('cssJson');
  expect(stored(new QZ_Text(), { wordsWidth: 33, esize: { width: 33, height: 24 } })).toContain('wordsWidth');
  for (const Shape of [QZ_Rhombus, QZ_Triangle2]) {
    // Without a text, a shape stores no text or font properties. A font size that was changed is
    // stored all the same, and once there is a text the font size goes with it, even when nobody
    // has set it.
    expect(stored(new Shape())).not.toMatch(/name="(?:text|font)/);
    expect(stored(new Shape(), { fontSize: 40 })).toMatch(/name="fontSize"/);
    expect(stored(new Shape(), { text: 'Yes?' })).toMatch(/name="text".*name="fontSize"/);
  }
  // The property says `normal`, yet the copy made in `stored` has '300' again: the exact weight is
  // stored besides.
  const light = stored(new QZ_Text(), { fontWeight: '300' });
  expect(light).toMatch(/name="fontWeight"[^>]*>normal</);
  // Somebody has made it bold who knows no other weight.
  const copy = new QZ_Text();
  // Only the property is changed here, not the exact weight stored beside it. As the two no longer
  // agree, the property wins.
  copy.e2xml.applySettings(parseMarkup(light.replace('>normal</property>', '>bold</property>')).firstElementChild as Element);
  expect(copy.fontWeight).toBe('bold');
});

test('a page that is no markup at all is refused, so that no save replaces it', async () => {
  await expect(loadPage(new QZ_Page(), '{"encrypted":1}')).rejects.toThrow('cannot be read');
});

test('a broken property stays until it gets another value', () => {
  const component = new QZ_Rectangle2();
  const broken = '<property name="fontSize" type="Number">large</property>';
  component.e2xml.applySettings(parseMarkup(`<component><settings>${broken}</settings></component>`).firstElementChild as Element);
  expect([component.fontSize, component.e2xml.formXML().includes(broken)]).toEqual([14, true]);
  // Giving the property a value ends the keeping: the number takes the place of the broken text,
  // so that there are not two of the same name.
  component.fontSize = 20;
  expect(component.e2xml.formXML()).toContain('<property name="fontSize" type="Number">20</property>');
  expect(component.e2xml.formXML()).not.toContain('large');
});

test('components with the same id load all, each under an id of its own, the same in every window', async () => {
  // The first keeps its ids, and the others get their number among the twins as an ending: `a-2`
  // and `b-2`, then `a-3` and `b-3`. Random endings would differ from window to window.
  const twins = '<component type="QZ_Rectangle2" eid="a" cid="b"></component>'.repeat(3);
  const page = Object.assign(new QZ_Page(), { eid: 'page' });
  await loadPage(page, saved(twins));
  expect(page.childComponents.data.map(({ eid, cid }) => eid + cid)).toEqual(['ab', 'a-2b-2', 'a-3b-3']);
});

test.each(['<library version="1.0">', '<component type="Page" w="100">', ''])('components load from within "%s"', async (start) => {
  const page = new QZ_Page();
  // The end tag is made from the start tag: `<library version="1.0">` gives `</library>`, and an
  // empty start gives an empty end.
  await loadPage(page, `${start}<component type="QZ_Rectangle2" eid="a" cid="a"></component>${start.replace(/<(\w+).*/, '</$1>')}`);
  expect(page.getComponentByCID('a')?.NAME).toBe('QZ_Rectangle2');
});

test('what is closed in its own tag holds nothing of what follows', async () => {
  const page = new QZ_Page();
  // The `<br>` without an end makes this no valid XML, and by the rules of HTML the circle would
  // lie inside the rectangle. Two components and one group show that the slashes have counted.
  await loadPage(
    page,
    saved(
      '<component type="QZ_Rectangle2" eid="a" cid="a" groupid="g"/><component type="QZ_Circle" eid="b" cid="b"/>',
      '<qzgroup id="g"/><br>',
    ),
  );
  expect([page.childComponents.size(), page.groupManager.groups.length]).toEqual([2, 1]);
});

test('a text that is no XML still loads', async () => {
  const page = new QZ_Page();
  // XML knows neither a `<br>` without an end nor `&nbsp;`. The elements in the property have to
  // become its text again, tags included.
  const markup = '<property name="text" type="String"><b>bold</b><br>&nbsp;</property>';
  await loadPage(page, saved(`<component type="QZ_Rectangle2" eid="a" cid="a" startx="1"><settings>${markup}</settings></component>`));
  expect(page.childComponents.getItemAt(0)?.e2xml.settings.properties.text).toBe('<b>bold</b><br>&nbsp;');
});

test.each([
  { _: 'one after another', more: '' },
  { _: 'also where one lies in another', more: '<held><component type="QZ_Text" eid="in"></component><component></component></held>' },
])('a large page comes as a whole, with its groups, $_', async ({ more }) => {
  // More than two portions of 500: cut by `inPortions`, these would be 500, 500 and 300
  // components, the last with the page around them.
  const ids = Array.from({ length: 1300 }, (_, index) => `r${index}`);
  // `r499` is the last of the first 500, so in the second case the nested components lie right
  // where a cut would fall.
  const text = (id: string) =>
    `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" groupid="g"><settings></settings>${id === 'r499' ? more : ''}</component>`;
  const page = Object.assign(new QZ_Page(), { eid: 'page' });
  const loading = loadPage(page, saved(ids.map(text).join(''), '<qzgroup id="g" name="All"></qzgroup><later></later>'));
  const sizes = new Set<number>();
  // Notes the number of components whenever loading lets a timer run. Only 0 and all 1300 are
  // right; a number between them would be a page shown half loaded.
  const watching = setInterval(() => sizes.add(page.childComponents.size()));
  await loading;
  clearInterval(watching);
  expect([...sizes].filter((size) => size > 0 && size < ids.length)).toEqual([]);
  // The nested `QZ_Text` with the id `in` is not among them: it stays in the markup of `r499`,
  // which is looked for below.
  expect(page.childComponents.data.map(({ eid }) => eid)).toEqual(ids);
  expect([page.groupManager.groups[0]?.groupname, page.width]).toEqual(['All', 800]);
  const written = page.formXML();
  // In the first case `more` is empty, which any text contains.
  for (const part of ['<own></own>', '<later></later>', more]) expect(written).toContain(part);
});
