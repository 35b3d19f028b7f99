import { expect, test } from 'vitest';
import { focusedElement, isTextField, selectionAt, targetOf } from './focus.ts';

test('a field in a shadow root within another is found by its events, its focus and what is marked', () => {
  const outer = document.body.appendChild(document.createElement('div'));
  const inner = outer.attachShadow({ mode: 'open' }).appendChild(document.createElement('div'));
  const root = inner.attachShadow({ mode: 'open' });
  root.innerHTML = '<button>Go</button><p contenteditable>Some text</p>';
  const [button, text] = [...root.children] as [HTMLElement, HTMLElement];

  const targets: (Element | null)[] = [];
  addEventListener('keydown', (event) => targets.push(event.target as Element, targetOf(event)), { once: true });
  text.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, composed: true }));
  expect(targets).toEqual([outer, text]);

  button.focus();
  expect([focusedElement(), isTextField(focusedElement())]).toEqual([button, false]);
  text.focus();
  expect([focusedElement(), isTextField(focusedElement())]).toEqual([text, true]);
  selectionAt(text)?.selectAllChildren(text);
  expect(String(selectionAt(text))).toBe('Some text');
  outer.remove();
  expect(focusedElement()).toBe(document.body);
});
