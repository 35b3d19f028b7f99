/*
 * Checks that queries put to the store at once wait for the table to be read, and that a failed
 * read reaches the caller as an error with no rows.
 */
import { expect, test, vi } from 'vitest';
import { LibraryDBWrapper } from './LibraryDBWrapper.ts';

/**
 * The first row has a quoted field with a comma and doubled quotes; the last ends in an empty
 * field.
 */
const table = 'id,setid,n,l,tags\n1,a,home.svg,home,"house, ""main"""\n2,a,hut.svg,hut,house\n3,b,house.svg,house,\n';

const ask = (library: LibraryDBWrapper, query: string, params: unknown[]) =>
  new Promise((resolve) => library.all(query, params, (error, rows) => resolve([error, rows.map(({ n }) => n)])));

// In the third case all three entries match, but a limit of one for each `setid` drops `hut.svg`.
test.each([
  ['SELECT * FROM icons WHERE setid = ?', ['a'], ['home.svg', 'hut.svg']],
  ['select * from icons where setid = ? limit ?', ['a', 1], ['home.svg']],
  ['SELECT ROW_NUMBER() OVER (PARTITION BY setid)', ['%house%', '%house%', 1], ['house.svg', 'home.svg']],
  ['anything', [], []],
])('"%s" is answered once the store is filled', async (query, params, files) => {
  // A new name gives each case an empty store; a filled one would not be loaded again.
  const library = new LibraryDBWrapper(crypto.randomUUID(), 'icons');
  void library.loadFromCSV(async () => table);
  expect(await ask(library, query, params)).toEqual([null, files]);
  library.close();
});

test('a table that cannot be read is the answer to every query', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const [library, error] = [new LibraryDBWrapper(crypto.randomUUID(), 'icons'), new Error('No table')];
  library.loadFromCSV(() => Promise.reject(error)).catch(() => {});
  expect(await ask(library, 'where setid = ?', ['a'])).toEqual([error, []]);
  library.close();
});
