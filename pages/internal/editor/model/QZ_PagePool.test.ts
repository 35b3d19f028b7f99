import { expect, test } from 'vitest';
import { OrderedList } from './OrderedList.ts';
import { QZ_Page } from './QZ_Page.ts';
import { type PageItem, QZ_PagePool } from './QZ_PagePool.ts';

const outline = (items: readonly PageItem[]): string => items.map(({ id, children = [] }) => `${id}(${outline(children)})`).join('');

test.each([
  { parents: { a: '', b: 'a', c: 'a', d: 'b', e: '' }, tree: 'a(b(d())c())e()' },
  { parents: { a: 'deleted', b: 'a' }, tree: 'a(b())' },
  { parents: { a: 'a', b: 'c', c: 'b', d: 'b' }, tree: 'a()b(d())c()' },
])('entries under $parents form the tree $tree', ({ parents, tree }) => {
  const pages = Object.entries(parents).map(([eid, parentPage]) => Object.assign(new QZ_Page(), { eid, parentPage }));
  QZ_PagePool.setPages(new OrderedList(pages));
  expect(outline(QZ_PagePool.getMap())).toBe(tree);
});
