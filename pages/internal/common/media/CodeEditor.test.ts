/*
 * Types into the editor in a real browser and compares its field with the highlighted copy, in
 * text and in place.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { htmlEncode } from '../utils/escaping.ts';
import { CodeEditor } from './CodeEditor.ts';

test('what is typed shows highlighted, in the same place', async () => {
  document.body.innerHTML = '<div id="host" style="width: 300px"></div>';
  const highlighter = (text: string) => htmlEncode(text).replace(/\d+/g, '<b>$&</b>');
  const editor = new CodeEditor('#host', { value: 'let a = 1;\n', highlighter });
  const updated = vi.fn();
  editor.onUpdate(updated);
  await userEvent.type(editor.textarea, '<i>2');
  expect(editor.value).toBe('let a = 1;\n<i>2');
  expect(updated).toHaveBeenLastCalledWith(editor.value);
  // The typed `<i>` must arrive as text: the child elements are just the two numbers that the
  // highlighter marks.
  expect([editor.pre.textContent, [...editor.pre.children].map(({ textContent }) => textContent)]).toEqual([
    'let a = 1;\n<i>2\n',
    ['1', '2'],
  ]);

  // These 240 characters wrap at 300px, so a field that did not grow would have to scroll.
  editor.update('a long line '.repeat(20));
  const [field, copy] = [editor.textarea, editor.pre].map((element) => element.getBoundingClientRect());
  expect(field).toEqual(copy);
  expect(editor.textarea.scrollHeight).toBeLessThanOrEqual(editor.textarea.clientHeight);
});
