import { beforeAll, expect, test } from 'vitest';
import {
  cleanDoc,
  cleanEl,
  cleanPage,
  type DesignElement,
  type DesignPage,
  type ElementOf,
  encodeQr,
  TYPES,
} from '#contract/powerups/design.ts';
import { morphInto } from '#stage/morph.ts';
import { chartSvg } from './charts/chart.ts';
import { colPath } from './charts/parts.ts';
import { qrSvg } from './codes.ts';
import { newDrawing } from './drawing.ts';
import { elSvg } from './element.ts';
import { gridEls } from './grids.ts';
import { iconFor, setIcons } from './icons.ts';
import { imageFe } from './looks.ts';
import { mapFills, mapView } from './maps.ts';
import { shapeMarkup } from './outlines.ts';
import { pageInner, render } from './page.ts';
import { countries, countryAt, loadWorld, worldReady } from './world.ts';

const element = <Type extends DesignElement['type']>(type: Type, fields: object = {}) =>
  cleanEl({ id: 'a', type, ...fields }) as ElementOf<Type>;
const rect = (id: string, more: object = {}) => ({ id, type: 'shape', x: 0, y: 0, w: 100, h: 100, ...more });

/** The markup as the window has it. */
function parsed(markup: string): SVGSVGElement {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.innerHTML = markup;
  return svg;
}
const drawnIds = (svg: Element) => Array.from(svg.querySelectorAll<SVGElement>('[data-id]'), ({ dataset }) => dataset.id);
const drawPage = (page: DesignPage, options = {}) => parsed(pageInner(page, options));

test('a map waits for the outlines of the world, which are fetched once', async () => {
  const map = () => parsed(elSvg(element('map', { land: '#123456' }), newDrawing('d-'))).querySelector('rect[opacity="0.35"]');
  expect([worldReady(), map()?.getAttribute('fill')]).toEqual([false, '#123456']);
  await new Promise<void>(loadWorld);
  expect(map()).toBeNull();
});

test('nothing of a document becomes markup of the window', () => {
  const evil = `"'><script>parent.hacked = true</script><image href="x" onerror="parent.hacked = true"/>`;
  for (const [type, fields] of Object.entries(TYPES)) {
    // Not even where a value has come past the reader.
    const given = Object.fromEntries(Object.keys(fields).map((name) => [name, evil]));
    const numbers = { x: 0, y: 0, w: 10, h: 10, size: 10, sw: 1, lh: 1, vw: 1, vh: 1, n: 21, curve: 0, weight: 400 };
    const lists = {
      data: [{ label: evil, value: 1 }],
      rows: [[evil]],
      regions: [{ id: 'ES', color: evil }],
      focus: [evil],
      series: [evil],
      colors: [evil],
      widths: [1],
    };
    const objects = {
      bg: type === 'text' || type === 'icon' ? { color: evil, pad: 1, radius: 1 } : evil,
      stroke: type === 'text' ? { color: evil, w: 1 } : evil,
      echo: { x: 1, y: 1, color: evil },
      screen: {},
      adj: {},
    };
    const hostile = {
      ...given,
      ...numbers,
      ...lists,
      ...objects,
      id: evil,
      type,
      shadow: { x: 1, y: 1, blur: 1, op: 1, color: evil },
    } as unknown as DesignElement;
    const page = { ...cleanPage({ bg: '#fff' }), bg: evil, els: [hostile] };
    const svg = drawPage(page);
    expect([type, svg.querySelectorAll('script, [onerror]').length, svg.querySelectorAll('[data-id]').length]).toEqual([type, 0, 1]);
  }
});

test('drawing a page leaves the document as it is', () => {
  const document = cleanDoc({
    els: [
      rect('a'),
      rect('b', { x: 200 }),
      { type: 'line', from: 'a', to: 'b' },
      { type: 'line', from: 'a', to: 'gone' },
      { type: 'text', text: 'x' },
      { type: 'qr', data: 'x' },
    ],
  });
  const before = structuredClone(document);
  const svg = drawPage(document.pages[0] as DesignPage);
  expect(document).toEqual(before);
  // The page's line runs between the boxes, and its code has modules.
  expect(svg.querySelector('[data-id="p-0-2"] path')?.getAttribute('d')).toBe('M 104 50 L 196 50');
  expect(svg.querySelector('[data-id="p-0-5"] path')).not.toBeNull();
});

test('a page shows its elements from back to front, without those that are hidden or left out', () => {
  const page = cleanPage({ els: [rect('a'), rect('b', { hidden: true }), rect('c'), rect('d')] });
  expect(drawnIds(drawPage(page, { skip: new Set(['c']) }))).toEqual(['a', 'd']);
  const wrap = (each: DesignElement, draw: (each: DesignElement) => string) =>
    each.id === 'a' ? '' : draw({ ...each, id: `${each.id}2` });
  expect(drawnIds(drawPage(page, { wrap }))).toEqual(['c2', 'd2']);
});

test('two drawings in one document have no id in common', () => {
  const stops = ['#000', '#fff'];
  const els = [
    rect('a', { fill: { stops }, shadow: {} }),
    { type: 'image', id: 'b', src: 'data:image/png;base64,' },
    { type: 'map', id: 'c' },
    { type: 'text', id: 'd', text: 'arch', curve: 30, fill: { stops } },
  ];
  const page = cleanPage({ bg: { stops }, els });
  const ids = ['p', 'tshape'].flatMap((prefix) => Array.from(drawPage(page, { prefix }).querySelectorAll('[id]'), ({ id }) => id));
  expect([ids.length, new Set(ids).size]).toEqual([16, 16]);
});

test('a fine pattern on a large page has fewer marks, so that no window stands still', () => {
  const bg = { type: 'pattern', kind: 'paper', size: 4 };
  expect(pageInner(cleanPage({ w: 10_000, h: 10_000, bg })).length).toBeLessThan(500_000);
});

test('a whole drawing has its size, its title and its fonts', () => {
  const page = cleanPage({ w: 200, h: 100, els: [{ type: 'text', text: 'x', font: 'Anton' }, { type: 'chart' }] });
  const parse = (options: object) => new DOMParser().parseFromString(render(page, options), 'image/svg+xml').documentElement;
  const svg = parse({ scale: 1.503, title: 'A & B' });
  expect(['width', 'height', 'viewBox'].map((name) => svg.getAttribute(name))).toEqual(['301', '150', '0 0 200 100']);
  expect(svg.querySelector('title')?.textContent).toBe('A & B');
  const styles = (options: object) => Array.from(parse(options).querySelectorAll('style'), ({ textContent }) => textContent);
  expect(styles({})).toEqual(['Anton', 'Inter'].map((family) => expect.stringMatching(`^@import url\\("http.*family=${family}"\\);$`)));
  expect([styles({ fontLinks: false }), styles({ fontCss: '@font-face{src:url("data:")}' })]).toEqual([
    [],
    ['@font-face{src:url("data:")}'],
  ]);
});

test.each([
  [
    'a radius is at most half the shorter side',
    shapeMarkup('rect', 1, 2, 30, 20, 99),
    '<rect x="1" y="2" width="30" height="20" rx="10"/>',
  ],
  ['a square corner has none', shapeMarkup('rect', 0, 0, 30, 20, 0), '<rect x="0" y="0" width="30" height="20"/>'],
  ['a kind that is not known is a rectangle', shapeMarkup('toString', 0, 0, 30, 20), '<rect x="0" y="0" width="30" height="20"/>'],
  ['a picture without changes has no steps', imageFe({ w: 9, h: 9, adj: { b: 0, c: 0 } }), ''],
  ['a picture without colours', imageFe({ w: 9, h: 9, adj: { s: -100 } }), '<feColorMatrix type="saturate" values="0.000"/>'],
  ['a column without a height', colPath(0, 10, 50, 50, '#000'), ''],
])('%s', (_name, markup, expected) => {
  expect(markup).toBe(expected);
});

test('the modules of a QR code stand two of them in from its edge; one that cannot be encoded is dashed', () => {
  const code = { ...element('qr', { x: 0, y: 0, w: 100, h: 100 }), ...encodeQr('1') };
  expect([code.n, qrSvg(code)]).toEqual([21, expect.stringContaining('M 8 8 h 4.05')]);
  expect(qrSvg({ ...code, w: 300 })).toContain('M 108 8 h 4.05');
  expect(elSvg(element('qr', { data: 'x'.repeat(2000) }), newDrawing(''))).toContain('<path');
  expect(elSvg(element('qr'), newDrawing(''))).toContain('stroke-dasharray="4"');
});

test('the shadow of a level line is not measured by its box, nor a wide one cut off', () => {
  const shadow = { x: 0, y: 30, blur: 80 };
  const region = (filter: Element | null) =>
    ['x', 'y', 'width', 'height'].map((name) => Number(filter?.getAttribute(name))) as [number, number, number, number];
  const svg = drawPage(cleanPage({ els: [{ type: 'line', x: 100, y: 100, w: 200, sw: 2, shadow }] }));
  const [x, y, width, height] = region(svg.querySelector('filter[filterUnits="userSpaceOnUse"]'));
  expect([x < -20, y < 100, x + width > 420, y + height > 250]).toEqual([true, true, true, true]);
});

test('what is mirrored or turned throws its shadow the same way', () => {
  const offset = (fields: object) => {
    const step = drawPage(cleanPage({ els: [rect('a', { ...fields, shadow: { x: 0, y: 10 } })] })).querySelector('feOffset');
    return ['dx', 'dy'].map((name) => Number(step?.getAttribute(name)));
  };
  expect([{}, { flipY: true }, { rot: 90 }].map(offset)).toEqual([
    [0, 10],
    [0, -10],
    [10, 0],
  ]);
});

test('elements that change places are moved, not drawn again', () => {
  const container = document.createElementNS('http://www.w3.org/2000/svg', 'g');
  const show = (...ids: string[]) => morphInto(container, pageInner(cleanPage({ els: ids.map((id) => rect(id)) })));
  const nodes = () => new Map(Array.from(container.querySelectorAll('[data-id]'), (node) => [node.getAttribute('data-id'), node]));
  show('a', 'b', 'c', 'd');
  const before = nodes();
  show('a', 'c', 'b', 'e');
  const after = nodes();
  expect([...after.keys()]).toEqual(['a', 'c', 'b', 'e']);
  expect(['a', 'b', 'c'].map((id) => after.get(id) === before.get(id))).toEqual([true, true, true]);
});

test('a grid of pictures has gutters between them only, and a collage none', () => {
  const cells = [
    { x: 0, y: 0, w: 0.5, h: 1 },
    { x: 0.5, y: 0, w: 0.5, h: 1, rot: 3 },
  ];
  const area = { x: 10, y: 10, w: 200, h: 100 };
  expect(gridEls({ cells }, area, 20)).toMatchObject([
    { x: 10, w: 90, h: 100, radius: 1 },
    { x: 120, w: 90 },
  ]);
  expect(gridEls({ cells, collage: true }, area, 20)).toMatchObject([{ x: 10, w: 100, stroke: '#ffffff', sw: 3 }, { rot: 3 }]);
  expect(gridEls({ cells, mask: 'heart' }, area, 20)[0]).toMatchObject({ x: 10, y: 15, w: 90, h: 90, mask: 'heart' });
});

test('an icon is found by its name, its other names and its tags', () => {
  const icon = (t = '') => ({ t, c: '', d: 'M0 0' });
  setIcons({
    circle: icon(),
    users: icon('people group'),
    'users-plus': icon('people group'),
    'player-play': icon(),
    star: icon('favourite'),
  });
  expect(['Star', 'userGroup', 'play', 'favourites', 'xyz'].map(iconFor)).toEqual(['star', 'users', 'player-play', 'star', 'circle']);
});

beforeAll(() => document.fonts.ready);

test.each([
  { shown: 'the world', sees: 'ES FR RU NZ US' },
  { shown: 'the world on a small tile', tileScale: 0.2, sees: 'ES FR RU NZ US' },
  { shown: 'Spain and what lies around it', focus: ['ES'], sees: 'ES FR' },
  { shown: 'Russia, with what lies beyond the date line', focus: ['RU'], sees: 'RU US' },
])('each place on a map of $shown lies within the outline of its country', async ({ focus, tileScale, sees }) => {
  await new Promise<void>(loadWorld);
  const places = { ES: [-3.7, 40.4], FR: [-0.5, 44], RU: [-175, 67], NZ: [175.6, -38.5], US: [-160, 64] } as const;
  const regions = Object.keys(places).map((id, index) => ({ id, color: `#00000${index}` }));
  const map = element('map', { x: 50, y: 20, w: 900, h: 400, focus, regions });
  const svg = parsed(elSvg(map, { ...newDrawing('d-'), tileScale }));
  document.body.append(svg);
  const { bounds, project } = mapView(map);
  const outlines = [...svg.querySelectorAll<SVGGeometryElement>('path[fill^="#00000"]')];
  const found = Object.values(places).flatMap(([longitude, latitude]) => {
    const [x, y] = project(longitude < bounds[0] && bounds[2] > 180 ? longitude + 360 : longitude, latitude);
    const place = new DOMPoint(x, y).matrixTransform(svg.getScreenCTM() ?? undefined);
    const around = outlines.filter((outline) => outline.isPointInFill(place.matrixTransform(outline.getScreenCTM()?.inverse())));
    return around.map((outline) => regions.find(({ color }) => color === outline.getAttribute('fill'))?.id);
  });
  svg.remove();
  expect(found.join(' ')).toBe(sees);
});

test('a map frames the mainland of its countries, short of the poles', () => {
  const bounds = (...focus: string[]) => mapView({ x: 0, y: 0, w: 100, h: 100, focus }).bounds.map(Math.round);
  expect([bounds('ES', 'PT'), bounds('FR'), bounds('XX')]).toEqual([
    [-11, 34, 5, 45],
    [-7, 41, 10, 53],
    [-169, -56, 191, 84],
  ]);
  expect([bounds('GL')[3], bounds('AQ', 'AR')[1], bounds('AQ')]).toEqual([85, -60, bounds()]);
  expect(mapView({ x: 10, y: 0, w: 720, h: 280, focus: undefined }).project(-169, 84)).toEqual([10, 0]);
});

test('every country can be seen, also the smallest', () => {
  expect(countries().filter(({ rings }) => rings.length === 0)).toEqual([]);
});

test('the far east of Russia lies at the other end of the world', () => {
  expect([countryAt(-3.7, 40.4), countryAt(-175, 67), countryAt(0, 0)].map((country) => country?.id)).toEqual(['ES', 'RU', undefined]);
});

test('countries are coloured by their values', () => {
  const fills = (...values: (number | undefined)[]) => [
    ...mapFills(
      element('map', { land: '#000000', color: '#ffffff', regions: values.map((value, index) => ({ id: `A${'ABC'[index]}`, value })) }),
    ).values(),
  ];
  expect([fills(10, 20, 30), fills(7), fills(undefined)]).toEqual([['#404040', '#a0a0a0', '#ffffff'], ['#ffffff'], ['#ffffff']]);
});

test('a chart shows whole numbers or none, and some of its labels where there is no room for all', () => {
  const data = Array.from({ length: 24 }, (_, index) => ({ label: `W${index + 1}`, value: 1_234_567 }));
  const texts = (kind: string, w: number, given = data) =>
    Array.from(
      parsed(chartSvg(element('chart', { kind, data: given, w, h: 100 }))).querySelectorAll('text'),
      ({ textContent }) => textContent,
    );
  expect(texts('column', 240)).toEqual(['W1', 'W6', 'W11', 'W16', 'W21']);
  expect(texts('column', 160, data.slice(0, 2))).toEqual(['1,234,567', '1,234,567', 'W1', 'W2']);
  for (const kind of ['column', 'area', 'heatmap', 'treemap', 'ring'])
    for (const w of [30, 60, 90, 200])
      expect(texts(kind, w, data.slice(0, 3)).filter((text) => text?.startsWith('1,') && text !== '1,234,567')).toEqual([]);
});

test('a chart names its series and shows what it can of any data', () => {
  const data = [
    { label: 'A', value: [1, 2] },
    { label: 'B', value: [] },
  ];
  expect(parsed(chartSvg(element('chart', { kind: 'grouped', data, w: 300 }))).textContent).toMatch('Series 1Series 2');
  // The blue of the library has no other blue beside it.
  expect(chartSvg(element('chart', { kind: 'column', colors: ['#1668c7'], data, w: 300 }))).toMatch('#f97316');
  const kinds = [
    'bar',
    'column',
    'area',
    'pie',
    'donut',
    'ring',
    'progress',
    'waffle',
    'grouped',
    'stacked',
    'scatter',
    'heatmap',
    'treemap',
    'radar',
    'toString',
  ];
  for (const kind of kinds)
    for (const values of [[], [{}], data, [{ value: 0 }, { value: 0 }], [{ value: -5 }, { value: 1e12 }]])
      expect(chartSvg(element('chart', { kind, data: values, w: 40, h: 20 }))).not.toMatch(/NaN|Infinity|undefined/);
});
