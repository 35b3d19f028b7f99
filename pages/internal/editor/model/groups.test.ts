/*
 * Checks how components and groups nest, and how groups are stored and read back. The nesting is
 * written out as a short text, so that a test can compare the whole tree after a change and again
 * after undoing it. Groups are built through `QZ_ChangeManager.edit`, one step for each call of
 * `group`, which the counts of undo steps rely on. The last test goes through `loadPage` and
 * `formXML` instead.
 */
import '../components/base/kinds.ts';
import { beforeEach, expect, test } from 'vitest';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { isGroup } from './PropertyStore.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Group } from './QZ_Group.ts';
import { QZ_Page } from './QZ_Page.ts';
import { loadPage } from './saved/load-page.ts';

let page: QZ_Page;

/** A page with the components a to e. Its groups are written as `outer(inner(a b) c)`. */
beforeEach(() => {
  page = new QZ_Page();
  for (const id of 'abcde') page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: id, cid: id }));
  // There is no `rtc` here, so grouping has to work without a channel to co-editors.
  Object.assign(globalThis, { qz_main: { editorController: { page } } });
});

const write = (group: QZ_Group): string =>
  `${group.GROUPID}(${group.children.data.map((member) => (isGroup(member) ? write(member) : member.cid)).join(' ')})`;
/**
 * Groups with a parent are left out because `write` already puts them inside it.
 */
const written = () =>
  page.groupManager.groups
    .filter(({ parent }) => !parent)
    .map(write)
    .join(' ');

/** Puts components and groups into a group as one step. */
function group(gid: string, ...members: string[]): void {
  const { groupManager } = page;
  // An id is looked up as a component first and then as a group. One that is neither drops out
  // silently, so a typing error in a test shows only in the result.
  const items = members.flatMap((id) => page.getComponentByCID(id) ?? groupManager.getGroupByID(id) ?? []);
  QZ_ChangeManager.edit(items, (item) => groupManager.addGroup(gid, item));
}

/**
 * Components stand before groups, whatever the order they were added in: c comes after `inner` in
 * the setup but is written first.
 */
const nested = 'outer(c inner(a b))';

// Groups that lose their last member vanish, as `inner` and `outer` do when a, b and c are taken
// out. Dissolving `outer` leaves c without a group and `inner` at the top. The last two rows would
// close a circle, so they must change nothing and leave no step.
test.each([
  { change: 'grouping', act: () => group('new', 'd', 'e'), groups: `${nested} new(d e)` },
  { change: 'taking a member out of another group', act: () => group('new', 'c', 'd'), groups: 'new(c d) outer(inner(a b))' },
  { change: 'taking the last members out', act: () => group('new', 'a', 'b', 'c'), groups: 'new(a b c)' },
  { change: 'putting a group into a new one', act: () => group('new', 'outer', 'd'), groups: `new(d ${nested})` },
  { change: 'dissolving', act: () => QZ_ChangeManager.edit(['outer'], (gid) => page.groupManager.clearGroup(gid)), groups: 'inner(a b)' },
  { change: 'putting a group into itself', act: () => group('outer', 'outer'), groups: nested, steps: 0 },
  { change: 'putting a group into one within it', act: () => group('inner', 'outer'), groups: nested, steps: 0 },
])('$change gives $groups, and undoing gives the groups before', ({ act, groups, steps = 1 }) => {
  group('inner', 'a', 'b');
  group('outer', 'inner', 'c');
  act();
  // The setup makes two steps, and the change adds one or none.
  expect([written(), page.undo.length]).toEqual([groups, 2 + steps]);
  // Without a step of its own, undoing would take back the setup's second step and `outer` with
  // it.
  if (steps) QZ_ChangeManager.execUndo();
  expect(written()).toBe(nested);
});

test('what lies in a group, at any depth', () => {
  group('inner', 'a', 'b');
  group('outer', 'inner', 'c');
  const { groupManager } = page;
  const [a, d] = ['a', 'd'].map((cid) => page.getComponentByCID(cid)) as [QZ_Rectangle2, QZ_Rectangle2];
  // Set on `outer` alone: the answers for `inner`, and for a inside it, have to come from the
  // group above.
  Object.assign(groupManager.getGroupByID('outer') ?? {}, { symbolid: 'button', HIDE: true });
  expect(groupManager.getGroupByID('outer')?.components.map(({ cid }) => cid)).toEqual(['c', 'a', 'b']);
  // The outer group is the first argument.
  expect([groupManager.isChildGroup('outer', 'inner'), groupManager.isChildGroup('inner', 'outer')]).toEqual([true, false]);
  expect([groupManager.isCompInGroup(a, 'outer'), groupManager.isCompInGroup(d, 'outer')]).toEqual([true, false]);
  expect([groupManager.isGroupSymbol('inner'), groupManager.isHidden('inner'), groupManager.isHidden('')]).toEqual([true, true, false]);
  expect([a, d].map(({ element }) => element.hidden)).toEqual([true, false]);
});

test('groups read back as they were stored, and those that lie in themselves stand at the top', async () => {
  const component = (cid: string, gid: string) => `<component type="QZ_Rectangle2" eid="${cid}" cid="${cid}" groupID="${gid}"></component>`;
  // `g` and `h` name each other as parent, so neither can be placed inside the other. `unheard` is
  // named only by a component, and `empty` has no members.
  const groups = [
    `<qzgroup id="g" name="A &quot;b&quot;" primary="true" interactJson='{"on":"click"}' hide="true" size="true" later="1" parent="h"></qzgroup>`,
    '<qzgroup id="h" symbol="true" symbolid="s" parent="g"></qzgroup><qzgroup id="empty" name="Empty" parent=""></qzgroup>',
    `<linkedGroups><linkgid group='h'>click:--:page:--:a&amp;b</linkgid></linkedGroups>`,
  ];
  const page = new QZ_Page();
  await loadPage(page, `${component('1', 'g')}${component('2', 'h')}${component('3', 'unheard')}${groups.join('')}`);
  // `unheard` is made for its component, while `empty` is not listed here, though it is still
  // saved below.
  expect(page.groupManager.groups.map(write)).toEqual(['g(1)', 'h(2)', 'unheard(3)']);
  const saved = page.formXML();
  for (const part of [`name="A &quot;b&quot;" primary="true" interactJson='{&quot;on&quot;:&quot;click&quot;}' hide="true"`, 'later="1"']) {
    expect(saved).toContain(part);
  }
  // The parents are saved as they were read, circle included. The old link of `h` has become an
  // action whose page id is a&b, escaped once for the attribute.
  for (const part of [' symbol="true" symbolid="s" parent="g">', 'name="Empty"', '&quot;pageid&quot;:&quot;a&amp;b&quot;']) {
    expect(saved).toContain(part);
  }
  const again = new QZ_Page();
  await loadPage(again, saved);
  // A second round changes nothing, so the old link is not turned into another action with a new
  // id.
  expect(again.formXML()).toBe(saved);
});
