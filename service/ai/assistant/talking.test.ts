/*
 * Checks which content `Talking` hands on when something new is asked for: the open page where the
 * question draws on it, and an empty string where the board or page is just the place for it.
 */
import { expect, test } from 'vitest';
import { Talking } from './Talking.ts';

test.each([
  ['Make a kanban board from these notes', 'On the open page:\nBuy milk'],
  ['turn our ideas into a table', 'On the open page:\nBuy milk'],
  ['A mind map of this board, please', 'On the open page:\nBuy milk'],
  ['Add a table of prices to this board', ''],
  ['A poster for our board meeting', ''],
  ['Put a checklist on the page', ''],
])('“%s” is made of “%s”', async (question, content) => {
  const given: string[] = [];
  const work = async (_words: string, content: string) => {
    given.push(content);
    return { answer: 'Done.' };
  };
  const talker = { model: { context: async () => 8000 }, signal: AbortSignal.timeout(60_000), username: 'ada' };
  const query = { reqid: 'r', sessionid: '', question, page: 'Buy milk' };
  await new Talking().answer(talker as never, query, { tell() {}, handsFor: () => ({ work }) });
  // A single entry also proves that `work` was called exactly once.
  expect(given).toEqual([content]);
});
