/*
 * Exercises the compact form in both directions: components are compressed to short records, and
 * records are read back into components. Ids are swapped through mappings that the caller holds,
 * and trimming and the choice of connector sides are checked on plain objects. Records with wrong
 * types stand for what a language model may answer, and must leave defaults in place rather than
 * break a component.
 */
import { beforeEach, expect, test } from 'vitest';
import { QZ_ConnectorPath } from '../components/paths/QZ_ConnectorPath.ts';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import {
  type CompactComponent,
  compressForAI,
  compressIds,
  createIdMappings,
  decompressFromAI,
  decompressIds,
  getConnectorSides,
  trimForAI,
} from './compact-form.ts';
import { QZ_Page } from './QZ_Page.ts';

beforeEach(() => {
  Object.assign(globalThis, { qz_main: {} });
});

test('what a model makes up does no harm', () => {
  const shape = new QZ_Rectangle2();
  const record = {
    t: 'x',
    fc: '#112233',
    bw: [2],
    br: ['a'],
    fontSize: 'large',
    hd: 'yes',
    __proto__: 1,
    draw: 'x',
    x: '20',
    w: 'wide',
    h: -5,
  };
  // The place counts from the origin, so the string '20' is read as a number and gives 100 + 20 =
  // 120. The width cannot be read and stays, and the height of -5 is raised to 1.
  decompressFromAI(record as never, shape, { x: 100, y: 0 });
  const { defaults } = shape;
  expect(shape).toMatchObject({
    fillColors: ['#112233', '#112233'],
    borderWidth: [2, 2, 2, 2, 2],
    borderRadius: defaults.borderRadius,
    fontSize: defaults.fontSize,
    HIDE: false,
    x: 120,
    width: defaults.esize.width,
    height: 1,
  });
  // `draw` is no property among the defaults, so the record cannot overwrite the method.
  expect(shape.draw).toBeTypeOf('function');
  // This record has no place, so the shape keeps the x of 120 from the first call.
  decompressFromAI({ fontType: 'Bebas Neue' }, shape);
  expect(shape).toMatchObject({ fontType: 'Bebas Neue', isGoogleFontUsed: true, x: 120 });
});

test('groups are numbered from the outermost, and a connector names its shapes', () => {
  const page = new QZ_Page();
  const shapes = ['a', 'b', 'c'].map((cid) => Object.assign(new QZ_Rectangle2(), { eid: cid, cid }));
  const connector = Object.assign(new QZ_ConnectorPath(), { eid: 'd', cid: 'd' });
  connector.startComp = { compid: 'a', GROUP: false, side: 'right_20%' };
  for (const component of [...shapes, connector]) page.addComponent(component);
  const inner = page.groupManager.join(shapes.slice(0, 2));
  page.groupManager.join([inner, shapes[2] as QZ_Rectangle2]);
  connector.endComp = { compid: inner.GROUPID, GROUP: true, side: 'top' };
  const { c } = compressForAI([...shapes, connector]);
  // The outer group is numbered first, as 1, and the inner one 2, so `c`, which lies in the outer
  // group alone, has just '1'.
  expect(c.map(({ g }) => g)).toEqual(['1/2', '1/2', '1', undefined]);
  expect(c[3]).toMatchObject({ from: { id: 'a', side: 'right_20%' }, to: { id: inner.GROUPID, side: 'top', isGroup: true } });
  expect(c[3]).not.toHaveProperty('pts');
});

test('each request has short ids of its own', () => {
  const layout = { c: ['A', 'B', 'A', ''].map((id) => ({ id, t: 'B', link: 'A', from: { id: 'B' } })) as never as CompactComponent[] };
  const ids = createIdMappings(layout);
  expect([...ids.short]).toEqual(Object.entries({ A: 'i0', B: 'i1' }));
  const short = compressIds(JSON.stringify(layout), ids);
  expect(short).toMatchObject({ c: [{ id: 'i0', t: 'B', link: 'A', from: { id: 'i1' } }, { id: 'i1' }, { id: 'i0' }, { id: '' }] });
  // Mappings made for another layout in between must not change what `ids` translates; `i7`, which
  // it does not know, comes back as it is.
  createIdMappings({ components: [{ id: 'C' } as CompactComponent] });
  expect(decompressIds({ c: [...(short as typeof layout).c, { id: 'i7' } as CompactComponent] }, ids).c.map(({ id }) => id)).toEqual([
    'A',
    'B',
    'A',
    '',
    'i7',
  ]);
  expect([createIdMappings().short.size, createIdMappings({}).long.size]).toEqual([0, 0]);
});

test('only what repeats itself or is plain is trimmed', () => {
  const record = {
    e: 'x',
    gf: true,
    ij: '{}',
    cj: '{"a":1}',
    an: false,
    hd: true,
    a: 0,
    bw: [1, 1, 1, 1, 1],
    bc: ['a', 'b'],
    br: [3],
    fc: [],
  };
  expect(trimForAI(record as never)).toEqual({ cj: '{"a":1}', hd: true, bw: [1], bc: ['a', 'b'], br: [3], fc: [] });
  // Zero is compared strictly, so the string '0' is kept.
  expect(trimForAI({ a: '0' } as never)).toEqual({ a: '0' });
});

// Sides follow the longer distance between the middles. At 100 by 100 the tie goes to the
// vertical, while -101 by 100 runs to the left. With no distance at all, `dy > 0` fails and the
// connector leaves by the top.
test.each([
  { to: { x: 0, y: 100 }, sides: ['bottom', 'top'] },
  { to: { x: 100, y: 100 }, sides: ['bottom', 'top'] },
  { to: { x: -101, y: 100 }, sides: ['left', 'right'] },
  { to: {}, sides: ['top', 'bottom'] },
])('a connector to $to runs from $sides.0 to $sides.1', ({ to, sides }) => {
  expect(Object.values(getConnectorSides({}, to))).toEqual(sides);
});
