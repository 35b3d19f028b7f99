/*
 * Checks that Messages orders turns by their number and not by their arrival, even when the list
 * is emptied in the middle of loading.
 */
import { expect, test } from 'vitest';
import { openTestBoard } from '../../testing/openTestBoard.ts';
import { Messages } from './Messages.ts';
import { PersonaChat } from './PersonaChat.ts';

test('the last answer stays when all comes anew while older messages are on their way', async () => {
  const { editor } = await openTestBoard();
  const chat = new PersonaChat(editor);
  const messages = new Messages(chat);
  const turn = (number: number) => [
    { turn: number, id: `q${number}`, role: 'user', content: 'Which one?' } as const,
    { turn: number, id: `a${number}`, role: 'assistant', content: 'The second.' } as const,
  ];
  messages.bring(turn(2));
  messages.showLoading(true);
  // Falls between the two showLoading() calls, so turn 2 arrives anew before the older turn 1
  // does.
  messages.clear();
  messages.bring(turn(2));
  messages.showLoading(false);
  messages.bring(turn(1));
  expect(chat.conversation.chatCollection.map(({ id }) => id)).toEqual(['q1', 'a1', 'q2', 'a2']);
});
