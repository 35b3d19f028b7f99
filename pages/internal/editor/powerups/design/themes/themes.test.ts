/*
 * Checks the themes from the colour up to the page: which role a colour has, what lies behind an
 * element, what a theme may change, and whether words can still be read after it. Elements are
 * built through the same cleaning that documents get, then given to the section builders, and a
 * theme is picked by its name or place. Some tests apply themes to a whole document or compare the
 * small tiles drawn for them.
 */
import { array, assert, constantFrom, integer, property, record } from 'fast-check';
import { expect, test } from 'vitest';
import { cleanDoc, cleanEl, type DesignElement, designChanges, type ElementOf, pageOf } from '#contract/powerups/design.ts';
import { kinds, sectionsFor } from './kinds.ts';
import { sectionsOn } from './on-page.ts';
import { PALETTES, paint, roleOf } from './palettes.ts';
import { backdropOf, leastContrast } from './reading.ts';
import { signature, tile } from './tile.ts';
import { fontSetThemes, type ThemeSection } from './toolkit.ts';
import { walkColors } from './walk-colors.ts';

/**
 * Elements share one box unless told otherwise, so what is made later and listed later lies right
 * on top. Two in one selection need ids of their own.
 */
const make = (fields: object): DesignElement => cleanEl({ id: 'a', x: 10, y: 20, w: 200, h: 100, ...fields }) as DesignElement;
/**
 * The first theme of that name in any section, with the keys its section owns; undefined if there
 * is none, which some tests expect.
 */
const named = (sections: readonly ThemeSection[], name: string) =>
  sections.flatMap(({ owns, themes }) => themes.filter((theme) => theme.name === name).map(({ els }) => ({ owns, els })))[0];

const element = record({
  type: constantFrom('text', 'shape', 'image', 'icon', 'line', 'chart'),
  text: constantFrom('Sale', 'Come and see us\non Sunday'),
  size: constantFrom(12, 40, 64),
  weight: constantFrom(300, 900),
  color: constantFrom('#111111', '#c2410c', '#ffffff'),
  fill: constantFrom('#fde68a', 'none', '#1c7ce2'),
  stroke: constantFrom(undefined, '#111111'),
  x: integer({ min: 0, max: 300 }),
  y: integer({ min: 0, max: 300 }),
});

test('themes of two sections come to the same in either order, and change nothing but what is theirs and the height of a text', () => {
  // The remainder turns any number into a section and a theme that exist, so with a single section
  // the second pick falls on the first again. Without sections the elements come back unchanged.
  const wear = (els: readonly DesignElement[], section: number, theme: number) => {
    const sections = sectionsFor(els);
    const chosen = sections[section % sections.length];
    return { owns: chosen?.owns ?? [], els: chosen?.themes[theme % chosen.themes.length]?.els ?? els };
  };
  const run = property(
    array(element, { minLength: 1, maxLength: 4 }),
    array(integer({ min: 0, max: 40 }), { minLength: 2, maxLength: 2 }),
    (given, [one = 0, other = 0]) => {
      // The fourth element is locked, and all have names, so a theme that touched either would
      // show up in the comparison below.
      const els = given.map((each, index) => make({ ...each, id: `e${index}`, name: `Layer ${index}`, lock: index === 3 || undefined }));
      const first = wear(els, 0, one);
      for (const [index, before] of els.entries()) {
        const after = first.els[index] as DesignElement;
        // Keys of both sides are needed, as a theme may add a key as well as drop one.
        const changed = new Set([...Object.keys(before), ...Object.keys(after)]);
        for (const key of [...first.owns, ...(before.type === 'text' ? ['h', 'y'] : [])]) changed.delete(key);
        for (const key of changed) expect(Reflect.get(after, key), key).toEqual(Reflect.get(before, key));
      }
      const second = wear(els, 1, other);
      // With its height a text may come onto a shape or leave it, and there are other themes for both then.
      const [kind, ...others] = [els, first.els, second.els].map((worn) =>
        String(sectionsFor(worn).flatMap(({ id, themes }) => [id, themes.length])),
      );
      // Both orders are compared only if neither theme changed which sections there are or how
      // many themes each has, since otherwise the same number would pick another theme.
      if (sectionsFor(els).length > 1 && others.every((each) => each === kind))
        expect(wear(first.els, 1, other).els).toEqual(wear(second.els, 0, one).els);
    },
  );
  // The fixed seed gives the same 150 cases on each run.
  assert(run, { numRuns: 150, seed: 1 });
});

test('a frame and a colour go together on a picture that was moved meanwhile, and stay out of a locked one', () => {
  const picture = make({ type: 'image', src: 'https://quazel.example/a.png', g: 'g', name: 'Photo' });
  const document = cleanDoc({ pages: [{ els: [picture, { ...picture, id: 'b', lock: true }] }] });
  // The themes are made from the picture as it was at first, at x 10. Only the owned keys are
  // sent, so its later place at x 500 has to survive.
  const wear = (name: string) => {
    const { owns = [], els = [] } = named(kinds.image([picture]), name) ?? {};
    // An owned key that the themed element lacks is sent as undefined, so a theme can take a frame
    // away as well as bring one.
    const own = Object.fromEntries(owns.map((key) => [key, Reflect.get(els[0] as object, key)]));
    designChanges.applyTheme(document, {
      els: [
        { id: 'a', ...own },
        { id: 'b', ...own },
      ],
    });
    return pageOf(document)?.els;
  };
  // The order matters, as each call changes the same document: the stroke is checked after a
  // second frame, and the filter has to outlast the plain frame that comes last.
  wear('Polaroid');
  designChanges.reshape(document, { things: [{ id: 'a', x: 500, y: 20, width: 200, height: 100, angle: 0, scale: 1 }] });
  wear('Circle');
  const [worn, locked] = wear('Noir') ?? [];
  expect(worn).toMatchObject({ x: 500, g: 'g', name: 'Photo', mask: 'ellipse', filter: 'noir' });
  expect(worn).not.toHaveProperty('stroke');
  expect(locked).not.toHaveProperty('filter');
  expect(wear('Plain')?.[0]).toMatchObject({ filter: 'noir' });
  expect(wear('Plain')?.[0]).not.toHaveProperty('mask');
});

test('of several texts the large ones get the face of headings, and a body text is bold at most', () => {
  const texts = [64, 52, 20].map((size, index) => make({ id: `t${index}`, type: 'text', text: 'Words', size, weight: 900 }));
  const fonts = (els: readonly DesignElement[]) =>
    fontSetThemes(els)[1]?.els.map((each) => [Reflect.get(each, 'font'), Reflect.get(each, 'weight')]);
  expect(fonts(texts)).toEqual([
    ['Playfair Display', 700],
    ['Playfair Display', 700],
    ['Lora', 700],
  ]);
  // A lone text of size 12 gets the heading face, while the 20 beside larger ones got the body
  // face, so size alone does not decide.
  expect(fonts([make({ type: 'text', text: 'Words', size: 12, weight: 300 })])).toEqual([['Playfair Display', 700]]);
});

// The greys fall on either side of the limits: #f0f0f0 has a lightness of 0.94 and is soft,
// #fafafa has 0.98 and is paper. The 7 only shows that the answer of the callback is passed on.
test.each([
  ['#fafafa', 'paper'],
  ['#f0f0f0', 'soft'],
  ['#787878', 'muted'],
  ['#212121', 'ink'],
  ['#ff0000', { accent: 7 }],
  ['#fff0f3', { tint: 7 }],
  ['#1a0000', 'ink'],
  ['none', undefined],
])('%s is for %o', (color, role) => {
  expect(roleOf(color, () => 7)).toEqual(role);
});

test('a role is painted in the colours of the palette, from the first again after the last', () => {
  // The first palette has four accents, so index 5 comes round to index 1.
  const [palette] = PALETTES as [(typeof PALETTES)[number]];
  expect([paint({ accent: 5 }, palette), paint('soft', palette), paint(undefined, palette)]).toEqual([
    palette.accents[1],
    palette.soft,
    undefined,
  ]);
});

// Both charts start with one colour. The bars keep to one, but the pie gets four although it has a
// single part.
test.each([
  { chart: { kind: 'bar', colors: ['#ff0000'] }, count: 1 },
  { chart: { kind: 'pie', colors: ['#ff0000'] }, count: 4 },
])('a chart with $chart takes $count colours of a palette, and none is dark', ({ chart, count }) => {
  const [colors] = kinds.chart([make({ type: 'chart', ...chart, data: [{ label: 'a', value: 1 }] })]);
  expect(colors?.themes[0]?.els[0]).toHaveProperty('colors.length', count);
  expect(colors?.themes.map(({ name }) => name)).toEqual(PALETTES.filter(({ dark }) => !dark).map(({ name }) => name));
});

test('a mixed selection takes its charts along, and dark colours only with a ground of its own', () => {
  const chart = make({ type: 'chart', kind: 'pie', data: [{ label: 'a', value: 1 }] });
  const text = make({ id: 'b', type: 'text', text: 'Sales' });
  const ground = make({ id: 'c', type: 'shape', x: 0, y: 0, w: 400, h: 400, fill: '#fde68a' });
  const [dark] = PALETTES.filter((palette) => palette.dark) as [(typeof PALETTES)[number]];
  for (const els of [[chart, text], [make({ type: 'icon', icon: 'star' })]]) expect(named(sectionsFor(els), dark.name)).toBeUndefined();
  // The ground comes first in the selection, so the chart is at index 1.
  expect(named(sectionsFor([ground, chart, text]), dark.name)?.els[1]).toMatchObject({ colors: dark.accents, color: dark.muted });
});

test('pale boxes stay pale in other colours, and their words dark', () => {
  // The last two digits are the opacity, 34 of 255 or about 0.13. They have to be kept when the
  // colour before them changes.
  const box = make({ type: 'shape', fill: '#c2410c22', w: 300 });
  const els = [box, { ...box, id: 'b', x: 400 }, make({ id: 'c', type: 'text', text: 'Goals', color: '#1f2937' })];
  const [first, , words] = named(sectionsFor(els), 'Sea')?.els ?? [];
  expect([Reflect.get(first ?? {}, 'fill'), Reflect.get(words ?? {}, 'color')]).toEqual(['#0b6e9922', '#111111']);
});

test.each(['#111827', '#1c7ce2', '#ffffff', '#fde68a'])('no theme makes words vanish on a page in %s', (bg) => {
  const title = make({ type: 'text', text: 'Sale', size: 90, color: '#ffffff' });
  const page = { id: 'p', w: 1080, h: 1080, bg, els: [title] };
  const [, colors] = sectionsOn(page, [title]);
  const contrasts = colors?.themes.map(({ els }) => leastContrast(Reflect.get(els[0] ?? {}, 'color'), [bg])) ?? [];
  // The smallest of an empty list is Infinity, which would pass the next check, so there must be
  // themes to judge.
  expect(contrasts.length).toBeGreaterThan(5);
  // At size 90 the title counts as large, for which a contrast of 3 is enough.
  expect(Math.min(...contrasts)).toBeGreaterThanOrEqual(3);
});

/** What one sees of letters, and on what. */
function seenOf(text: ElementOf<'text'>, page: string): [letters: string, ground: string] {
  // Hollow letters are seen by their edge alone, and a plate hides the page behind them.
  return [text.hollow ? (text.stroke?.color ?? '') : text.color, text.bg?.color ?? page];
}

test.each(['#111827', '#ffffff', '#fde68a'])('no effect hides words in any colour on a page in %s, nor the loss of their plate', (bg) => {
  for (const color of ['#ffffff', '#111111', '#fde047', '#1d4ed8'])
    for (const plate of [undefined, { color: '#0f172a', pad: 10, radius: 0 }]) {
      // The marked word brings the accent into play, which is held to the same contrast as the
      // letters.
      const title = make({ type: 'text', text: 'Sale ==now==', size: 90, color, bg: plate, accent: '#fbbf24' });
      const effects = sectionsOn({ id: 'p', w: 1080, h: 1080, bg, els: [title] }, [title]).find(({ id }) => id === 'th-style');
      expect(effects?.themes.length).toBeGreaterThan(5);
      for (const { name, els } of effects?.themes ?? []) {
        const [text] = els as [ElementOf<'text'>];
        const [letters, ground] = seenOf(text, bg);
        for (const shown of [letters, text.accent ?? ''])
          expect(leastContrast(shown, [ground]), `${name}, ${color}`).toBeGreaterThanOrEqual(3);
      }
    }
});

test('all that is called a colour belongs to letters and lines, and the stops of a gradient do not', () => {
  // The words themselves look like a colour. The comparison below is exact, so it would fail if
  // the walk reported them.
  const text = make({ type: 'text', text: '#ffffff', color: '#111', stroke: { color: '#222', w: 2 }, bg: { color: '#333', pad: 1 } });
  const seen: [string, boolean][] = [];
  const filled = { ...text, fill: { type: 'linear', angle: 0, stops: [{ o: 0, c: '#444' }] } };
  // The void drops the number that push returns, so the walk gets no new colour from the callback.
  walkColors(filled, (color, isText) => void seen.push([color, isText]));
  expect(Object.fromEntries(seen)).toEqual({ '#111': true, '#222': true, '#333': true, '#444': false });
});

// A shape counts as ground from an opacity of 0.6: black at 0.6 over white leaves 102 of 255,
// which is #666666, while at 0.5 it is passed over. A faint shape on a picture cannot be judged,
// but a solid one hides the picture.
test.each([
  { below: [{ fill: '#000000', op: 0.5 }], seen: ['#ffffff'] },
  { below: [{ fill: '#000000', op: 0.6 }], seen: ['#666666'] },
  { below: [{ fill: '#000000', hidden: true }], seen: ['#ffffff'] },
  { below: [{ fill: '#ff000080' }], seen: ['#ff7f7f'] },
  { below: [{ type: 'image' }], seen: undefined },
  { below: [{ type: 'image' }, { fill: '#00000022' }], seen: undefined },
  { below: [{ type: 'image' }, { fill: '#123456' }], seen: ['#123456'] },
])('behind a text on $below are $seen', ({ below, seen }) => {
  const els = [...below.map((each) => make({ type: 'shape', ...each })), make({ type: 'text', text: 'Words' })];
  expect(backdropOf({ els, bg: '#ffffff' }, els.length - 1)).toEqual(seen);
});

test.each([
  ['Hello big world', 'Hello'],
  ['We are here', 'We are'],
  [' ', 'Aa'],
  ['Donaudampfschifffahrt', 'Donaudampfschi'],
])('the tile of "%s" shows "%s"', (text, shown) => {
  const svg = tile({ els: [make({ type: 'text', text })] }, undefined, 70, 56, 't');
  // Parsing it as XML also shows that the markup is well formed, as an error would not give the
  // expected words.
  const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml');
  expect(parsed.documentElement.textContent).toBe(shown);
});

test('only another look draws the tiles anew', () => {
  const shape = make({ type: 'shape', fill: '#ff0000' });
  // Place, name, lock and group do not change how a shape looks, so they must not count.
  expect(signature([{ ...shape, x: 90, name: 'Card', lock: true, g: 'g' }])).toBe(signature([shape]));
  expect(signature([make({ type: 'shape', fill: '#00ff00' })])).not.toBe(signature([shape]));
});
