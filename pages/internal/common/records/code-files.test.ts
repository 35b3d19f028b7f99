/*
 * Checks how empty and missing values of a source turn into the defaults of code file records.
 */
import { expect, test } from 'vitest';
import { QZ_FileModeItem, QZ_FileModeRevisionItem } from './code-files.ts';

// An empty id becomes null, but a sortorder of 0 stays, because only null or undefined gives way
// to -1.
test.each([
  { source: { id: '', name: null, sortorder: 0, generated: false }, file: { id: null, name: '', sortorder: 0, generated: false } },
  { source: { id: 'f', name: 'Page' }, file: { id: 'f', name: 'Page', parentid: null, sortorder: -1, generated: false } },
])('a code file from $source', ({ source, file }) => {
  expect(new QZ_FileModeItem().cast(source)).toMatchObject(file);
});

test('a revision without a file names the empty one', () => {
  expect([new QZ_FileModeRevisionItem().fileid, new QZ_FileModeRevisionItem().cast({ id: 'r' }).fileid]).toEqual([null, '']);
});
