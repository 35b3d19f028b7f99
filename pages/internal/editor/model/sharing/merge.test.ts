/*
 * Checks how two edits of one stored JSON text become one, and how an undo takes back its own part
 * only. Most cases are written as short values, turned into text and given to `mergeTexts` as the
 * base, the later edit and the earlier one, so the later one stands where the winner does. Further
 * tests send an undo through `withPatch` and `valueAfter`, and let items move between lists and
 * branches of a tree.
 */
import { expect, test } from 'vitest';
import { mergeTexts, valueAfter, withPatch } from './merge.ts';
import { movable } from './moving-items.ts';

/**
 * `list('ab', { a: 'A' })` gives the items a with the text 'A' and b with an empty one: each
 * letter is an id.
 */
const list = (ids: string, texts: Record<string, string> = {}) => [...ids].map((id) => ({ id, text: texts[id] ?? '' }));
/**
 * `rows('ab cd')` gives two rows of two cells. The ids of the cells are all that tells rows and
 * columns apart, as a row has no id itself.
 */
const rows = (ids: string, texts?: Record<string, string>) => ids.split(' ').map((row) => list(row, texts));

// On a collision the later edit wins: 1 made 2 and then 3 gives 3. New items at the same spot are
// both kept, the later first, so x and then y in an empty list give yx. An item with an id that
// one side deletes is gone even if the other edited it, but a row without ids in which somebody
// has written stays.
test.each<[string, base: unknown, earlier: unknown, later: unknown, merged: unknown]>([
  ['other keys', { a: 1, b: { c: 1, d: 1 } }, { a: 2, b: { c: 2, d: 1 } }, { a: 1, b: { c: 1 } }, { a: 2, b: { c: 2 } }],
  ['the same field', { a: 1 }, { a: 2 }, { a: 3 }, { a: 3 }],
  ['two new items', list('ab'), list('axb'), list('aby'), list('axby')],
  ['two first items', [], list('x'), list('y'), list('yx')],
  ['an edit and a move', list('abc'), list('abc', { a: 'A' }), list('bca'), list('bca', { a: 'A' })],
  ['a new item and a move', list('abcd'), list('abxcd'), list('bcda'), list('bxcda')],
  ['an edit of what is gone', list('ab'), list('b'), list('ab', { a: 'A' }), list('b')],
  ['a move of what is gone', list('abc'), list('bc'), list('bca'), list('bc')],
  ['a new item after one that is gone', list('abc'), list('ac'), list('abxc'), list('acx')],
  ['a cell, and the first column gone', rows('ab cd'), rows('b d'), rows('ab cd', { d: 'D' }), rows('b d', { d: 'D' })],
  ['a cell, and its column moved', rows('ab cd'), rows('ab cd', { c: 'C' }), rows('ba dc'), rows('ba dc', { c: 'C' })],
  ['a cell, and a row above it', rows('ab cd'), rows('ab xy cd'), rows('ab cd', { c: 'C' }), rows('ab xy cd', { c: 'C' })],
  ['lists without ids', { at: [1, 2] }, { at: [3, 2] }, { at: [1, 4] }, { at: [3, 4] }],
  [
    'two cells',
    {
      rows: [
        ['a', 'b'],
        ['c', 'd'],
      ],
    },
    {
      rows: [
        ['A', 'b'],
        ['c', 'd'],
      ],
    },
    {
      rows: [
        ['a', 'b'],
        ['c', 'D'],
      ],
    },
    {
      rows: [
        ['A', 'b'],
        ['c', 'D'],
      ],
    },
  ],
  ['a cell, and a row without ids above it', [['a'], ['c']], [['a'], ['x'], ['c']], [['a'], ['C']], [['a'], ['x'], ['C']]],
  ['a cell, and a row without ids that is gone', [['a'], ['b'], ['c']], [['b'], ['c']], [['a'], ['b'], ['C']], [['b'], ['C']]],
  ['a cell, and its row sorted up', [['a'], ['b'], ['c']], [['c'], ['a'], ['b']], [['a'], ['b'], ['C']], [['C'], ['a'], ['b']]],
  ['a cell, and its row gone at that moment', [['a'], ['b']], [['a'], ['B']], [['a']], [['a'], ['B']]],
  ['two who begin a text', { id: 1 }, { id: 1, description: 'Milk' }, { id: 1, description: 'Eggs' }, { id: 1, description: 'Eggs Milk' }],
  ['two new tags', { tags: ['a'] }, { tags: ['a', 'b'] }, { tags: ['a', 'c'] }, { tags: ['a', 'c', 'b'] }],
  [
    'the items of a menu',
    { items: ['File', 'Edit'] },
    { items: ['File', 'Edit it'] },
    { items: ['New file', 'Edit'] },
    { items: ['New file', 'Edit it'] },
  ],
  [
    'words in one text',
    [{ id: 1, text: 'one two' }],
    [{ id: 1, text: 'one two three' }],
    [{ id: 1, text: 'zero one two' }],
    [{ id: 1, text: 'zero one two three' }],
  ],
  ['one colour', { color: 'light red' }, { color: 'light blue' }, { color: 'dark red' }, { color: 'dark red' }],
  [
    'two first members of a set',
    {},
    { voters: [{ color: 'red' }] },
    { voters: [{ color: 'sky' }] },
    { voters: [{ color: 'sky' }, { color: 'red' }] },
  ],
  ['votes', { voters: ['ada'] }, { voters: ['ada', 'bo'] }, { voters: ['cy'] }, { voters: ['cy', 'bo'] }],
])('merges %s', (_, ...values) => {
  const [base, earlier, later, merged] = values.map((value) => JSON.stringify(value)) as [string, string, string, string];
  // `toBe` compares texts, so the order of keys counts too. 'voters' is named as a set: its
  // members are kept or dropped whole, and two first members both stay.
  expect(mergeTexts(base, later, earlier, ['voters'])).toBe(merged);
});

// The columns are the text before the edit, the edit, what it has become since, and what the undo
// leaves. 'Hello' that grew to 'Hello you' leaves 'you', while a colour that somebody else has
// changed goes with the object that the edit brought.
test.each<[string, before: unknown, written: unknown, now: unknown, left: unknown]>([
  ['the first line', {}, { vo: { text: 'Hello', at: 1 } }, { vo: { text: 'Hello you', at: 1 } }, { vo: { text: 'you', at: 1 } }],
  ['a first line that was read aloud since', {}, { vo: { text: 'Hello' } }, { vo: { text: 'Hello', src: 'a', words: [[0, 'Hello']] } }, {}],
  [
    'a first description',
    [{ id: 1 }],
    [{ id: 1, description: 'One' }],
    [{ id: 1, description: 'One two' }],
    [{ id: 1, description: 'two' }],
  ],
  ['a first comment', {}, { comments: [{ id: 1 }] }, { comments: [{ id: 1 }, { id: 2 }] }, { comments: [{ id: 2 }] }],
  ['a first tag', {}, { tags: ['a'] }, { tags: ['a', 'b'] }, { tags: ['b'] }],
  ['a first list of items', {}, { cast: [{ id: 1 }] }, { cast: [{ id: 1 }, { id: 2 }] }, { cast: [{ id: 2 }] }],
  ['a colour', {}, { fill: { color: 'red' } }, { fill: { color: 'blue' } }, {}],
  ['a new item', [], [{ id: 1, text: 'One' }], [{ id: 1, text: 'One two' }], []],
  [
    'a new label',
    [{ id: 1, text: 'Topic 2' }],
    [{ id: 1, text: 'Bees' }],
    [{ id: 1, text: 'Honey wasps' }],
    [{ id: 1, text: 'Honey wasps' }],
  ],
  ['a changed line', { text: 'Hello' }, { text: 'Hello you' }, { text: 'Hello you there' }, { text: 'Hello there' }],
])('an undo of %s leaves what others have written since', (_, ...values) => {
  const [before, written, now, left] = values.map((value) => JSON.stringify(value)) as [string, string, string, string];
  // An undo is a merge too: its base is what was written, and its own change leads from there back
  // to `before`. That is laid on `now`.
  expect(mergeTexts(written, before, now, ['comments'], undefined, true)).toBe(left);
});

test('an undo of the first edit of all leaves what others have added, or all of it where that cannot be told apart', () => {
  // The text is URI-encoded JSON, and `look` is a field that the first edit brought along with the
  // nodes.
  const written = (value: object) => encodeURIComponent(JSON.stringify({ look: 'dark', ...value }));
  const undo = (first: object, now: object, ...sets: string[]) => mergeTexts(written(first), '', written(now), sets, undefined, true);
  const [one, two] = [{ nodes: [{ id: 1 }] }, { nodes: [{ id: 1 }, { id: 2 }] }];
  expect(undo(one, one)).toBe('');
  // Node 1 goes, as the first edit brought it; node 2 and the `look` that it needs beside it stay.
  expect(undo(one, two)).toBe(written({ nodes: [{ id: 2 }] }));
  // Once `nodes` is marked as movable, the same undo takes nothing away.
  expect(undo(one, two, movable('nodes'))).toBe(written(two));
  const drawn = { nodes: [{ id: 1, els: [{ id: 3 }] }] };
  // Somebody has put an element into node 1, so the node cannot be taken out without it, and the
  // whole text stays.
  expect(undo(one, drawn)).toBe(written(drawn));
});

test('an undo that others hear of late leaves what they have written meanwhile', () => {
  const [empty, first, later, left] = [{}, { vo: { text: 'Hello' } }, { vo: { text: 'Hello you' } }, { vo: { text: 'you' } }].map((value) =>
    JSON.stringify(value),
  ) as [string, string, string, string];
  // A stand-alone owner with just the list of properties whose texts are merged, which is why it
  // needs the cast.
  const owner = { mergedTexts: ['data'] } as never;
  const undo = { type: 'propSingle', eid: '', cid: '', propName: 'data', propValue: empty, action: 'undo' } as const;
  // The undo is put together against `first`, the text it was made on, though the receiver may
  // hold a later one by then.
  const told = withPatch(undo, first, owner);
  // On the text that the undo knew, its full value comes out; on the later one, 'Hello you' loses
  // only 'Hello'.
  expect([valueAfter(owner, told, first), valueAfter(owner, told, later)]).toEqual([empty, left]);
});

// One patch is no JSON, one has a number as its `keys`, and one is JSON without an object. Each
// time `propValue` decides, and nothing throws.
test.each(['broken', '{"keys":7}', 'null'])('with the patch %s the whole text holds', (patch) => {
  const change = { type: 'propSingle', eid: '', cid: '', propName: 'data', propValue: '{"a":2}', patch } as const;
  expect(valueAfter({} as never, change, '{"a":1}')).toBe('{"a":2}');
});

/**
 * `board('ab|c|')` gives the lists 0, 1 and 2 with the cards a and b, c, and none. The last bar
 * matters: 'ab|c' has no list 2 at all.
 */
const board = (lists: string, texts?: Record<string, string>) => lists.split('|').map((ids, id) => ({ id, cards: list(ids, texts) }));

// Each case starts from 'ab|c|'. A deleted card stays deleted though the other side moves it. If
// its new list is deleted, a moved card returns to its old list: 'b|c|a' and then 'ab|c' give
// 'ba|c'. A new card whose list is gone goes to one that is left, so x lands behind ab, while c,
// which was seen, goes with its list.
test.each<[string, earlier: unknown, later: unknown, merged: unknown]>([
  ['an edit, then a move', board('ab|c|', { a: 'A' }), board('b|ca|'), board('b|ca|', { a: 'A' })],
  ['a move, then an edit', board('b|ca|'), board('ab|c|', { a: 'A' }), board('b|ca|', { a: 'A' })],
  ['two moves of one item', board('b|c|a'), board('b|ac|'), board('b|ac|')],
  ['a deletion, then a move', board('b|c|'), board('b|c|a'), board('b|c|')],
  ['a move, then a deletion', board('b|c|a'), board('b|c|'), board('b|c|')],
  ['the deletion of a list, then a move into it', board('ab|c'), board('b|c|a'), board('ab|c')],
  ['a move into a list, then its deletion', board('b|c|a'), board('ab|c'), board('ba|c')],
  ['a new item in a list, then its deletion with all that was seen', board('ab|cx|'), board('ab'), board('abx')],
])('in an encoded text whose items move between lists, merges %s', (_, ...values) => {
  const texts = [board('ab|c|'), ...values].map((value) => encodeURIComponent(JSON.stringify(value)));
  const [base, earlier, later, merged] = texts as [string, string, string, string];
  expect(mergeTexts(base, later, earlier, [movable('cards')])).toBe(merged);
});

test('thousands of new items whose list is gone find another at once', () => {
  const items = Array.from({ length: 4000 }, (_, id) => ({ id: `n${id}` }));
  // List s is replaced by t while 4000 cards come into s, so each of them has to find its new home
  // in t, in the same order.
  const [base, added, replaced] = [[{ id: 's', cards: [] }], [{ id: 's', cards: items }], [{ id: 't', cards: [] }]].map((value) =>
    JSON.stringify(value),
  ) as [string, string, string];
  const start = performance.now();
  expect(mergeTexts(base, replaced, added, [movable('cards')])).toBe(JSON.stringify([{ id: 't', cards: items }]));
  // The limit is 15 seconds, wide enough for a slow machine; it catches only a search whose cost
  // gets out of hand with the number of items.
  expect(performance.now() - start).toBeLessThan(15_000);
});

interface Leaf {
  readonly id: string;
  readonly text?: string;
  readonly children: readonly Leaf[];
}

/** Written as "a(bc(d))", where a capital is the same node with another text. */
function tree(written: string): { root: Leaf } {
  // The wrapping 'r(…)' makes one root of however many nodes are written.
  const letters = [...`r(${written})`];
  const read = (): Leaf[] => {
    const nodes: Leaf[] = [];
    // All levels take from the same `letters`: an inner `read` uses up its closing bracket and the
    // outer one goes on behind it. The outermost ends when no letters are left.
    for (let letter = letters.shift(); letter && letter !== ')'; letter = letters.shift()) {
      // A bracket belongs to the node just read, which is replaced by a copy with children, so it
      // has to follow a letter.
      if (letter === '(') nodes.push({ ...(nodes.pop() as Leaf), children: read() });
      else nodes.push({ id: letter.toLowerCase(), text: letter === letter.toLowerCase() ? '' : 'new', children: [] });
    }
    return nodes;
  };
  return { root: read()[0] as Leaf };
}

// A move that would put a node below itself does nothing: after b(a), the later a(b) leaves b(a).
// When a branch ends, its old nodes go, but a new one climbs to the nearest node that is left: x
// from a(b(cx)) ends in a(x). A branch that was moved into the ended one survives at its old
// place.
test.each<[string, base: string, earlier: string, later: string, merged: string]>([
  ['a name, and a move of its branch', 'a(bc)d', 'a(Bc)d', 'd(a(bc))', 'd(a(Bc))'],
  ['a move of a branch, and a name in it', 'a(bc)d', 'd(a(bc))', 'a(Bc)d', 'd(a(Bc))'],
  ['two moves of one branch: the later counts', 'a(b)cd', 'cd(a(b))', 'c(a(b))d', 'c(a(b))d'],
  ['two moves that would make a circle: the later does nothing', 'ab', 'b(a)', 'a(b)', 'b(a)'],
  ['a circle through a third', 'a(b)c', 'c(a(b))', 'a(b(c))', 'c(a(b))'],
  ['a new node in a branch, then the end of that branch', 'a(b(c))d', 'a(b(cx))d', 'ad', 'a(x)d'],
  ['the end of a branch, then a new node in it', 'a(b(c))d', 'ad', 'a(b(c(x)))d', 'a(x)d'],
  ['a branch moved into one that then ends', 'a(b)c(d)', 'a(bc(d))', 'c(d)', 'c(d)'],
  ['a branch moved into one that has ended', 'a(b)c(d)', 'c(d)', 'a(bc(d))', 'c(d)'],
  ['two new nodes under one', 'a', 'a(x)', 'a(y)', 'a(yx)'],
  ['another order, and a new node', 'abc', 'cab', 'abxc', 'cabx'],
])('in a tree, merges %s', (_, ...written) => {
  const [base, earlier, later, merged] = written.map((each) => JSON.stringify(tree(each))) as [string, string, string, string];
  // Both sides are parsed, so unlike in the tests above the order of keys does not count, but that
  // of children does.
  expect(JSON.parse(mergeTexts(base, later, earlier, [movable('children')]))).toEqual(JSON.parse(merged));
});
