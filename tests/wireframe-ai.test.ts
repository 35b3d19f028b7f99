/*
 * Follows one wireframe through the work of the AI while two people have it open, with a local
 * test model in place of a real one. The model picks its answer by the instructions it receives,
 * and the test holds back the answer to a change until the other person has edited too. What is
 * drawn is read from the document in each window, mostly in the window of the one who did not ask,
 * which shows that it was shared as well.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startTestModel, type TestRequest } from '#service/ai/model/startTestModel.ts';
import { openTogether } from './harness/open-together.ts';
import { startPainter } from './harness/start-painter.ts';

const widget = (widget: string, text: string, items: readonly string[] = []) => ({ widget, text, items, icon: '' });
const form = {
  title: 'Book a haircut',
  device: 'phone',
  menu: [],
  sections: [{ rows: [[widget('image', 'A barber at work')], [widget('input', 'Name')], [widget('button', 'Book')]] }],
};
/**
 * The 3 counts lines of the screen from the top: 1 is the title, 2 the image, 3 the field for the
 * name. So the new field lands between "Name" and the button. Of its text, "Phone" becomes the
 * label that the test sees.
 */
const fieldAdded = { title: null, changes: [{ do: 'add', after: 3, text: 'input: Phone | 0151 2345' }] };
const tasks = { title: 'To build', items: ['The field for the name', 'The button'] };

/** Answers by the instructions; a change waits until the test says so. */
const answerFor =
  (changed: Promise<unknown>) =>
  async ({ messages }: TestRequest) => {
    const instructions = JSON.stringify(messages[0]);
    // The order matters: whatever is neither a checklist nor a change gets the form, and only a
    // change waits.
    if (/You write a checklist/.test(instructions)) return JSON.stringify(tasks);
    if (!/You change numbered lines/.test(instructions)) return JSON.stringify(form);
    await changed;
    return JSON.stringify(fieldAdded);
  };

interface Drawn {
  readonly document: { readonly nodes: readonly { id: string; type: string; y: number; props: Record<string, string> }[] };
  change(name: string, fields: object): void;
}

/** The words of each widget from top to bottom. */
const shown = (window: Page) =>
  window.evaluate(() => {
    // Sorted by y, as the order of the nodes need not be the order on the screen. An image without
    // a source gives an empty string and one with a source gives 'picture', so the form first
    // reads 'Book a haircut', '', 'Name', 'Book'.
    const wireframe = qz_main.editorController?.page?.getComponentByCID('w') as Drawn | null | undefined;
    const nodes = wireframe?.document.nodes.toSorted((one, other) => one.y - other.y);
    return nodes?.map(({ props }) => props?.text ?? props?.label ?? props?.title ?? (props?.src ? 'picture' : ''));
  });

test('a screen comes from a sentence, changes while others work on it, gets its pictures, and becomes a finished one', async () => {
  // The executor of a promise runs at once, so goOn already holds the real resolve before the
  // model starts. The empty function is only there until then.
  let goOn = (_?: unknown) => {};
  const model = await startTestModel(answerFor(new Promise((resolve) => (goOn = resolve))));
  onTestFinished(() => model.close());
  const { ada, grace } = await openTogether(
    'Editor',
    ['<component type="QZ_Wireframe_ID" eid="w" cid="w" x="40" y="20" w="520" h="328"><settings></settings></component>'],
    { QZ_AI: model.url, QZ_AI_PICTURES: await startPainter() },
  );
  const say = async (words: string) => {
    await ada.locator('.editor-prompt > input').fill(words);
    await ada.keyboard.press('Enter');
  };
  const choose = (item: string) => ada.getByRole('complementary', { name: 'Properties' }).getByRole('button', { name: item }).click();
  await ada.getByRole('button', { name: 'Start with AI' }).click();
  await say('A booking form for a barber');
  const first = ['Book a haircut', '', 'Name', 'Book'];
  await expect.poll(() => shown(grace)).toEqual(first);
  await expect.poll(() => ada.evaluate(() => qz_main.editorController?.getSelectedComponents().map(({ cid }) => cid))).toEqual(['w']);
  await ada.getByRole('button', { name: 'Undo' }).click();
  await expect.poll(() => shown(grace)).toEqual([]);
  await ada.getByRole('button', { name: 'Redo' }).click();
  await expect.poll(() => shown(grace)).toEqual(first);

  await choose('Modify current wireframe');
  await say('a field for the phone number');
  // This edit falls between the request and its answer. It must have reached the asking window
  // before goOn() releases the answer; then the list with both 'Phone' and 'Reserve' proves that
  // the change was merged and did not overwrite the newer text.
  await grace.evaluate(() => {
    const wireframe = qz_main.editorController?.page?.getComponentByCID('w') as Drawn | null | undefined;
    wireframe?.change('write', { id: wireframe.document.nodes.find(({ type }) => type === 'button')?.id, text: 'Reserve' });
  });
  await expect.poll(() => shown(ada)).toContain('Reserve');
  goOn();
  for (const window of [ada, grace]) await expect.poll(() => shown(window)).toEqual(['Book a haircut', '', 'Name', 'Phone', 'Reserve']);

  await ada.getByRole('toolbar').getByRole('button', { name: 'AI', exact: true }).click();
  await ada.getByRole('menuitem', { name: 'Fill the pictures' }).click();
  await expect.poll(() => shown(grace)).toContain('picture');
  await ada.locator('#w image').first().waitFor();

  await choose('Convert with AI');
  await ada.getByRole('menuitem', { name: 'Check List' }).click();
  await ada.locator('.editor-prompt > input').press('Enter');
  await grace.getByText('The field for the name').waitFor();
  const told = JSON.stringify(model.asked.at(-1)?.messages);
  for (const words of ['image: A barber at work', 'input: Phone | 0151 2345', 'button: Reserve']) expect(told).toContain(words);

  await ada.evaluate(() => qz_main.editorController?.selectItems([qz_main.editorController.getComponentById('w') as never]));
  await choose('Render as a picture');
  const dialog = ada.getByRole('dialog', { name: 'Render as a picture' });
  await dialog.getByRole('radio', { name: /^Dark/ }).click();
  await dialog.getByRole('button', { name: 'Render', exact: true }).click();
  await dialog.getByText('300 × 200 px').waitFor();
  await dialog.getByRole('button', { name: 'Put beside it' }).click();
  await grace.locator('.qzImageCompWrapper').waitFor();

  // From here on no model listens. The failure must be told, and neither the typed sentence nor
  // the screen may be lost.
  model.close();
  await choose('Modify current wireframe');
  await say('a field for the town');
  await ada.getByText('The AI model does not answer. Is its server running?').first().waitFor();
  await expect.poll(() => ada.locator('.editor-prompt > input').inputValue()).toBe('a field for the town');
  await expect.poll(() => shown(ada)).toContain('Reserve');
});
