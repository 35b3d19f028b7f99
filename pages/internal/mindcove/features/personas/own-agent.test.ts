/*
 * Checks who answers for a persona when an agent with a workspace is connected. The first chat
 * shows the persona's instructions and the user leaves the answer to the service; a second chat
 * with the same persona asks again, and there the agent is allowed to answer. Both chats share the
 * same mocks, so the last counts cover the whole test.
 */
import { expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import type { QZ_AIConceptBuilder_ID } from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import { openTestBoard } from '../../testing/openTestBoard.ts';
import { PersonaChat } from './PersonaChat.ts';

/**
 * A board with one persona, whose systemPrompt is the text that must appear before an answer is
 * asked for.
 */
const stored = `<component type="QZ_AIConceptBuilder_ID" eid="p" cid="p" x="5000" y="5000" w="360" h="400"><settings>${Object.entries({
  conceptBuilderId: 'own',
  characterName: 'Pim',
  systemPrompt: 'Begin each answer with what stands in notes.txt.',
})
  .map(([name, value]) => `<property name="${name}" type="String">${value}</property>`)
  .join('')}</settings></component>`;

test('an agent that reads files answers for a persona once its user has read the instructions; else the service does', async () => {
  const { editor, page } = await openTestBoard(stored);
  const [sendChat, conceptBuilderCall] = [
    vi.fn((_text: string, _handlers: object) => true),
    vi.fn(async (_data: object, _name: string) => {}),
  ];
  const agent = { isConnected: () => true, getAgentInfo: () => ({ hasWorkspace: true, name: 'agent' }), sendChat, cancelChat() {} };
  Object.assign(editor, { agentBridgeController: agent });
  const joinAll = async (data: object) => data;
  const rtc = {
    conceptBuilderCall,
    joinAll,
    events: new EventTarget(),
    memberCollection: { data: [] },
    conceptBuilderLocalMemory: async () => '',
    conceptBuilderFormatLocal: async () => {},
    offeredModels: async () => null,
  };
  Object.assign(qz_main, { rtc, agentBridgeController: agent });
  const chat = new PersonaChat(editor);
  chat.belongTo(page.getComponentByCID('p') as unknown as QZ_AIConceptBuilder_ID);
  // Counts the calls named 'chat' alone, since other calls may pass through the same mock.
  const questions = () => conceptBuilderCall.mock.calls.filter(([, name]) => name === 'chat').length;

  chat.say('Hello');
  await expect.element(screen.getByText(/what stands in notes\.txt/).last()).toBeVisible();
  await screen.getByRole('button', { name: 'Use Quazel AI' }).click();
  await expect.poll(questions).toBe(1);
  // The agent has received nothing so far, and the chat remembers that the service was chosen.
  expect([sendChat.mock.calls.length, chat.askedBrand]).toEqual([0, expect.objectContaining({ isLeftToService: true })]);

  chat.stop();
  // A new chat does not take over the earlier choice: the question has to appear again for the
  // click below to succeed.
  const again = new PersonaChat(editor);
  again.belongTo(page.getComponentByCID('p') as unknown as QZ_AIConceptBuilder_ID);
  again.say('Hello');
  await screen.getByRole('button', { name: 'Let it answer' }).click();
  await expect.poll(() => sendChat.mock.calls.length).toBe(1);
  // Still the one question from the first chat, so the service was not asked as well.
  expect(questions()).toBe(1);
});
