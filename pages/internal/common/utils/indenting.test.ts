import { expect, test } from 'vitest';
import { indentSelected } from './indenting.ts';

/** "[" and "]" stand around what is selected, "|" at a caret. */
test.each([
  ['one|two', false, 'one  |two'],
  ['a\n[b\nc]\nd', false, 'a\n[  b\n  c]\nd'],
  ['a[b\n]c', false, '[  ab]\nc'],
  ['[a\n b\n    c]', true, '[a\nb\n  c]'],
  ['a\n  b|c\nd', true, 'a\n[bc]\nd'],
  ['[a\n\nb]', false, '[  a\n  \n  b]'],
])('%j, outwards: %s, is %j', (before, isOut, after) => {
  const written = document.createElement('div');
  Object.assign(written, { contentEditable: 'plaintext-only' });
  written.style.whiteSpace = 'pre';
  for (const field of [document.createElement('textarea'), written]) {
    document.body.append(field);
    const text = before.replace(/[[\]|]/g, '');
    const from = before.search(/[[|]/);
    const to = before.includes('|') ? from : before.indexOf(']') - 1;
    field.focus();
    if (field instanceof HTMLTextAreaElement) {
      field.value = text;
      field.setSelectionRange(from, to);
    } else {
      field.textContent = text;
      getSelection()?.setBaseAndExtent(field.firstChild as Text, from, field.firstChild as Text, to);
    }
    indentSelected(field, isOut);
    expect(field instanceof HTMLTextAreaElement ? field.value : field.textContent).toBe(after.replace(/[[\]|]/g, ''));
    expect(String(getSelection())).toBe(/\[(.*)\]/s.exec(after)?.[1] ?? '');
    field.remove();
  }
});
