/*
 * Presses one part of a power-up that is not entered and checks that the next input acts on that
 * same part. `press` turns the box of the part into a click on the component's outer element,
 * which selects the component as a whole. A letter, Enter or a slow second click follows, and the
 * tests read the focus, the presence and the document to see where it went.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { isTextField } from '#common/utils/focus.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { PowerUp } from './PowerUp.ts';

/**
 * A title that landed in the first list would stand before `Card two` in the JSON, and the
 * patterns below would not match it.
 */
const lists = encodeDocument({
  columns: ['one', 'two'].map((id) => ({ id, title: id, cards: [{ id: `${id}-card`, title: `Card ${id}` }] })),
  settings: {},
});

/** Presses a place of the component as a whole: the first click selects it. */
async function press({ element, ground }: PowerUp, selector: string): Promise<void> {
  const pressed = ground.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
  const around = element.getBoundingClientRect();
  // The position counts from the corner of the component, 12 and 8 pixels into the part. With
  // `force` the click does not wait for the element to be free of what covers it.
  await userEvent.click(element, { position: { x: pressed.x - around.x + 12, y: pressed.y - around.y + 8 }, force: true });
}

const sheet = ['QZ_Spreadsheet_ID', 'text', ''] as const;
/**
 * Rows and columns count from 0 here, so this is the cell that the document calls `B2`.
 */
const secondCell = 'td[data-row="1"][data-col="1"]';

test.each<[string, readonly [string, string, string], string, RegExp]>([
  ['a cell of a spreadsheet', sheet, secondCell, /"B2":"9"/],
  ['a cell of a table', ['QZ_BoardTable_ID', 'text', ''], 'tr[data-row]:nth-child(2) td[data-field]', /"rows":\[\{[^}]*\{\}[^[]*"9"/],
  ['a topic of a map', ['QZ_MindMap_ID', 'text', ''], '.map-topic[aria-level="2"]', /"topic":"9"/],
  ['a list of a Kanban board', ['QZ_Kanban_ID', 'kanbanData', lists], '[data-id=two] .kanban-card', /"Card two".*"title":"9"/],
  ['a group of tasks', ['QZ_GanttChart_ID', 'ganttData', lists], '[data-id=two] .gantt-task', /"Card two".*"title":"9"/],
])('what is typed comes into %s that was pressed before', async (_, stored, selector, written) => {
  const { editor, powerUp } = await openPowerUp<PowerUp>(storedPowerUp(...stored));
  await press(powerUp, selector);
  // The press alone must not enter it, or the letter would only show what a user does who is
  // already inside.
  expect(powerUp.presence.isEntered).toBe(false);
  // As on a board, where letters write in what is selected.
  addEventListener('keydown', (event) => editor.writeIn(powerUp, event), { once: true });
  await userEvent.keyboard('9');
  await expect.poll(() => isTextField(document.activeElement)).toBe(true);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => JSON.stringify(powerUp.document)).toMatch(written);
});

test('Enter, and a slow second click on the same spot, enter it there', async () => {
  const { editor, powerUp } = await openPowerUp<PowerUp>(storedPowerUp(...sheet));
  const selected = () => powerUp.ground.querySelector('td[aria-selected=true]')?.getAttribute('data-row');
  await press(powerUp, secondCell);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => [powerUp.presence.isEntered, selected()]).toEqual([true, '1']);
  await userEvent.click(editor.canvas.holder, { position: { x: 8, y: 8 } });
  await press(powerUp, secondCell);
  // The pause parts the two presses, so that the next one is no half of a double click, and shows
  // that the first does not enter it late.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(powerUp.presence.isEntered).toBe(false);
  await press(powerUp, secondCell);
  await expect.poll(() => [powerUp.presence.isEntered, selected()]).toEqual([true, '1']);
});
