import { expect, test } from 'vitest';
import { placeBeside } from './drag.ts';

test.each([
  { fetched: 'abc', placed: 'cab' },
  { fetched: 'ab', placed: 'ab' },
])('a drag that began before the list was fetched again as $fetched gives $placed', ({ fetched, placed }) => {
  const items = [...fetched].map((id) => ({ id }));
  expect(placeBeside(items, { id: 'c' }, { id: 'a' }, 'before').map(({ id }) => id)).toEqual([...placed]);
});
