/*
 * Pins down how a mapping of item fields to parts is fitted to its options, checked for gaps and
 * edited column by column. Two sets of options, one with fixed slots and one with free columns,
 * run against automations that differ only in their `make`. The edits return new automations, so
 * one starting value can serve several checks.
 */
import { expect, test } from 'vitest';
import { automationOf, exampleCatalogue } from './catalogue.fixture.ts';
import { fitMapping, mappedKeys, mappingOf, type PlaceOptions, placeTodo, renameColumn, setMapping } from './mapping.ts';
import type { Automation } from './record.ts';

/**
 * Without `readBy` this is in copy mode, the only one in which required slots must be filled.
 * `more` is spread last, so a case can replace `read` too.
 */
const placing = (fields: Record<string, string>, more: Partial<Automation['make']> = {}): Automation =>
  automationOf({
    when: { kind: 'schedule', every: 'day' },
    sourceApp: 'mail',
    in: { mode: 'new' },
    make: { type: 'kanban', read: { query: 'latest' }, build: 'place', place: { fields }, ...more },
  });

/**
 * The default for `gone` has no slot, so the suggestions must leave it out.
 */
const card: PlaceOptions = {
  ok: true,
  fields: [
    { path: 'subject', label: 'Subject' },
    { path: 'date', label: 'Date' },
  ],
  slots: [
    { key: 'title', label: 'Title', required: true },
    { key: 'due', label: 'Due date', required: true },
    { key: 'note', label: 'Note' },
  ],
  defaults: { title: 'subject', due: 'date', gone: 'subject' },
};
const table: PlaceOptions = { ok: true, columns: true, fields: card.fields ?? [], defaults: { Subject: 'subject' } };

// One entry that survives is enough to keep the suggestions out; they come only when every entry
// was dropped.
test.each<[string, Record<string, string>, PlaceOptions, Record<string, string>]>([
  ['fixed texts and what AI fills stay', { title: '=Mail', due: '*', note: 'gone' }, card, { title: '=Mail', due: '*' }],
  ['where nothing is left, the suggestions come', { title: 'gone', other: 'subject' }, card, { title: 'subject', due: 'date' }],
  ['a table keeps its own columns', { Who: 'subject', When: 'gone' }, table, { Who: 'subject' }],
  ['AI fills all columns under their names', { Who: 'subject' }, { ...table, aiFills: true }, { Who: '*' }],
  ['and invents none', {}, { ...table, aiFills: true }, {}],
  ['what cannot be placed stays as it was', { title: 'gone' }, { ok: false }, { title: 'gone' }],
])('%s', (_, before, options, after) => {
  const fitted = fitMapping(placing(before), options);
  expect(mappingOf(fitted)).toEqual(after);
  // `toBe` asks for the very same object: fitting what already fits must not make a copy.
  expect(fitMapping(fitted, options)).toBe(fitted);
});

// When AI picks the items, open slots are no obstacle, but a table without columns still is,
// because columns are checked before the mode. With `read: null` a list is yet to be picked, so
// nothing is said about the mapping.
test.each<[string | undefined, Automation, PlaceOptions?]>([
  ['Pick what goes in title and due date so it can work.', placing({}), card],
  ['Pick what goes in due date so it can work.', placing({ title: 'subject' }), card],
  [undefined, placing({}, { readBy: 'ai' }), card],
  ['Add at least one column.', placing({}, { readBy: 'ai' }), table],
  ['No.', placing({}), { ok: false, reason: 'No.' }],
  [undefined, placing({}, { read: null }), card],
  [undefined, placing({})],
])('%s', (todo, automation, options) => expect(placeTodo(automation, exampleCatalogue, options)).toBe(todo));

test('a column keeps its place under another name, which no other has', () => {
  const columns = placing({ One: 'subject', Two: 'date' });
  expect(Object.keys(mappingOf(renameColumn(columns, 'One', ' First ')))).toEqual(['First', 'Two']);
  expect(renameColumn(columns, 'One', 'Two')).toBe(columns);
  // An object puts the key `2024` before `One`. Only the `order` kept beside the fields gives One,
  // 2024, and it has to survive the next edit as well.
  const dated = renameColumn(columns, 'Two', ' 2024 ');
  expect([mappedKeys(dated), mappingOf(dated)]).toEqual([['One', '2024'], { One: 'subject', 2024: 'date' }]);
  expect(mappedKeys(setMapping(dated, 'Last', '*'))).toEqual(['One', '2024', 'Last']);
  expect(columns.make.place).toEqual({ fields: { One: 'subject', Two: 'date' } });
  expect(mappingOf(setMapping(columns, 'One', ''))).toEqual({ Two: 'date' });
});
