/*
 * Puts the classes behind `kindNames` through the same checks: place on the page, saving and
 * loading, growing with larger letters, the short form for the AI, and stored numbers that are
 * none. Most tests make fresh components, set values through properties or directly in `e2xml`,
 * pass them through a writer and its reader, and compare both ends. The last two compare what
 * components offer to generate with what the AI can make, and that with the icons. A name added to
 * `kindNames` is covered without a change here.
 */
import { beforeEach, expect, test } from 'vitest';
import icons from '#common/icons.json';
import { classesOf, madeNames, thingOf } from '#contract/ai/things.ts';
import { compressForAI, decompressFromAI } from '../../model/compact-form.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
import { QZ_Text } from '../shapes/QZ_Text.ts';
import { growTogether } from './fitting-size.ts';
import type { Generated } from './GeneratingToolbar.ts';
import { kindNames, loadKind } from './kinds.ts';

// What holds for every kind is tested here: they are most of the editor, and each test file that needs them all loads them anew.

beforeEach(() => {
  // A page left by an earlier test would otherwise stay in the layout that the next one measures.
  document.body.innerHTML = '';
  Object.assign(globalThis, { qz_main: {} });
});

test.each(kindNames)('%s stands on the page at its place, and no field of its class hides a stored property', async (name) => {
  const { Component } = await loadKind(name);
  const component = Object.assign(new Component(), { eid: 'a', cid: 'a', x: 30, y: 40 });
  const page = new QZ_Page();
  page.addComponent(component);
  document.body.append(page.element);
  const { x, y } = component.element.getBoundingClientRect();
  // The page need not begin at the window's corner, so the place is taken relative to its own
  // rectangle.
  const origin = page.element.getBoundingClientRect();
  expect([x - origin.x, y - origin.y]).toEqual([30, 40]);
  // `Object.keys` lists what the instance itself has. A class field named like a stored property
  // would appear there and hide the accessor that reads the stored value.
  expect(Object.keys(component).filter((field) => field in component.defaults)).toEqual([]);
});

test.each(kindNames)('%s looks the same after it was saved and opened again', async (name) => {
  const { Component } = await loadKind(name);
  const [first, page] = [Object.assign(new Component(), { eid: 'a', cid: 'a' }), new QZ_Page()];
  const values = { esize: { width: 200, height: 100 }, text: '<b>Text</b>', fillColors: ['#112233', '#445566'], fillAlpha: 0.5, seed: 7 };
  // `in` also finds inherited accessors, so a kind gets just those values it has a property for.
  for (const [property, value] of Object.entries(values)) if (property in first) Reflect.set(first, property, value);
  new QZ_Page().addComponent(first);
  const stored = first.e2xml.formXML();
  await loadPage(page, stored);
  const copy = page.getComponentByCID('a');
  // The drawing and the stored text are both compared: a value could get lost on loading without
  // changing the drawing.
  expect([copy?.element.innerHTML, copy?.e2xml.formXML()]).toEqual([first.element.innerHTML, stored]);
});

test('what follows its words gets the same room for larger letters among others as alone', async () => {
  const page = new QZ_Page();
  document.body.append(page.element);
  const classes = (await Promise.all(kindNames.map(loadKind))).map(({ Component }) => Component);
  const make = (copy: string) =>
    classes.flatMap((Component, index) => {
      const component = Object.assign(new Component(), { angle: 30 });
      if (!component.followText) return [];
      page.addComponent(Object.assign(component, { eid: copy + index, cid: copy + index }));
      // The words are hugged at their first size; the larger letters come afterwards, so there is
      // room missing that `growTogether` has to find.
      if (component instanceof QZ_Text) component.hugWords();
      return Object.assign(component, { fontSize: 70, lacksRoom: 'fontSize' });
    });
  // Both sets hold the same classes in the same order with the same starting values, so their
  // places can be compared one by one.
  const [alone, among] = [make('a'), make('b')];
  const places = (components: typeof alone) => components.map(({ NAME, x, y, width, height }) => [NAME, x, y, width, height].join(' '));
  const before = places(alone);
  for (const component of alone) growTogether([component]);
  growTogether(among);
  expect(places(among)).toEqual(places(alone));
  // If nothing grew at all, the comparison above would hold as well. Hence at least eleven places
  // must differ from those before.
  expect(places(alone).filter((place) => !before.includes(place)).length).toBeGreaterThan(10);
});

/** Another value of the same form. */
const other = (value: unknown): unknown => {
  // So 5 becomes 6, true becomes false and [1, 2] becomes [2, 2], as only the first item of an
  // array changes. Texts and plain objects come back as they are.
  if (typeof value === 'number') return value + 1;
  if (typeof value === 'boolean') return !value;
  return Array.isArray(value) ? value.map((item, index) => (index === 0 ? other(item) : item)) : value;
};

test.each(kindNames)('%s comes back from its short form as it was', async (name) => {
  const { Component } = await loadKind(name);
  const [given, made] = [new Component(), new Component()];
  const derived = given.derived?.() ?? {};
  const changed = Object.entries(given.defaults).filter(([key]) => !['ecoordinates', 'esize', 'checkIsArrowDirectionProper'].includes(key));
  // Written past the setters, so that no setter adjusts another property. Derived values are left
  // out here and made equal on both sides below.
  for (const [key, value] of changed) if (!(key in derived)) given.e2xml.settings.properties[key] = other(value);
  Object.assign(given.e2xml.settings.properties, { isGoogleFontUsed: undefined });
  given.moveBy(300, 200);
  // The same origin goes into packing and unpacking; with two different ones the component would
  // come back shifted.
  const [record] = compressForAI([given], { x: 50, y: 70 }).c;
  // The trip through JSON keeps only what survives as text, so a value that lives on merely as a
  // shared object or as `undefined` cannot help the copy.
  decompressFromAI(JSON.parse(JSON.stringify(record)), made, { x: 50, y: 70 });
  // What is blanked here is the same on both sides, and so takes no part in the comparison.
  const stored = ({ e2xml }: typeof given) => ({
    ...e2xml.settings.properties,
    ...derived,
    wayPoints: '',
    startComp: '',
    endComp: '',
    isGoogleFontUsed: false,
  });
  expect(stored(made)).toEqual(stored(given));
});

/** The values with a text in the place of each number. */
const withText = (value: unknown, text: string): unknown => {
  // The form stays and only numbers turn to text: with "NaN", `{ a: [1, 2] }` becomes `{ a:
  // ['NaN', 'NaN'] }`.
  if (typeof value === 'number') return text;
  if (Array.isArray(value)) return value.map((item) => withText(item, text));
  if (typeof value !== 'object' || !value) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, withText(item, text)]));
};

/**
 * NaN and the infinities are of type `number`, while the text "NaN" is not. So this finds a value
 * only if reading has turned the text into such a number.
 */
const hasOddNumber = (value: unknown): boolean =>
  typeof value === 'number'
    ? !Number.isFinite(value)
    : typeof value === 'object' && value !== null && Object.values(value).some(hasOddNumber);

// `-1e999` looks like an ordinary number but is beyond the range of a double, and `Number` makes
// `-Infinity` of it.
test.each(['NaN', 'Infinity', '-1e999'])('a stored "%s" is no number for any kind of component', async (text) => {
  const odd: string[] = [];
  for (const name of kindNames) {
    const { Component } = await loadKind(name);
    const written = new Component();
    for (const [key, first] of Object.entries(written.defaults)) written.e2xml.settings.properties[key] = withText(first, text);
    const read = new Component();
    const size = { w: text, h: text, x: text, angle: text };
    const attributes = Object.entries(size).map(([key, value]) => ` ${key}="${value}"`);
    // An attribute may stand only once in a tag, so the written ones go before the odd ones are
    // put in.
    const stored = written.e2xml
      .formXML()
      .replace(/ (?:w|h|x|angle)="[^"]*"/g, '')
      .replace('<component', `<component${attributes.join('')}`);
    read.e2xml.applySettings(parseMarkup(stored).firstElementChild as Element);
    // Collected instead of checked at once, so that a failure names each kind and property
    // concerned.
    for (const [key, value] of Object.entries(read.e2xml.settings.properties)) if (hasOddNumber(value)) odd.push(`${name} ${key}`);
  }
  expect(odd).toEqual([]);
});

// The width of 1e12 is cut to 100000 while the height of 40 stays. The document keeps 130000,
// which is above that bound.
test.each([
  ['QZ_SketchButtonBar', { w: '1e12', h: '40' }, [100_000, 40]],
  ['QZ_Document_ID', { w: '600', h: '130000' }, [600, 130_000]],
])('a stored %s is no larger than a window can draw, and a document as long as it is', async (name, { w, h }, size) => {
  const { Component } = await loadKind(name);
  const read = new Component();
  const stored = `<component type="${name}" eid="a" cid="a" w="${w}" h="${h}"><settings></settings></component>`;
  read.e2xml.applySettings(parseMarkup(stored).firstElementChild as Element);
  expect([read.width, read.height]).toEqual(size);
});

// Another test sees to it that each of these has a writer.
test('the AI can make all that components offer to generate', async () => {
  const known = new Set<string>(madeNames.flatMap(classesOf));
  const offered: string[] = [];
  for (const name of kindNames) {
    const { generating } = new (await loadKind(name)).Component() as Partial<Generated>;
    // Kinds that are only converted into something else offer nothing new to generate, and are not
    // asked for.
    if (generating && !generating.onlyConverts) offered.push(name);
  }
  // With an empty list the next check would pass without having compared anything.
  expect(offered).toContain('QZ_Kanban_ID');
  expect(offered.filter((name) => !known.has(name))).toEqual([]);
});

test('whatever the AI can make has an icon that ships', () => {
  expect(madeNames.filter((name) => !(thingOf(name).icon in icons))).toEqual([]);
});
