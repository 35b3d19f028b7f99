/*
 * Checks that a summary, stored as a first and last position among the children of a topic, keeps
 * to its topics while these move, go or come. The first tests change one map directly and compare
 * it as a short string. The later ones write maps as texts, edit these separately and merge them,
 * which passes through a form that records covered topics by id instead of by position.
 */
import { expect, test } from 'vitest';
import { mergeTexts } from '#editor/model/sharing/merge.ts';
import { movable } from '#editor/model/sharing/moving-items.ts';
import { type MindMap, mindMapChanges, mindMapForMerging, mindMapForm, mindMapFromMerged, readMap } from './mind-map.ts';

/** A root with one child for each letter, and a summary from `start` to `end`. */
const map = (letters: string, start = 0, end = 0, arrows: object[] = []): MindMap =>
  readMap({
    nodeData: { id: 'r', topic: 'r', children: [...letters].map((id) => ({ id, topic: id })) },
    summaries: [{ id: 's', parent: 'r', start, end, label: 'all' }],
    arrows,
  });

/** The topics with the summary in brackets, as in "a[bc]d". */
const shown = ({ nodeData, summaries: [summary] }: MindMap) => {
  // `end` is itself covered, hence the + 1 in the slices: abcde with 1 to 3 shows as a[bcd]e. Only
  // the first summary is shown.
  const ids = nodeData.children.map(({ id }) => id);
  return summary
    ? `${ids.slice(0, summary.start).join('')}[${ids.slice(summary.start, summary.end + 1).join('')}]${ids.slice(summary.end + 1).join('')}`
    : ids.join('');
};

const move = (dragId: string, dropId: string, zone: 'before' | 'after' | 'child') => (map: MindMap) =>
  mindMapChanges.move(map, { dragId, dropId, zone });
const remove =
  (...ids: string[]) =>
  (map: MindMap) =>
    void mindMapChanges.deletetopics(map, { ids });

test.each<[string, (map: MindMap) => void, string]>([
  ['a topic before them moves them along', remove('a'), '[bcd]e'],
  ['one that is deleted is covered no more', remove('b'), 'a[cd]e'],
  ['one that leaves them is covered no more', move('c', 'e', 'after'), 'a[bd]ec'],
  ['the first may leave them too', move('b', 'a', 'before'), 'ba[cd]e'],
  ['their order may change', move('d', 'b', 'before'), 'a[dbc]e'],
  ['one that comes between them is covered', move('e', 'b', 'after'), 'a[becd]'],
  ['one that comes behind them is not', move('a', 'd', 'after'), '[bcd]ae'],
  ['one may go beneath another', move('c', 'a', 'child'), 'a[bd]e'],
  ['without any left it goes', remove('b', 'c', 'd'), 'ae'],
])('a summary stays over its topics: %s', (_, change, expected) => {
  // Each case starts from a[bcd]e. When c goes behind e, the covered topics fall into two runs, b
  // d and c; the moved one is then left out, which gives a[bd]ec.
  const changed = map('abcde', 1, 3);
  change(changed);
  expect(shown(changed)).toBe(expected);
});

test('a main branch that goes to the other side is covered no more', () => {
  const changed = map('abcd', 0, 2);
  // Without a side of its own, b would count as standing on side 1 already, and the move below
  // would change nothing about its side.
  for (const topic of changed.nodeData.children) topic.direction = 0;
  mindMapChanges.move(changed, { dragId: 'b', dropId: 'r', zone: 'child', direction: 1 });
  expect(shown(changed)).toBe('[ac]db');
  mindMapChanges.move(changed, { dragId: 'a', dropId: 'b', zone: 'before', direction: 1 });
  expect(shown(changed)).toBe('[c]dab');
});

const form = { read: (text: unknown) => mindMapForMerging(JSON.parse(decodeURIComponent(String(text)))), store: mindMapFromMerged };
const merge = (base: string, changed: string, current: string) => mergeTexts(base, changed, current, [movable('children')], form);
/**
 * Reads the text afresh each time, so two edits of the same text cannot touch each other's map.
 */
const edited = (text: string, edit: (map: MindMap) => void) => {
  const map = readMap(mindMapForm.read(text));
  edit(map);
  return mindMapForm.write(map);
};
const merged = (before: MindMap, one: (map: MindMap) => void, other: (map: MindMap) => void) => {
  const text = mindMapForm.write(before);
  return readMap(mindMapForm.read(merge(text, edited(text, other), edited(text, one))));
};

test.each<[string, (map: MindMap) => void, (map: MindMap) => void, string]>([
  ['one leaves while the first topic goes', move('c', 'e', 'after'), remove('a'), '[bd]ec'],
  ['each takes one away', remove('b'), move('d', 'a', 'before'), 'da[c]e'],
  ['one goes while another comes', remove('c'), move('a', 'b', 'after'), '[bad]e'],
])('a summary that two people reach at once: %s', (_, one, other, expected) => {
  // Both orders are tried, as the result must not depend on whose change comes later.
  expect(shown(merged(map('abcde', 1, 3), one, other))).toBe(expected);
  expect(shown(merged(map('abcde', 1, 3), other, one))).toBe(expected);
});

test('a summary comes back with the topics that another had deleted when it was made', () => {
  const text = mindMapForm.write({ ...map('abc'), summaries: [] });
  const deleted = edited(text, remove('b'));
  const both = merge(
    text,
    edited(text, (map) => void mindMapChanges.addsummary(map, { ids: ['b'] })),
    deleted,
  );
  // The summary covers only b, which is gone, so it has no range and waits in `lostSummaries`.
  expect(shown(readMap(mindMapForm.read(both)))).toBe('ac');
  // An unrelated edit reads and writes the map once more, and the waiting summary has to survive
  // that.
  const later = edited(both, (map) => void mindMapChanges.settopic(map, { id: 'a', topic: 'Bees' }));
  // Going from `deleted` to `text` brings b back, and the cover kept by id finds its range again.
  expect(shown(readMap(mindMapForm.read(merge(deleted, text, later))))).toBe('a[b]c');
});
