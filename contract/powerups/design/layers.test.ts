/*
 * Checks the layer changes of `designChanges` (moving, ordering, renaming, pasting and adding) on
 * small documents that `cleanDoc` reads from plain objects. The changes work on the document in
 * place, so a test makes its own, applies changes and then looks at the elements of the first
 * page. Order in that list is what lies over what, from back to front.
 */
import { expect, test } from 'vitest';
import { cleanDoc, type DesignDocument, designChanges } from '../design.ts';

const box = (id: string, more: object = {}) => ({ id, type: 'shape', x: 0, y: 0, w: 10, h: 10, ...more });
/** Back to front; two and three form a group, and five is locked. */
const els = [box('one'), box('two', { g: 'g' }), box('three', { g: 'g' }), box('four'), box('five', { lock: true })];
/**
 * `cleanDoc` builds new elements, so a change to one document leaves `els` as it is for the next
 * test.
 */
const open = () => cleanDoc({ pages: [{ w: 100, h: 100, els }] });
const listed = ({ pages }: DesignDocument) => pages[0]?.els.map(({ id, g }) => `${id}${g ? `:${g}` : ''}`).join(' ');

// Without `ref` the element goes in front of the group's other members; without `parent` it leaves
// its group. A move next to something that itself moves, or of locked elements alone, changes
// nothing.
test.each([
  ['into a group, in front of its members', { ids: ['one'], parent: 'group:g' }, 'two:g three:g one:g four five'],
  ['in front of a member', { ids: ['four'], parent: 'group:g', ref: 'two', after: true }, 'one two:g four:g three:g five'],
  ['behind a whole group', { ids: ['four'], ref: 'group:g' }, 'one four two:g three:g five'],
  ['as a whole group', { ids: ['group:g'], ref: 'four', after: true }, 'one four two:g three:g five'],
  ['out of its group, which then has one member left and is none', { ids: ['two'], ref: 'one' }, 'two one three four five'],
  ['onto one of those that move', { ids: ['group:g'], ref: 'three', after: true }, 'one two:g three:g four five'],
  ['while it is locked', { ids: ['five'], ref: 'one' }, 'one two:g three:g four five'],
])('an element is moved %s', (_where, fields, order) => {
  const document = open();
  designChanges.move(document, fields);
  expect(listed(document)).toBe(order);
});

// For `one`, the next element in front is `two`, whose group counts as one neighbour, so `one`
// lands behind `four`. `three` is chosen without its group, so `back` takes it only behind `two`.
test.each([
  ['forward', ['one'], 'two:g three:g one four five'],
  ['backward', ['four'], 'one four two:g three:g five'],
  ['front', ['group:g'], 'one four five two:g three:g'],
  ['back', ['three'], 'one three:g two:g four five'],
] as const)('%s passes a group as a whole, and keeps a member among the others', (how, ids, order) => {
  const document = open();
  designChanges.order(document, { ids, how });
  expect(listed(document)).toBe(order);
});

test('a name is cut to sixty letters, and without one the element has that of its kind', () => {
  const document = open();
  const nameOf = () => document.pages[0]?.els[0]?.name;
  // The leading space is trimmed before the cut, so it takes none of the sixty letters.
  designChanges.rename(document, { id: 'one', name: ` ${'a'.repeat(100)}` });
  expect(nameOf()).toBe('a'.repeat(60));
  designChanges.rename(document, { id: 'one', name: '  ' });
  expect(nameOf()).toBeUndefined();
});

test('each copy of a group is a group of its own, and what is pasted into an open one joins it', () => {
  const document = open();
  const copies = { els: [box('two', { g: 'g' }), box('three', { g: 'g' }), { type: 'unheard of' }] };
  designChanges.paste(document, { copies });
  designChanges.paste(document, { copies });
  designChanges.paste(document, { copies, group: 'group:g' });
  const groups = document.pages[0]?.els.map(({ g }) => g) ?? [];
  expect(groups.filter((g) => g === 'g')).toHaveLength(4);
  // Five elements and three pastes of two make 11, as the unknown type is dropped. The four values
  // of `g` are none, `g` and a new one for each of the first two pastes.
  expect([groups.length, new Set(groups).size, new Set(document.pages[0]?.els.map(({ id }) => id)).size]).toEqual([11, 4, 11]);
  expect(designChanges.paste(document, { copies: 'nothing of ours' })).toEqual([]);
});

test('what was copied from a larger page does not lie off this one', () => {
  const document = cleanDoc({ pages: [{ w: 100, h: 100, els: [] }] });
  // Copies are shifted by 2, which is 2% of the page's shorter side. At x 90 the copy's middle is
  // 110, 60 from that of the page and more than half its width, so it is centred instead: x 30, y
  // 40.
  for (const x of [20, 90]) designChanges.paste(document, { copies: { els: [box('one', { x, y: 20, w: 40, h: 20 })] } });
  expect(document.pages[0]?.els).toMatchObject([
    { x: 22, y: 22 },
    { x: 30, y: 40 },
  ]);
});

test('a copied connector joins the copies of its ends, and without them it is a plain line beside the first', () => {
  const line = { id: 'l', type: 'line', from: 'one', to: 'four' };
  const document = cleanDoc({ pages: [{ w: 100, h: 100, els: [box('one'), box('four', { x: 60 }), line] }] });
  const [one, four] = designChanges.paste(document, { copies: { els: [box('one'), box('four'), line] } });
  designChanges.paste(document, { copies: { els: [line] } });
  const lines = document.pages[0]?.els.filter(({ type }) => type === 'line');
  expect(lines).toMatchObject([
    { from: 'one', to: 'four' },
    { from: one, to: four },
    { x: 16, w: 42 },
  ]);
  // `toMatchObject` lets further fields pass, so a leftover `from` needs a check of its own.
  expect(lines?.[2]).not.toHaveProperty('from');
});

test('a plain line among elements without ids joins none of them', () => {
  const document = open();
  // Takes the id away, so that the shape's id and the line's `from` are both undefined, which must
  // not count as a match.
  const { id: _, ...shape } = box('');
  const [line] = designChanges.addEls(document, { els: [{ type: 'line', x: 20, y: 20, w: 50 }, shape] });
  const added = document.pages[0]?.els.find(({ id }) => id === line);
  expect(added).toMatchObject({ type: 'line', w: 50 });
  expect(added).not.toHaveProperty('from');
});
