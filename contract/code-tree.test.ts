/*
 * Checks how a stored order and the existing files become one tree, and how a file moves in it.
 * Trees are written as text, `id` or `id<parent>` with spaces between, so that each compares as
 * one string.
 */
import { expect, test } from 'vitest';
import { type CodeEntry, codeEntriesOf, moveEntry } from './code-tree.ts';

/**
 * Newest first, which `codeEntriesOf` turns round for files that the order lacks.
 */
const files = ['new', 'c', 'b', 'a'].map((id) => ({ id, name: id.toUpperCase() }));
/**
 * An empty order gives no entries. The name 'old' shows up in the result if names come from the
 * order instead of the files.
 */
const stored = (text: string): CodeEntry[] =>
  text.split(' ').flatMap((pair) => {
    const [id = '', parentid = ''] = pair.split('<');
    return id ? { id, parentid, name: 'old' } : [];
  });
const written = (entries: readonly CodeEntry[]) => entries.map(({ id, parentid }) => id + (parentid && `<${parentid}`)).join(' ');

test.each([
  ['without an order the newest comes last, and so stands first', '', 'a b c new'],
  ['a file that the order does not know is shown', 'c b a', 'c b a new'],
  ['what lay under a deleted file comes to the top', 'c<gone b a', 'c b a new'],
  ['two that lie in each other come apart', 'c<b b<c a', 'b<c c a new'],
  ['a parent comes after what lies under it, as others expect it', 'a b<a c', 'b<a a c new'],
])('%s', (_what, order, entries) => {
  const found = codeEntriesOf(files, stored(order));
  expect(written(found)).toBe(entries);
  expect(found.map(({ name }) => name)).toEqual(found.map(({ id }) => id.toUpperCase()));
});

// Above `c` means right after it in the list, since the last sibling stands first.
test.each([
  ['above another', 'a', '', 'c', 'b c a'],
  ['to the foot', 'c', '', undefined, 'c a b'],
  ['under another', 'a', 'b', undefined, 'a<b b c'],
  ['not under itself', 'a', 'a', undefined, 'a b c'],
])('a file moves %s', (_what, id, parent, below, order) => {
  expect(written(moveEntry(stored('a b c'), id, parent, below))).toBe(order);
});
