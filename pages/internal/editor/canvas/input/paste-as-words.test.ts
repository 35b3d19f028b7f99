import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pasteAsWords } from './paste-as-words.ts';

const shape = (id: string, x: number, y: number, text: string) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="${x}" y="${y}" w="100" h="100"><settings><property name="text" type="String">${text}</property></settings></component>`;
const shapes =
  shape('a', 200, 8, 'Too &lt;b&gt;slow&lt;/b&gt;') + shape('b', 0, 300, 'Last') + shape('c', 0, 10, 'First') + shape('d', 400, 0, '');

test.each([
  ['textarea', 'First\nToo slow\nLast'],
  ['input', 'First Too slow Last'],
] as const)('the words of copied components are pasted into %s in the order in which one reads them', async (name, expected) => {
  const { editor } = await openTestEditor({ first: `<component type="Page"><children>${shapes}</children></component>` });
  editor.selectAll();
  editor.editManager.copyComponent();
  const field = document.body.appendChild(document.createElement(name)) as HTMLTextAreaElement | HTMLInputElement;
  field.focus();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', editor.editManager.copied);
  (field as HTMLElement).addEventListener('paste', pasteAsWords);
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await expect.poll(() => field.value).toBe(expected);
});
