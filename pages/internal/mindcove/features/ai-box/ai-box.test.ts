/*
 * Drives an AIBox without a real editor: a fake one hands out a fake assistant and a fake store,
 * which record what reaches them. The tests set the box's text directly, call its methods, and
 * compare the words sent, the boards imported and the alerts that stand open.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { AIBox } from './AIBox.ts';
import type { LibraryPrompt } from './PromptLibrary.ts';

// Drawing the box reads its controllers from this global, so it must exist before the first
// render; being empty, it leaves skill and connectors undefined.
vi.stubGlobal('qz_main', {});

/**
 * Builds a box with fakes of its own for each call. Dialogs are closed when the test ends, or an
 * alert left open would be counted by alerts() in the next case.
 */
function openBox({ attachment = null as object | null, isBusy = false } = {}) {
  const sent: string[] = [];
  const imported = vi.fn();
  const assistant = { attachment, _vekaTurnActive: isBusy, openAndSendMessage: (words: string) => sent.push(words) };
  const store = { importTemplateHandler: imported };
  const use = async (name: string) => ({ hvoController: assistant, storeController: store })[name];
  const box = new AIBox({ use } as unknown as BoardController);
  onTestFinished(() => {
    for (const dialog of document.querySelectorAll('dialog')) dialog.close();
    closeDialogs();
  });
  return { box, sent, store, imported };
}

const alerts = () => [...document.querySelectorAll('dialog[open]')].map(({ ariaLabel }) => ariaLabel);

// The first text has 1002 characters with its blanks and still passes, because the limit applies
// after trimming. The last two columns are the words sent and the alerts open.
test.each([
  ['a prompt of 1000 characters, without its blanks', ` ${'x'.repeat(1000)} `, {}, [`Generate new: ${'x'.repeat(1000)}`], []],
  ['one character more', 'x'.repeat(1001), {}, [], ['Prompt cannot be more than 1000 characters.']],
  ['nothing', ' ', {}, [], ['Prompt cannot be empty.']],
  ['only a file that lies in the conversation', '', { attachment: { name: 'Notes' } }, ['Make something of “Notes”'], []],
  ['a prompt while Veka answers: it stays', 'bees', { isBusy: true }, [], []],
])('%s', async (_case, text, options, expected, said) => {
  const { box, sent } = openBox(options);
  box.text = text;
  void box.generateAI();
  // As a held key does.
  void box.generateAI();
  await vi.waitFor(() => expect([sent, alerts()]).toEqual([expected, said]), 30_000);
  expect(box.text).toBe(expected.length > 0 ? '' : text);
});

test('a prompt of the library brings its finished board, whatever is written then, and the choice holds for the next', async () => {
  const { box, sent, store, imported } = openBox();
  const prompt = (id: string) => ({ id, name: 'Retro', description: 'Look back', catType: 'retro,planning' }) satisfies LibraryPrompt;
  box.pickPrompt(prompt('a'));
  expect([box.text, box.takesBoard]).toEqual(['Look back - retro,planning', false]);
  // The choice is kept apart from the picked prompt, so picking the second prompt starts with the
  // switch on, where the first started with it off.
  box.takeBoard(true);
  box.pickPrompt(prompt('b'));
  box.text = 'something else';
  await box.generateAI();
  // Nothing is sent, because a picked prompt with its board chosen goes to the store before the
  // text is even looked at.
  expect([sent, imported.mock.calls.length, Reflect.get(store, 'currentStoreItem')]).toMatchObject([
    [],
    1,
    { id: 'b', itemType: 'template' },
  ]);
});

test('a type brings how its prompts begin; one without a file leaves nothing', async () => {
  fakeService({}, { 'mindmap.json': JSON.stringify({ inputPrefix: 'Mind map about ', prompts: [] }) });
  const { box } = openBox();
  const begun = box.changePrompt('mindmap');
  // Stands for typing while the examples load. changePrompt has cleared the text before its first
  // wait, so these words survive and the prefix is put in front of them.
  box.text = 'bees';
  await begun;
  expect([box.text, box.prompts?.buttonLabel]).toEqual(['Mind map about bees', 'Prompts']);
  await box.changePrompt('nothing');
  expect([box.text, box.prompts]).toEqual(['', undefined]);
});
