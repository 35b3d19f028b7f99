/*
 * Holds the kinds against what the AI can make: a kind that offers generating, beyond mere
 * converting, must be among the classes of the made things, and the icon of each made thing must
 * be in the shipped set.
 */
import { beforeEach, expect, test } from 'vitest';
import icons from '#common/icons.json';
import { classesOf, madeNames, thingOf } from '#contract/ai/things.ts';
import { openPanels } from '../../testing/panels-at-hand.ts';
import type { Generated } from './GeneratingToolbar.ts';
import { kindNames, loadKind } from './kinds.ts';

beforeEach(openPanels);

// Another test sees to it that each of these has a writer.
test('the AI can make all that components offer to generate', async () => {
  const known = new Set<string>(madeNames.flatMap(classesOf));
  const offered: string[] = [];
  for (const name of kindNames) {
    const { generating } = new (await loadKind(name)).Component() as Partial<Generated>;
    if (generating && !generating.onlyConverts) offered.push(name);
  }
  // Without this, the next check would also pass on an empty list, as when no component had
  // `generating`.
  expect(offered).toContain('QZ_Kanban_ID');
  expect(offered.filter((name) => !known.has(name))).toEqual([]);
});

test('whatever the AI can make has an icon that ships', () => {
  expect(madeNames.filter((name) => !(thingOf(name).icon in icons))).toEqual([]);
});
