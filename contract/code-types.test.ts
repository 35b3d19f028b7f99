/*
 * Checks which code type a category leads to, and that an unknown id gets the first.
 */
import { expect, test } from 'vitest';
import { codeTypeFor, codeTypeOf } from './code-types.ts';

test('who works with the components of a platform is offered its code first', () => {
  const names = ['', 'Lattico essentials', 'Bootstrap 5', 'iOS and Android', 'iPad', 'iPhone 15', 'MacOS', 'Flutter for Windows'];
  // 'Flutter for Windows' fits two patterns; Windows wins, as it is later in the table.
  expect(names.map((name) => codeTypeFor(name).name)).toEqual([
    'Tailwind CSS',
    'Tailwind CSS',
    'Bootstrap',
    'Android',
    'iPadOS',
    'iOS',
    'macOS',
    'Windows',
  ]);
  expect(codeTypeOf('of another version').id).toBe('ct_tailwind');
});
