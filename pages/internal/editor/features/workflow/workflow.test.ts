/*
 * Tests the board controller in a test editor, with its service calls mocked. `open` prepares each
 * case: it resets the mocks, lists the stored columns and returns `columns`, which writes the
 * board as one line, such as `X(b)` for column X holding page b. The tests then act on the
 * controller and compare that line or the recorded calls.
 */
import { expect, test, vi } from 'vitest';
import { QZ_WorkflowManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pressInDialog } from '../../testing/press.ts';
import { QZ_WorkflowController } from './QZ_WorkflowController.ts';
import type { QZ_WorkflowBoard } from './records.ts';

/**
 * `Object.assign` changes the manager itself, the same object that the controller imports, so the
 * controller calls these mocks.
 */
const service = Object.assign(QZ_WorkflowManager, {
  listBoards: vi.fn(),
  createDefaultBoards: vi.fn(),
  deleteBoard: vi.fn(),
  editBoard: vi.fn(),
  listSortDate: vi.fn(),
});

const stored = [
  { id: 'x', name: 'X', workflowItemList: [{ id: 'b' }] },
  { id: 'y', name: 'Y' },
  { id: 'z', name: 'Z' },
];

async function open(role: 'Owner' | 'Reviewer' = 'Owner', boards = stored) {
  // Must come before the answers are set, as it clears those too.
  vi.resetAllMocks();
  service.listBoards.mockResolvedValue(boards);
  QZ_UserSession.setUser({ username: 'ada@example.com' } as never);
  const { editor } = await openTestEditor({ a: '', b: '', c: '' }, undefined, role);
  const boardSync = vi.fn();
  qz_main.rtc = { boardSync } as never;
  const { boardController } = new QZ_WorkflowController(editor);
  await boardController.listBoards();
  const columns = () => {
    // Needed before reading: stored cards carry only an id, and this step fills in their page
    // names and collects the unassigned pages.
    boardController.listUnAssignedItems();
    return boardController.boardCollection
      .map(({ name, workflowItemList }) => `${name}(${workflowItemList.map(({ pageName }) => pageName)})`)
      .join(' ');
  };
  return { boards: boardController, first: boardController.getBoardById('x') as QZ_WorkflowBoard, columns, boardSync };
}

test.each([
  { role: 'Owner', calls: 1 },
  { role: 'Reviewer', calls: 0 },
] as const)('as $role an empty project asks $calls times for the default boards', async ({ role, calls }) => {
  await open(role, []);
  expect(service.createDefaultBoards).toHaveBeenCalledTimes(calls);
});

// On success, page b loses its column and joins the unassigned ones, last of the tree first: c, b,
// a. On 'fail', the controller lists again, which brings X back with b.
test.each([
  { answer: 'success', shown: 'Unassigned(c,b,a) Y() Z()', told: [['deleteboard', 'x']] },
  { answer: 'fail', shown: 'Unassigned(c,a) X(b) Y() Z()', told: [] },
])('a deletion that is answered with $answer leaves $shown', async ({ answer, shown, told }) => {
  const { boards, first, columns, boardSync } = await open();
  service.deleteBoard.mockResolvedValue(answer);
  // Both run together because `deleteBoard` waits for the dialog to be answered.
  await Promise.all([boards.deleteBoard(first), pressInDialog('Delete')]);
  expect([columns(), boardSync.mock.calls]).toEqual([shown, told]);
});

test.each(['  ', ' X '])('the name "%s" changes nothing', async (text) => {
  const { boards, first } = await open();
  boards.editBoard = first;
  await boards.saveBoardTitle(text);
  expect([first.name, service.editBoard.mock.calls]).toEqual(['X', []]);
});

test("a co-editor's order is read from the service, as numbers", async () => {
  const { boards, columns } = await open();
  // The positions 2, 3 and 10 give X, Z, Y; compared as text, '10' would come first.
  service.listSortDate.mockResolvedValue([{ x: 2 }, { y: '10' }, { z: 3 }]);
  await boards.follow({ cmd: 'sortboard', boardid: '' });
  expect(columns()).toBe('Unassigned(c,a) X(b) Z() Y()');
});
