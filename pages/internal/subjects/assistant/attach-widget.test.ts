/*
 * Checks which files may go along with a prompt and how the widget shows and drops them. The
 * functions for refusals are called directly, while the widget is driven through real elements in
 * the page.
 */
import { expect, test } from 'vitest';
import { attachmentRefusal, QZ_AIAttachWidget, tooLarge } from './QZ_AIAttachWidget.ts';

/**
 * An empty `type` leaves the decision to the extension of the name.
 */
const file = (name: string, type = '', size = 1) => new File([new Uint8Array(size)], name, { type });

// The limit itself still passes: 512000 bytes of text go along, one more is refused.
test.each([
  [file('NOTES.MD'), undefined],
  [file('a.pdf'), undefined],
  [file('a.txt', 'text/plain', 500 * 1024), undefined],
  [file('a.txt', 'text/plain', 500 * 1024 + 1), 'Document too large. Maximum size is 500KB.'],
  [file('a.pdf', '', 5 * 2 ** 20 + 1), 'PDF too large. Maximum size is 5MB.'],
  [file('a.png', 'image/png', 10 * 2 ** 20 + 1), 'Image too large. Maximum size is 10MB.'],
  [file('a.exe'), 'Unsupported file. Pick an image, text, or PDF.'],
])('%o may go along, or the user hears why not', (given, refusal) => expect(attachmentRefusal(given)).toBe(refusal));

test('a composer that reads more kinds of files minds only their size', () => {
  // A .docx is of no known kind, so no limit applies, whereas 'text/vtt' counts as text by its
  // type.
  expect(tooLarge(file('Plan.docx', '', 6 * 2 ** 20))).toBeUndefined();
  expect(tooLarge(file('Talk.vtt', 'text/vtt', 2 ** 20))).toMatch('500KB');
});

test('the last file stands beside the prompt until it is removed, and the web is searched once', () => {
  const [buttonContainer, indicatorContainer, input] = ['div', 'div', 'input'].map((name) =>
    document.body.appendChild(document.createElement(name)),
  ) as [HTMLElement, HTMLElement, HTMLInputElement];
  const widget = new QZ_AIAttachWidget({ buttonContainer, indicatorContainer, input: () => input, features: { webSearch: true } });
  widget.mount();
  widget.attach(file('first.txt'));
  widget.attach(file('a-name-of-26-letters-it.txt'));
  expect(indicatorContainer.textContent.trim()).toBe('a-name-of-26-letters-it...');
  indicatorContainer.querySelector('button')?.click();
  expect([widget.getPending(), indicatorContainer.textContent]).toEqual([null, '']);
  input.value = 'Rain';
  widget.searchWeb();
  // The first call put a space after 'Rain' and then the token; this one finds the token and adds
  // nothing.
  widget.searchWeb();
  expect(input.value).toBe('Rain (search the web)');
  widget.destroy();
  expect(buttonContainer.querySelector('button')).toBeNull();
});
