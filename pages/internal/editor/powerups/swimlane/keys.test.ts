/*
 * Checks the keys of a swimlane on the component alone, without opening an editor page. Each case
 * selects B among three lanes, presses one key, and compares order, heights and selection.
 */
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { powerUpAlone } from '#editor/testing/power-up-alone.ts';
import { QZ_Swimlane_ID } from './QZ_Swimlane_ID.ts';

// Shift and ArrowDown take 10 from C for B, so the sum stays 300. After Delete the other lanes
// keep their 100 and nothing is selected.
test.each([
  ['Alt and an arrow move it', { key: 'ArrowUp', altKey: true }, ['B 100', 'A 100', 'C 100'], 'B'],
  ['Shift and an arrow move its lower edge', { key: 'ArrowDown', shiftKey: true }, ['A 100', 'B 110', 'C 90'], 'B'],
  ['an arrow goes on to the next', { key: 'ArrowDown' }, ['A 100', 'B 100', 'C 100'], 'C'],
  ['Delete removes it', { key: 'Delete' }, ['A 100', 'C 100'], ''],
])('with a lane selected, %s', (_what, key, expected, selected) => {
  const rows = ['A', 'B', 'C'].map((id) => ({ id, title: id, height: 100 }));
  const swimlane = powerUpAlone(new QZ_Swimlane_ID(), { swimlaneData: encodeDocument({ rows }), esize: { width: 600, height: 300 } });
  swimlane.selectRow('B');
  swimlane.pressKey(new KeyboardEvent('keydown', key));
  expect(swimlane.document?.rows.map(({ title, height }) => `${title} ${height}`)).toEqual(expected);
  expect(swimlane.selectedRowId).toBe(selected);
});
