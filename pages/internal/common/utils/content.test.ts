/*
 * Checks when a component counts as blank, how asset ids in a design become addresses, and how
 * text is read from an element. The functions find the page through the global `qz_main`, so the
 * tests put a small page there, and an empty one before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { assetURL } from '../records/asset-addresses.ts';
import { type BoardComponent, extractComponentText, isComponentBlank, resolveProtoAssetURLs } from './content.ts';

const box = { x: 100, y: 100, width: 200, height: 100 };
const component = (fields: Partial<BoardComponent> & { data?: unknown } = {}): BoardComponent => ({
  NAME: 'QZ_Any',
  HIDE: false,
  defaults: {},
  element: document.createElement('div'),
  ...box,
  ...fields,
});
/**
 * The order is bottom first, so by default a later component lies above an earlier one.
 */
const openPage = (childComponents: BoardComponent[], stackOrder = childComponents) => {
  globalThis.qz_main = { editorController: { page: { childComponents, stackOrder } } } as unknown as QZ_Main;
};
const fail = () => {
  throw new Error('broken');
};

beforeEach(() => openPage([]));

/**
 * Times are cut out before values are compared, so `made` may differ while `items` may not.
 */
const seed = { items: ['a'], made: '2024-01-02T03:04:05.678Z' };
const stored = { STORE_EXPORT_DATA_PROP: 'data', defaults: { data: seed } };
/**
 * The one that fails to say is also a section with nothing on it: were the error passed over, it
 * would come out blank.
 */
const components = [
  { what: 'nothing', component: undefined, blank: false },
  { what: 'any other', component: component(), blank: false },
  { what: 'one that says so', component: component({ isBlankState: () => true }), blank: true },
  { what: 'one that fails to say', component: component({ isBlankState: fail, SECTION: true }), blank: false },
  { what: 'one made at another time', component: component({ ...stored, data: { ...seed, made: '2026-05-06T07:08:09Z' } }), blank: true },
  { what: 'one with other data', component: component({ ...stored, data: { ...seed, items: ['b'] } }), blank: false },
  {
    what: 'one with times in encoded text',
    component: component({ STORE_EXPORT_DATA_PROP: ['data'], defaults: { data: '' }, data: '2026-05-06T07%3A08%3A09.1Z' }),
    blank: true,
  },
  { what: 'a section without a page around it', component: component({ SECTION: true }), blank: true },
];

for (const { what, component, blank } of components) {
  test(`${what} is ${blank ? '' : 'not '}blank`, () => expect(isComponentBlank(component)).toBe(blank));
}

const section = component({ SECTION: true });
/**
 * The box spans 100 to 300 across. With the margin of five, 95 to 305 still fits, while a left
 * edge of 94 does not.
 */
const others = [
  { what: 'five pixels outside', other: component({ x: 95, width: 210 }), holds: true },
  { what: 'six pixels outside', other: component({ x: 94 }), holds: false },
  { what: 'hidden', other: component({ HIDE: true }), holds: false },
];

for (const { what, other, holds } of others) {
  test(`a section with a component ${what} is ${holds ? 'not ' : ''}blank`, () => {
    openPage([section, other]);
    expect(isComponentBlank(section)).toBe(!holds);
    // Now the other lies beneath the section, so it does not count, wherever its edges are.
    openPage([section, other], [other, section]);
    expect(isComponentBlank(section)).toBe(true);
  });
}

test('a design gets the addresses of its assets', () => {
  const inner = component({ getPrototypeAssets: () => [{ id: 'b', url: 'b.png' }, { id: 'c' }] });
  // The first component throws and is skipped, and the inner one is found through `children`.
  openPage([
    component({ getPrototypeAssets: fail }),
    component({ getPrototypeAssets: () => [{ id: 'a', url: 'old.png' }], children: [inner] }),
  ]);
  // Addresses from the frame are entered after those of the page, so "a.png" replaces "old.png".
  const frame = { children: [component({ getPrototypeAssets: () => [{ id: 'a', url: 'a.png' }] })] };
  const design = { one: 'a', two: [{ three: 'b' }, 'b'], four: 'c', five: '/svg/x.svg', six: 'shapes/y.svg', seven: '', eight: 'my svg/z' };
  // What stays as it was: texts directly in an array, an id without an address, and a library
  // folder that is not at the start of the text.
  expect(JSON.parse(resolveProtoAssetURLs(JSON.stringify(design), frame))).toEqual({
    ...design,
    one: 'a.png',
    two: [{ three: 'b.png' }, 'b'],
    five: assetURL.production('svg/x.svg'),
    six: assetURL.production('shapes/y.svg'),
  });
  // A design that cannot be parsed comes back unchanged.
  expect(resolveProtoAssetURLs('{broken', frame)).toBe('{broken');
});

test('what a component says', () => {
  const element = document.createElement('div');
  element.innerHTML = ' <b>One</b> &amp; two ';
  expect(extractComponentText({ element })).toBe('One & two');
});
