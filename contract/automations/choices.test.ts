/*
 * Checks that the choices a user makes leave an automation whose parts still go together. Tables
 * first pin which modes and places are open for a given automation; then short chains of setters
 * show what each choice keeps, fills or clears. The setters answer changed copies, so the
 * automations defined at the top can be shared by the tests in any order. The last test applies
 * random chains of the same setters and checks the rules after every step, which covers
 * combinations that the examples do not list.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { automationOf, exampleCatalogue } from './catalogue.fixture.ts';
import { pickFrom, setAgent, setMode, setPlace, setRead, setType, setWatch, setWhen } from './choices.ts';
import { type MakeMode, modeCan, modeOf } from './modes.ts';
import { defaultIn, placeFits, targetsFor } from './places.ts';
import { fittingTypes, listedRead, readDone } from './reads.ts';
import type { Automation, ReadStep, ResultPlace, Trigger } from './record.ts';
import { payload } from './saving.ts';
import { savedAutomation } from './shape.ts';
import { type AutomationSource, fromOf, readApp } from './source.ts';

/**
 * pickFrom keeps a schedule when the app changes, whereas the trigger of an app's event goes with
 * its app.
 */
const daily: Trigger = { kind: 'schedule', every: 'day', time: '09:00' };
/**
 * This event has reads, so setting it brings the read { fromEvent: true }. Spreading it into a new
 * object gives another trigger of the same event, which is how the tests tell a changed setting
 * from a new event.
 */
const mailArrives: Trigger = { kind: 'app', app: 'mail', event: 'arrives', config: {} };
/**
 * The usual start: a schedule, a listed query and a type that can be both made by AI and placed.
 * It has neither build nor readBy, so expected values show which of them a mode adds.
 */
const mailbox = automationOf({ when: daily, sourceApp: 'mail', make: { type: 'kanban', read: { query: 'latest' } }, in: { mode: 'new' } });
/**
 * Lays fields over the make that is there, where automationOf lays them over empty defaults. Both
 * levels are copied, so the shared mailbox stays as it is.
 */
const withMake = (automation: Automation, make: Partial<Automation['make']>) => ({ ...automation, make: { ...automation.make, ...make } });

// A row without a note expects the mode to be open. Chat shows that the trigger counts: its one
// query is not listed, so copying on a schedule is refused, but the event of a posted message
// hands over an exact item and opens the same mode.
test.each<[MakeMode, string | undefined, Automation]>([
  ['ai', undefined, automationOf()],
  ['ai', 'Not for this type', automationOf({ make: { type: 'notes' } })],
  ['listed', 'Not for this type', withMake(mailbox, { type: 'notes' })],
  ['copy', 'Pick an app first', automationOf({ make: { type: 'notes' } })],
  ['listed', 'Pick an app first', automationOf({ when: { kind: 'quazel', event: 'comment' } })],
  ['copy', 'Not for this type', withMake(mailbox, { type: null })],
  ['pick', 'Not for this type', withMake(mailbox, { type: 'summary' })],
  ['pick', undefined, { ...mailbox, sourceApp: 'chat' }],
  ['copy', "Chat can't do this yet", { ...mailbox, sourceApp: 'chat' }],
  ['listed', "Chat can't do this yet", { ...mailbox, sourceApp: 'chat' }],
  ['copy', undefined, { ...mailbox, when: { kind: 'app', app: 'chat', event: 'arrives' } }],
  ['listed', undefined, mailbox],
])('mode "%s" says %s', (mode, note, automation) => {
  expect(modeCan(automation, mode, exampleCatalogue)).toEqual(note ? { can: false, note } : { can: true });
});

test('a way of working drops what it cannot read, and the place where it would be one board an event', () => {
  // Words of the user's own instead of a query: only a mode in which AI reads can keep them.
  const described = withMake(mailbox, { read: null, source: 'from Acme', agent: 'local' });
  expect(setMode(described, 'pick', exampleCatalogue).make).toMatchObject({
    build: 'place',
    readBy: 'ai',
    source: 'from Acme',
    place: { fields: {} },
  });
  // Copying takes exact items, and on a schedule those come from a listed query. The words
  // therefore go, and the agent goes too, because follow removes it wherever build is set.
  const copied = setMode(described, 'copy', exampleCatalogue);
  expect(copied.make).toEqual({ ...automationOf().make, type: 'kanban', build: 'place', place: { fields: {} } });
  expect(copied.in).toEqual({ mode: 'new' });
  // Each arriving email would need a board of its own, which copying does not give, so the place
  // is emptied for the user to choose again.
  expect(setWhen(copied, mailArrives, exampleCatalogue)).toMatchObject({ in: null, make: { read: { fromEvent: true } } });
  expect(setMode(copied, 'listed', exampleCatalogue).make).toEqual({ ...automationOf().make, type: 'kanban', readBy: 'list' });
  // The field mapping belongs to the Kanban board and is reset with the type. AI cannot make
  // notes, so the refused mode must answer the very same object, hence toBe.
  const notes = setType(withMake(copied, { place: { fields: { title: 'subject' } } }), 'notes', exampleCatalogue);
  expect(notes.make.place).toEqual({ fields: {} });
  expect(setMode(notes, 'ai', exampleCatalogue)).toBe(notes);
  expect(setAgent(copied, 'local', exampleCatalogue)).toEqual(copied);
  expect(setAgent(mailbox, 'local', exampleCatalogue).make.agent).toBe('local');
});

test.each<[string, ResultPlace['mode'][], Automation]>([
  ['AI puts it anywhere', ['new', 'board', 'item'], mailbox],
  [
    'an event of Quazel has its places',
    ['new', 'board', 'item', 'eventboard', 'eventspace'],
    automationOf({ when: { kind: 'quazel', event: 'comment' } }),
  ],
  ['one about no board lacks that', ['new', 'board', 'item', 'eventspace'], automationOf({ when: { kind: 'quazel', event: 'member' } })],
  ['items go into what holds many', ['new', 'board', 'item'], withMake(mailbox, { build: 'place' })],
  ['an item of an event gets no board', ['board', 'item'], withMake({ ...mailbox, when: mailArrives }, { build: 'place' })],
  ['unless AI picks it', ['new', 'board', 'item'], withMake({ ...mailbox, when: mailArrives }, { build: 'place', readBy: 'ai' })],
  ['cards lie on boards', ['new', 'board'], withMake(mailbox, { build: 'place', type: 'cards' })],
  ['rows need their table', ['item'], withMake(mailbox, { build: 'place', type: 'rows' })],
])('places: %s', (_, modes, automation) => {
  // The filter keeps this order and toEqual compares it, so the rows above have to list their
  // modes in the same order.
  const all = ['new', 'board', 'item', 'eventboard', 'eventspace'] as const;
  expect(all.filter((mode) => placeFits(automation, { mode }, exampleCatalogue))).toEqual(modes);
});

const targets = [
  { spaceid: 's0', title: 'Private boards', gid: 'private' },
  { spaceid: 's1', title: 'Design', gid: 'space:s1' },
];

test('a menu offers each space, the open board, and what an event of Quazel is about', () => {
  const board = { id: 'b1', title: 'Plan' };
  const rows = (automation: Automation) => targetsFor(automation, exampleCatalogue, { targets, board });
  // A comment is about a board, which adds two rows to the two spaces and the open board: five.
  // The event "member" is about none and has four.
  const about = automationOf({ when: { kind: 'quazel', event: 'comment' }, in: { mode: 'new', spaceid: 's1' } });
  expect(rows(about).map(({ label }) => label)).toEqual([
    'Private boards',
    'Design',
    'Add to Plan',
    'The board it is about',
    'The space it is about',
  ]);
  // An empty array vanishes in flatMap, so only labels of selected rows remain. A board other than
  // the open one has no row, and then nothing is selected.
  const selected = (place: ResultPlace) => rows({ ...about, in: place }).flatMap(({ label, isSelected }) => (isSelected ? label : []));
  expect(selected({ mode: 'new', spaceid: 's1' })).toEqual(['Design']);
  expect(selected({ mode: 'board', boardId: 'b1', spaceid: '' })).toEqual(['Add to Plan']);
  expect(selected({ mode: 'board', boardId: 'b2' })).toEqual([]);
  expect(selected({ mode: 'eventboard', boardId: '' })).toEqual(['The board it is about']);
  expect(rows(automationOf({ when: { kind: 'quazel', event: 'member' } }))).toHaveLength(4);
  // The spaces stay in the menu but are closed, since a copied item of an event cannot start a new
  // board; adding to the open one still works.
  expect(rows(setMode(setWhen(mailbox, mailArrives, exampleCatalogue), 'copy', exampleCatalogue)).map(({ isOpen }) => isOpen)).toEqual([
    false,
    false,
    true,
  ]);
});

test('a template names the space of its boards; what else it names is picked again', () => {
  // The space is found by its title whatever the case, and the id from the template is ignored. An
  // unknown title falls back to the first target, here s0.
  expect(defaultIn(targets, { in: { mode: 'new', spaceid: 'theirs' }, space: 'DESIGN' })).toEqual({
    mode: 'new',
    spaceid: 's1',
    title: 'Design',
  });
  expect(defaultIn(targets, { space: 'gone' })).toMatchObject({ spaceid: 's0' });
  expect(defaultIn([])).toEqual({ mode: 'new', spaceid: '', title: 'Default space' });
  expect(defaultIn(targets, { in: { mode: 'board', boardId: 'theirs', title: 'Secret' } })).toEqual({ mode: 'board' });
});

test('an event brings what it reads, until the user reads something else', () => {
  // The noun described what was read before, so it goes as soon as the trigger is another object.
  const arrived = setWhen(withMake(mailbox, { noun: 'the mails' }), mailArrives, exampleCatalogue);
  expect(arrived.make).toEqual({ ...mailbox.make, read: { fromEvent: true } });
  const searching = setRead(arrived, { query: 'search', text: 'bug' }, exampleCatalogue);
  // Same app and event with another setting: not a new event, so the search survives. The chat
  // event below is new and replaces it.
  expect(setWhen(searching, { ...mailArrives, config: { size: 'large' } }, exampleCatalogue).make.read).toEqual({
    query: 'search',
    text: 'bug',
  });
  const described = setRead(arrived, 'from Acme', exampleCatalogue);
  expect(setWhen(described, { ...mailArrives }, exampleCatalogue).make).toMatchObject({ read: null, source: 'from Acme' });
  const other = setWhen(searching, { kind: 'app', app: 'chat', event: 'arrives' }, exampleCatalogue);
  expect([other.sourceApp, other.make.read]).toEqual(['chat', { fromEvent: true }]);
  // This event passes nothing on, so the read that pointed at the event has nothing left to point
  // at and is cleared.
  expect(setWhen(arrived, { kind: 'app', app: 'mail', event: 'full' }, exampleCatalogue).make.read).toBeNull();
  expect(setWhen(searching, { kind: 'quazel', event: 'comment' }, exampleCatalogue)).toMatchObject({
    sourceApp: null,
    make: { read: null },
  });
});

test('what an event watches fills its settings, and leaves them with it', () => {
  const channel = { id: 'c', name: 'general', fields: { team: 'Acme' } };
  const chat = setWhen(automationOf(), { kind: 'app', app: 'chat', event: 'arrives', config: { size: 'large' } }, exampleCatalogue);
  // The event maps channel to the item's id and team to its field team, giving "c" and "Acme". The
  // setting size is not among those the event fills and stays through each change, also when the
  // watched item is removed.
  const watching = setWatch(chat, channel, exampleCatalogue);
  expect(watching.when).toMatchObject({ config: { size: 'large', channel: 'c', team: 'Acme' }, watch: { id: 'c', name: 'general' } });
  expect(setWatch(watching, { id: 'd', name: 'x' }, exampleCatalogue).when).toMatchObject({ config: { size: 'large', channel: 'd' } });
  expect(setWatch(watching, null, exampleCatalogue).when).toEqual({ ...chat.when, watch: null });
  // A column belongs to the database it was picked from, so watching another database drops this
  // condition. The setting database receives the name "Plan", not the id "d", as the event sets
  // the name.
  const only = { propertyId: 'p', propertyName: 'Status', value: 'Done' };
  const base = setWhen(automationOf(), { kind: 'app', app: 'base', event: 'changes', only }, exampleCatalogue);
  expect(setWatch(base, { id: 'd', name: 'Plan' }, exampleCatalogue).when).toEqual({
    kind: 'app',
    app: 'base',
    event: 'changes',
    config: { database: 'Plan' },
    watch: { id: 'd', name: 'Plan' },
  });
});

// Base also has a query with the id "latest", so the second row proves that a read is cleared by
// the change of app and not merely because its id is unknown there.
test.each<[string, AutomationSource, Partial<Automation>]>([
  ['a schedule stays for another app, without what it read', { kind: 'app', app: 'chat' }, { when: daily, sourceApp: 'chat' }],
  ['what it read is of the former app, also where the new one has the same', { kind: 'app', app: 'base' }, { sourceApp: 'base' }],
  ['a schedule stays without an app', { kind: 'none' }, { when: daily, sourceApp: null, fromNone: true }],
  ['Quazel starts by its events alone', { kind: 'quazel' }, { when: null, sourceApp: null, fromQuazel: true }],
])('%s', (_, source, parts) => {
  const picked = pickFrom(mailbox, source, exampleCatalogue);
  expect(picked).toMatchObject({ ...parts, make: { read: null } });
  expect(fromOf(picked)).toEqual(source);
  // Setting a trigger resets both flags, so the source is then told by trigger and app alone: a
  // manual start without an app counts as "none", even after "quazel" was picked.
  expect(fromOf(setWhen(picked, { kind: 'manual' }, exampleCatalogue))?.kind).toBe(source.kind === 'app' ? 'app' : 'none');
  expect(pickFrom(setWhen(mailbox, mailArrives, exampleCatalogue), source, exampleCatalogue).when).toBeNull();
});

test('the read suggests what to make, and otherwise the templates do', () => {
  // Ideas of the read come first: an event uses its own, as in Chat, or else those of the query it
  // names, as in Mail. Without a read, the templates for the source decide, and an empty source
  // has its own entry, "board".
  const types = (automation: Automation) => fittingTypes(automation, exampleCatalogue);
  expect(types(mailbox)).toEqual(['kanban', 'notes']);
  expect(types({ ...mailbox, in: { mode: 'item' } })).toEqual(['kanban']);
  expect(types(setWhen(automationOf(), mailArrives, exampleCatalogue))).toEqual(['kanban', 'notes']);
  expect(types(setWhen(automationOf(), { kind: 'app', app: 'chat', event: 'arrives' }, exampleCatalogue))).toEqual(['notes']);
  expect(types(automationOf({ sourceApp: 'base' }))).toEqual(['kanban']);
  expect(types(automationOf({ when: { kind: 'quazel', event: 'comment' } }))).toEqual(['summary']);
  expect(types(automationOf({ when: daily }))).toEqual(['board']);
});

test('another type takes the component, the noun and the agent along that do not go with it', () => {
  const updating = withMake({ ...mailbox, in: { mode: 'item', boardId: 'b', itemId: 'i' } }, { noun: 'the mails', agent: 'local' });
  // The component is a Kanban board and cannot hold a summary, so the place is emptied. Choosing
  // the type it already has changes nothing.
  expect(setType(updating, 'summary', exampleCatalogue)).toEqual({ ...mailbox, make: { ...mailbox.make, type: 'summary' }, in: null });
  expect(setType(updating, 'kanban', exampleCatalogue)).toEqual(updating);
  // AI cannot make notes, so another mode is sought. Copying is tried before picking but cannot
  // take free words, which leaves "pick"; the listed query in the next case does suit copying.
  expect(modeOf(setType(withMake(mailbox, { read: null, source: 'from Acme' }), 'notes', exampleCatalogue))).toBe('pick');
  expect(modeOf(setType(mailbox, 'notes', exampleCatalogue))).toBe('copy');
  expect(modeOf(setType(setMode(mailbox, 'copy', exampleCatalogue), 'summary', exampleCatalogue))).toBe('ai');
  expect(modeOf(pickFrom(setMode(mailbox, 'copy', exampleCatalogue), { kind: 'app', app: 'chat' }, exampleCatalogue))).toBe('pick');
});

const triggers: Trigger[] = [
  daily,
  { kind: 'manual' },
  ...exampleCatalogue.quazelEvents.map(({ id }): Trigger => ({ kind: 'quazel', event: id })),
  ...exampleCatalogue.apps.flatMap((app) => app.events.map(({ id }): Trigger => ({ kind: 'app', app: app.id, event: id, config: {} }))),
];
const value = { id: 'c', name: 'general', fields: {} };
/**
 * Builds a complete read for the app of the moment, with an item or a search text where the query
 * needs one. An index beyond its queries gives free words: Mail has three, so 3 does, and for Base
 * so do 1 and 2.
 */
const readOf = (automation: Automation, index: number): ReadStep | string => {
  const { id, pick, ask } = readApp(automation, exampleCatalogue)?.queries[index] ?? {};
  return id ? { query: id, ...(pick && { value }), ...(ask && { text: 'bug' }) } : 'from Acme';
};
const places: ResultPlace[] = [
  { mode: 'new', spaceid: 's1' },
  { mode: 'board', boardId: 'b' },
  { mode: 'item', boardId: 'b', itemId: 'i' },
  { mode: 'eventboard' },
  { mode: 'eventspace' },
];

type Choice = (automation: Automation) => Automation;
/**
 * Each kind of choice is a group of its own, and oneof weighs the groups equally. The single
 * choice of the agent thus comes up as often as all triggers together, which one flat list would
 * make rare.
 */
const choice = fc.oneof(
  ...([
    triggers.map((when) => (automation: Automation) => setWhen(automation, when, exampleCatalogue)),
    [
      { kind: 'none' } as const,
      { kind: 'quazel' } as const,
      ...exampleCatalogue.apps.map(({ id }) => ({ kind: 'app' as const, app: id })),
    ].map((source) => (automation: Automation) => pickFrom(automation, source, exampleCatalogue)),
    exampleCatalogue.types.map(
      ({ id }) =>
        (automation: Automation) =>
          setType(automation, id, exampleCatalogue),
    ),
    (['ai', 'copy', 'pick', 'listed'] as const).map((mode) => (automation: Automation) => setMode(automation, mode, exampleCatalogue)),
    [0, 1, 2, 3].map((index) => (automation: Automation) => setRead(automation, readOf(automation, index), exampleCatalogue)),
    [(automation: Automation) => setAgent(automation, 'local', exampleCatalogue)],
    places.map((place) => (automation: Automation) => setPlace(automation, place, exampleCatalogue)),
    [value, null].map((item) => (automation: Automation) => setWatch(automation, item, exampleCatalogue)),
  ].map((choices: Choice[]) => fc.constantFrom(...choices)) satisfies fc.Arbitrary<Choice>[]),
);

test('no choices lead to a way, a read or a place that is refused; what is whole can be saved', () => {
  let saved = 0;
  // Holds after any choice, also halfway through, when parts are still missing.
  const check = (automation: Automation) => {
    const { make, in: place, when } = automation;
    const mode = modeOf(automation);
    const { can, note } = modeCan(automation, mode, exampleCatalogue);
    // What can only be placed waits for an app, and says so.
    if (!can) expect([note, mode, readApp(automation, exampleCatalogue)]).toEqual(['Pick an app first', 'copy', undefined]);
    if (place) expect(placeFits(automation, place, exampleCatalogue)).toBe(true);
    if (make.read) expect(readDone(automation, exampleCatalogue) && readApp(automation, exampleCatalogue)).toBeTruthy();
    const isExact = mode === 'copy' || mode === 'listed';
    // An event hands over its item itself; with any other trigger, exact items need a listed
    // query.
    if (isExact && when?.kind !== 'app' && (make.read || make.source)) expect(listedRead(automation, exampleCatalogue)).toBe(true);
    const isWhole = when && make.type && place && can && readDone(automation, exampleCatalogue);
    // Reads as "whole implies it can be saved". An unfinished automation may pass or fail the
    // schema, as the test makes no claim about it.
    expect(savedAutomation.safeParse(payload(automation, 'UTC')).success || !isWhole).toBe(true);
    if (isWhole) saved++;
  };
  const starts = fc.constantFrom(automationOf(), { ...mailbox, in: places[0] ?? null });
  fc.assert(
    fc.property(starts, fc.array(choice, { maxLength: 10 }), (start, choices) => {
      let automation = start;
      for (const choose of choices) {
        // Checking after each step, not just at the end, catches a broken state that a later
        // choice would mend.
        automation = choose(automation);
        check(automation);
      }
    }),
    { numRuns: 2000 },
  );
  // Without this the test could pass while hardly any chain became whole, and the check on saving
  // would prove nothing. It counts steps, not runs.
  expect(saved).toBeGreaterThan(100);
});
