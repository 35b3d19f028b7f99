/*
 * Pins what happens around a save: the payload that is sent, what the service's schema refuses,
 * the key that tells a changed copy, and the texts that ask for missing parts. Most cases vary one
 * complete automation, `whole`, by spreading changes over it. The payload test shows that `whole`
 * passes the schema, which gives the refusals after it their meaning.
 */
import { expect, test } from 'vitest';
import { automationOf, exampleCatalogue } from './catalogue.fixture.ts';
import type { PlaceOptions } from './mapping.ts';
import type { Automation } from './record.ts';
import { automationKey, missingWatch, payload, problemBeforeSaving, renamedKey } from './saving.ts';
import { sentenceText } from './sentence.ts';
import { savedAutomation } from './shape.ts';

/**
 * The name has spare spaces and the place has a title, so that the tests can see the first tidied
 * and the second dropped.
 */
const whole = automationOf({
  name: '  Mails   of the week ',
  when: { kind: 'app', app: 'mail', event: 'arrives' },
  sourceApp: 'mail',
  make: { type: 'kanban', read: { fromEvent: true } },
  in: { mode: 'board', boardId: 'b1', title: 'Plan' },
});

test('a save sends the ids of the place without its titles, and nothing of the working copy alone', () => {
  // `active` and `fromNone` belong to the working copy and must not turn up in the payload.
  const sent = payload({ ...whole, active: true, fromNone: false }, 'Europe/Vienna');
  // Parts of the place that are not set are sent as empty strings, not left out.
  expect(sent).toEqual({
    id: null,
    templateId: null,
    name: 'Mails of the week',
    when: whole.when,
    sourceApp: 'mail',
    make: whole.make,
    in: { mode: 'board', spaceid: '', boardId: 'b1', itemId: '', how: '' },
    then: null,
    monthlyCap: 30,
    timezone: 'Europe/Vienna',
  });
  // Equality after parsing shows that the schema neither strips nor adds a field, so a payload
  // that passes is stored in the shape it was sent.
  expect(savedAutomation.parse(sent)).toEqual(sent);
  // The title "Plan" was not sent, so the sentence falls back to "the Quazel board you pick".
  const line = 'From Mail, when an email arrives, read that email, make a Kanban board on the Quazel board you pick.';
  expect(sentenceText(savedAutomation.parse(sent), exampleCatalogue)).toBe(line);
});

// Each row breaks `whole` in one respect. Rows that swap the mail event for another trigger also
// clear `read` where it is not the point, since `fromEvent` without its event is refused by itself
// and would hide the rule being tested.
test.each<[string, Partial<Automation>, string?]>([
  ['no trigger', { when: null }],
  ['no type', { make: { ...whole.make, type: null } }],
  ['no place', { in: null }],
  ['a board that was not picked', { in: { mode: 'board' } }],
  ['a component that was not picked', { in: { mode: 'item', boardId: 'b1' } }],
  ['the board of an event that is about none', { in: { mode: 'eventboard' } }],
  ['days without a day', { when: { kind: 'schedule', every: 'days', days: [] }, make: { ...whole.make, read: null } }],
  ['a time that no clock shows', { when: { kind: 'schedule', every: 'day', time: '24:00' }, make: { ...whole.make, read: null } }],
  ['what an event passes on without that event', { when: { kind: 'manual' } }],
  ['an app beside an event of Quazel', { when: { kind: 'quazel', event: 'comment' }, make: { ...whole.make, read: null } }],
  ['an agent that places items', { make: { ...whole.make, build: 'place', place: { fields: {} }, agent: 'local' } }],
  [
    'items to place from nowhere',
    { when: { kind: 'manual' }, sourceApp: null, make: { ...whole.make, read: null, build: 'place', place: { fields: {} } } },
  ],
  ['too many runs', { monthlyCap: 1001 }],
  ['a zone that there is not', {}, 'Europe/Atlantis'],
])('the service refuses %s', (_, parts, timezone = 'UTC') => {
  // Only the success flag is checked, so a new row must be valid in all other respects, or it
  // passes for the wrong reason.
  expect(savedAutomation.safeParse(payload({ ...whole, ...parts }, timezone)).success).toBe(false);
});

test('the key tells changes from what is only shown, and takes another name', () => {
  const key = automationKey(whole);
  // The key starts with the name as typed, spaces included, not with the tidied one that is saved.
  expect(JSON.parse(key)[0]).toBe(whole.name);
  // The id, the active state and the title of the board are not in the key, so getting an id or
  // seeing a board renamed does not look like an unsaved change.
  expect(automationKey({ ...whole, id: 'a1', active: true, in: { mode: 'board', boardId: 'b1', title: 'Renamed' } })).toBe(key);
  expect(automationKey({ ...whole, monthlyCap: 31 })).not.toBe(key);
  // `renamedKey` swaps the first entry alone, and the result must match a key built afresh.
  expect(renamedKey(key, 'Mails')).toBe(automationKey({ ...whole, name: 'Mails' }));
});

const send = (config: Record<string, string>) => ({ app: 'mail', action: 'send', config, auto: false });
const placing = { ...whole, make: { ...whole.make, build: 'place' as const, place: { fields: { title: 'subject' } } } };
/**
 * `placing` fills the title only. The missing note is optional, so the due date is the first slot
 * to be asked for.
 */
const slots = [
  { key: 'title', label: 'Title', required: true },
  { key: 'note', label: 'Note' },
  { key: 'due', label: 'Due Date', required: true },
];

// Order matters where two things are missing: the third row lacks both a recipient and a due date,
// and the last step is told first. Slots are checked only when the options are there and ok and
// the items are copied without AI; columns need at least one field even when AI reads. Text of
// nothing but white space counts as missing.
test.each<[string | undefined, Automation, PlaceOptions?]>([
  [undefined, { ...whole, then: send({ to: 'ada' }) }],
  ['Add recipient for the last step.', { ...whole, then: send({ to: ' ' }) }],
  ['Add recipient for the last step.', { ...placing, then: send({}) }, { ok: true, slots }],
  ['Pick a field for due date.', placing, { ok: true, slots }],
  [undefined, placing, { ok: false, slots }],
  [undefined, placing],
  [undefined, whole, { ok: true, slots }],
  [undefined, { ...placing, make: { ...placing.make, readBy: 'ai' } }, { ok: true, slots }],
  [
    'Pick a field for a column.',
    { ...placing, make: { ...placing.make, readBy: 'ai', place: { fields: {} } } },
    { ok: true, columns: true },
  ],
  [undefined, placing, { ok: true, columns: true }],
  ['Tell Quazel AI what to put on the board.', automationOf({ when: { kind: 'manual' }, make: { prompt: ' \n' } })],
  [undefined, automationOf({ when: { kind: 'manual' }, make: { prompt: 'Ten ideas' } })],
  [undefined, automationOf({ when: { kind: 'quazel', event: 'comment' } })],
])('before a save: %s', (text, automation, options) => {
  expect(problemBeforeSaving(automation, exampleCatalogue, options)?.text).toBe(text);
});

test('an event asks for what it must watch', () => {
  // Leaving out `watch` stands for an event whose thing was not picked yet.
  const asks = (app: string, event: string, watch?: { id: string; name: string }) =>
    missingWatch({ when: { kind: 'app', app, event, watch } }, exampleCatalogue);
  expect(asks('base', 'changes')).toBe('Pick the Base database it watches first.');
  expect(asks('chat', 'arrives')).toBe('Pick the Chat place it watches first.');
  expect(asks('base', 'changes', { id: 'd', name: 'Plan' })).toBeUndefined();
  // Nothing is asked where the event has nothing to watch or accepts any.
  expect(asks('mail', 'arrives')).toBeUndefined();
  expect(asks('mail', 'full')).toBeUndefined();
});
