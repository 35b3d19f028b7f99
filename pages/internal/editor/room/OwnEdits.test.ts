/*
 * Takes edits left by earlier windows through resume, takeUnsent and confirm on one OwnEdits.
 */
import { expect, test } from 'vitest';
import type { Edit } from '#contract/rooms/edits.ts';
import { OwnEdits } from './OwnEdits.ts';

test('what an earlier window has left goes out as its own, and under the present address of a user who had another then', () => {
  const own = new OwnEdits('ida@new.example/this');
  const left = { cmd: 'replaced', document: 'page', number: 1 } as const;
  own.resume([
    { ...left, writer: 'ida@new.example/earlier' },
    { ...left, writer: 'ida@example.com/first' },
  ] as Edit[]);
  const sent = own.takeUnsent(9);
  expect(sent.map(({ writer }) => writer)).toEqual(['ida@new.example/earlier', 'ida@new.example/first']);
  // Both edits are number 1 of the same document, but confirm also compares the writer, so each
  // needs its own call.
  for (const edit of sent) own.confirm(edit);
  expect(own.size).toBe(0);
});
