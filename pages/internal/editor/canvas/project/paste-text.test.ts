import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pasteText } from './paste-text.ts';

test('a sentence that is pasted near the edge of a phone’s page lies on it as a whole', async () => {
  const { editor } = await openTestEditor({});
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  await pasteText(editor, 'Our bakery opens at six in the morning and closes when the last loaf is gone.', { x: 370, y: 5 });
  const [text] = editor.getSelectedComponents();
  expect(text).toMatchObject({ x: 16, y: 16, width: 358 });
  expect(text?.height).toBeGreaterThan(30);
});
