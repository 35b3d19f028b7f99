/*
 * Makes random edits to one page and applies the changes it sends to a second page built from the
 * same seed. The XML kept for each undo step is the yardstick: both pages must match it while
 * editing, then back by undo and forward by redo, and some of the states must also survive loading
 * into a new page.
 */
import { expect, test } from 'vitest';
import type { Change } from '#contract/rooms/changes.ts';
import { editAtRandom, pageOfSomeKinds, randomNumbers } from '../../testing/random-edits.ts';
import { QZ_ChangeManager } from '../QZ_ChangeManager.ts';
import { QZ_Page } from '../QZ_Page.ts';
import { loadPage } from '../saved/load-page.ts';
import { applyChange } from './apply-change.ts';

const seeds = Array.from({ length: 8 }, (_, index) => index + 1);

test.each(seeds)('random edits %i: undone, redone, saved and heard by a co-editor, the page is the same at every step', async (seed) => {
  const random = randomNumbers(seed);
  const { page, copy } = await pageOfSomeKinds(random);
  const { page: theirs } = await pageOfSomeKinds(randomNumbers(seed));
  const changes: Promise<void>[] = [];
  // The round trip through JSON leaves the second page no object in common with the sender.
  const changeSync = (change: Change) => changes.push(applyChange(theirs, JSON.parse(JSON.stringify(change))));
  Object.assign(globalThis, {
    qz_main: { editorController: { page, rights: { mayTakePart: true }, use: async () => undefined }, rtc: { changeSync } },
  });
  const expectPages = async (state: string) => {
    await Promise.all(changes.splice(0));
    expect(page.formXML()).toBe(state);
    expect(theirs.formXML()).toBe(state);
  };

  const states = [page.formXML()];
  while (states.length <= 101) {
    editAtRandom(page, copy, random);
    // An edit that adds no undo step must leave the page as the last state has it.
    if (page.undo.length === states.length) states.push(page.formXML());
    await expectPages(states.at(-1) as string);
  }
  for (const state of states.toReversed()) {
    await expectPages(state);
    // There are 102 states but 101 steps, so the last call finds nothing to undo and must change
    // nothing.
    QZ_ChangeManager.execUndo();
  }
  for (const state of states) {
    await expectPages(state);
    QZ_ChangeManager.execRedo();
  }
  expect([page.undo.length, page.redo.length]).toEqual([101, 0]);
  for (const state of states.filter((_state, index) => index % 10 === 0)) {
    const opened = Object.assign(new QZ_Page(), { eid: 'page' });
    await loadPage(opened, state);
    expect(opened.formXML()).toBe(state);
  }
});
