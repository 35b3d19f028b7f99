/*
 * Builds pages from small maps, hands them to the pool through `setPages`, which replaces the list
 * of the case before, and reads tree and offered pages back as strings.
 */
import { expect, test } from 'vitest';
import { OrderedList } from './OrderedList.ts';
import { QZ_Page } from './QZ_Page.ts';
import { type PageItem, QZ_PagePool } from './QZ_PagePool.ts';

const outline = (items: readonly PageItem[]): string => items.map(({ id, children = [] }) => `${id}(${outline(children)})`).join('');

// In the last case `b` and `c` lie in each other, so both go to the root, while `d` is outside
// that loop and stays under `b`.
test.each([
  { parents: { a: '', b: 'a', c: 'a', d: 'b', e: '' }, tree: 'a(b(d())c())e()' },
  { parents: { a: 'deleted', b: 'a' }, tree: 'a(b())' },
  { parents: { a: 'a', b: 'c', c: 'b', d: 'b' }, tree: 'a()b(d())c()' },
])('entries under $parents form the tree $tree', ({ parents, tree }) => {
  const pages = Object.entries(parents).map(([eid, parentPage]) => Object.assign(new QZ_Page(), { eid, parentPage }));
  QZ_PagePool.setPages(new OrderedList(pages));
  expect(outline(QZ_PagePool.getMap())).toBe(tree);
});

// In the third case each page is the master of the other; leaving out both would leave nothing, so
// neither counts as a master.
test.each([
  { masters: { a: 'm', b: 'm', m: '' }, offered: 'ab', tree: 'a()b()' },
  { masters: { m: '', a: 'm', hidden: 'm' }, offered: 'a', tree: 'a()hidden()' },
  { masters: { a: 'b', b: 'a' }, offered: 'ab', tree: 'a()b()' },
  { masters: { a: 'a', b: 'deleted' }, offered: 'ab', tree: 'a()b()' },
])('with the masters $masters others are offered $offered', ({ masters, offered, tree }) => {
  const pages = Object.entries(masters).map(([eid, masterPage]) =>
    Object.assign(new QZ_Page(), { eid, masterPage, navHide: eid === 'hidden' }),
  );
  QZ_PagePool.setPages(new OrderedList(pages));
  expect([
    QZ_PagePool.getOffered()
      .map(({ eid }) => eid)
      .join(''),
    outline(QZ_PagePool.getMap(true)),
  ]).toEqual([offered, tree]);
});
