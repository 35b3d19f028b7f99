/*
 * Pins the English that describes an automation, from the single phrases for schedule, event,
 * reading and place up to the full sentence, and then the remarks beside it: what the AI does,
 * what a run by hand uses, the facts at the foot and the button that mends a pause. The tables
 * give the expected text first and its input after it. Names are looked up in the example
 * catalogue, and ids that it does not know, such as `gone`, show the fallback wordings. The
 * triggers and places at the top are shared by several tables.
 */
import { expect, test } from 'vitest';
import { automationOf, exampleCatalogue } from './catalogue.fixture.ts';
import type { Automation, ReadStep, ResultPlace, Schedule, Trigger } from './record.ts';
import { aiSay, byHandTip, fixOf, footFacts } from './remarks.ts';
import { scheduleText } from './schedule.ts';
import { sentenceText } from './sentence.ts';
import { eventText, placePhrase, readSay } from './wordings.ts';
import { withArticle } from './words.ts';

/**
 * Days count from Monday as 0, so 4 is Friday.
 */
const friday: Trigger = { kind: 'schedule', every: 'week', weekday: 4, time: '17:00' };
const mailArrives: Trigger = { kind: 'app', app: 'mail', event: 'arrives', config: {} };
/**
 * In a replacement string `$&` stands for the matched text, so this name comes out whole only if
 * it is put in literally.
 */
const watched = { id: 'f1', name: 'Bugs & $&' };
/**
 * The `gid` of `private` is what sets this space apart from a shared one: boards made in it are
 * told as seen by you alone.
 */
const home = { spaceid: 's0', title: 'Private boards', gid: 'private' };
const team = { spaceid: 's1', title: 'Design', gid: 'space:s1' };

// These rows hold the defaults and the edges: an empty time reads like a missing one, 00:00 is
// 12am, days come out in the order of the week whatever order or repeats they have, and all seven
// together read as "Every day". With no day chosen the text still makes sense as "day you pick".
test.each<[string, Omit<Schedule, 'kind'>]>([
  ['Every hour at :05', { every: 'hour', time: '10:05' }],
  ['Every hour at :00', { every: 'hour' }],
  ['Every day at 9am', { every: 'day', time: '' }],
  ['Every day at 12am', { every: 'day', time: '00:00' }],
  ['Every weekday at 12:30pm', { every: 'weekday', time: '12:30' }],
  ['Every Monday at 9am', { every: 'week' }],
  ['Every Sunday at 11:59pm', { every: 'week', weekday: 6, time: '23:59' }],
  ['Every Monday, Wednesday and Friday at 9am', { every: 'days', days: [4, 0, 2, 0] }],
  ['Every Tuesday at 9am', { every: 'days', days: [1] }],
  ['Every day you pick at 9am', { every: 'days', days: [] }],
  ['Every day at 9am', { every: 'days', days: [0, 1, 2, 3, 4, 5, 6] }],
  ['On the last day of every month at 9am', { every: 'month', monthday: 'last' }],
  ['On the 1st of every month at 9am', { every: 'month' }],
  ...[...'st nd rd th th th st nd rd'.split(' ').entries()].map(([index, suffix]): [string, Omit<Schedule, 'kind'>] => {
    // The suffixes above pair with these days by position, so both lists must keep the same length
    // and order. 11 to 13 take "th", although they end like 1 to 3.
    const monthday = [1, 2, 3, 11, 12, 13, 21, 22, 23][index];
    return [`On the ${monthday}${suffix} of every month at 9am`, { every: 'month', monthday }];
  }),
])('a schedule reads "%s"', (text, schedule) => {
  expect(scheduleText({ kind: 'schedule', ...schedule })).toBe(text);
});

const rowChanges = { kind: 'app', app: 'base', event: 'changes' } as const;
/**
 * A condition on one property of a row: the event counts only when this value is reached.
 */
const toDone = { propertyId: 'p', propertyName: 'Status', value: 'Done' };

// A watched thing is worked into the phrase, and without one a more general wording is used.
// `only` changes the wording for changed rows but is ignored for mail, and an event that the
// catalogue does not know reads "When it happens".
test.each<[string, Trigger]>([
  ['When an email arrives', mailArrives],
  ['When an email arrives in “Bugs & $&”', { ...mailArrives, watch: watched }],
  ['When somebody writes in Bugs & $&', { kind: 'app', app: 'chat', event: 'arrives', watch: watched }],
  ['When a message is posted', { kind: 'app', app: 'chat', event: 'arrives', watch: null }],
  ['When rows of Plan change', { ...rowChanges, watch: { id: 'd', name: 'Plan' } }],
  ['When Status changes to Done in the database Plan', { ...rowChanges, only: toDone, watch: { id: 'd', name: 'Plan' } }],
  ['When Status changes to Done', { ...rowChanges, only: toDone }],
  ['When an email arrives', { ...mailArrives, only: toDone }],
  ['When it happens', { kind: 'app', app: 'mail', event: 'gone' }],
  ['When somebody comments on a board', { kind: 'quazel', event: 'comment' }],
  ['When PDF files are exported', { kind: 'quazel', event: 'member' }],
  ['When it happens', { kind: 'quazel', event: 'gone' }],
])('an event reads "%s"', (text, when) => {
  expect(eventText(when, exampleCatalogue)).toBe(text);
});

test.each<[string, string, ReadStep | null, string?]>([
  ['', 'mail', null],
  ['what I describe', 'mail', null, 'mails from Acme'],
  ['the latest emails', 'mail', { query: 'latest' }],
  ['the latest emails (the latest 10)', 'mail', { query: 'latest', count: 10, text: '' }],
  ['emails about “10”', 'mail', { query: 'search', count: 10, text: '10' }],
  ['', 'mail', { query: 'search', text: ' ' }],
  ['', 'mail', { query: 'gone' }],
  ['', 'chat', { query: 'channel' }],
  [
    'messages in general of Acme (news {name})',
    'chat',
    {
      query: 'channel',
      value: { id: 'c', name: 'general', fields: { topic: 'news {name}', name: 'x' } },
      parent: { id: 't', name: 'Acme' },
    },
  ],
  ['messages in this channel', 'chat', { query: 'channel', value: { id: 'current', name: 'general' } }],
  ['', '', { query: 'latest' }],
])('"%s" is read', (text, app, read, source = '') => {
  // An empty app in the table becomes null, which is how an automation without a source app is
  // written.
  expect(readSay(automationOf({ sourceApp: app || null, make: { read, source } }), exampleCatalogue)).toBe(text);
});

// No place at all reads like a new board among the private ones. An item without `how` is told as
// an update, and without a title it is "the frame".
test.each<[string, ResultPlace | null]>([
  ['on the Quazel board “Plan”', { mode: 'board', boardId: 'b', title: 'Plan' }],
  ['on the Quazel board you pick', { mode: 'board' }],
  ['adding to “Tasks” on the Quazel board “Plan”', { mode: 'item', how: 'add', title: 'Plan', itemTitle: 'Tasks' }],
  ['updating “the frame” on the Quazel board ', { mode: 'item' }],
  ['on that Quazel board', { mode: 'eventboard' }],
  ['as a new Quazel board in that space', { mode: 'eventspace' }],
  ['as a new Quazel board in Design', { mode: 'new', title: 'Design' }],
  ['as a new Quazel board in Private boards', null],
])('a place reads "%s"', (text, place) => {
  expect(placePhrase(place)).toBe(text);
});

// The parts come in a fixed order: source, trigger, reading, making, place and last step. A noun
// of its own is used as it stands, with no article added. An unknown app is told by its id, and an
// unknown action becomes "send it". An item that is not added to is rewritten, so "make" gives way
// to "rewrite" there.
test.each<[string, Automation]>([
  [
    'From Mail, every Friday at 5pm, read the latest emails, make a Kanban board as a new Quazel board in Design, then email it.',
    automationOf({
      when: friday,
      sourceApp: 'mail',
      make: { type: 'kanban', read: { query: 'latest' } },
      in: { mode: 'new', title: 'Design' },
      then: { app: 'mail', action: 'send', config: {}, auto: false },
    }),
  ],
  [
    'From Quazel, when somebody comments on a board, make the notes of the day on that Quazel board, then send it.',
    automationOf({
      when: { kind: 'quazel', event: 'comment' },
      make: { type: 'kanban', noun: 'the notes of the day' },
      in: { mode: 'eventboard' },
      then: { app: 'gone', action: 'gone', config: {}, auto: false },
    }),
  ],
  [
    'When I press Run, rewrite “Tasks” on the Quazel board “Plan”.',
    automationOf({ when: { kind: 'manual' }, make: { type: 'kanban' }, in: { mode: 'item', title: 'Plan', itemTitle: 'Tasks' } }),
  ],
  [
    'From gone, when it happens, make an organised table as a new Quazel board in Private boards.',
    automationOf({ when: { kind: 'app', app: 'gone', event: 'x' }, make: { type: 'rows', read: { fromEvent: true } } }),
  ],
])('in one line: %s', (text, automation) => {
  expect(sentenceText(automation, exampleCatalogue)).toBe(text);
});

// Sound decides, not spelling: "hourly" has a silent h, "user" and "one" begin with a consonant
// sound, "SVG" is spelled out letter by letter and "SWOT" is spoken as a word.
test('a noun gets the article that is spoken before it', () => {
  const nouns = [
    'a mind map',
    'an empathy map',
    'an hourly plan',
    'a user journey',
    'a UI kit',
    'an SVG drawing',
    'a SWOT analysis',
    'a one-pager',
    'an outline',
  ];
  // Cuts the article off at the first space and expects `withArticle` to put the same one back, so
  // each entry is input and result in one.
  expect(nouns.map((noun) => withArticle(noun.slice(noun.indexOf(' ') + 1)))).toEqual(nouns);
});

// Nothing is said where no trigger is given or where items are placed without AI. Otherwise the
// text names who reads, what is read and what becomes of it: an item is added to or rewritten, any
// other place gets something made. Without an app or event to read from, only the instructions are
// named.
test.each<[string | undefined, Automation]>([
  [undefined, automationOf({ sourceApp: 'mail' })],
  [undefined, automationOf({ when: friday, sourceApp: 'mail', make: { type: 'kanban', build: 'place' } })],
  [
    'Quazel AI reads what you describe from Mail each run and makes the Kanban board',
    automationOf({ when: friday, sourceApp: 'mail', make: { type: 'kanban', build: 'place', readBy: 'ai', source: 'mails from Acme' } }),
  ],
  [
    'Your local agent reads what it needs from Mail each run and adds what is new to the Kanban board',
    automationOf({ when: friday, sourceApp: 'mail', make: { type: 'kanban', agent: 'local' }, in: { mode: 'item', how: 'add' } }),
  ],
  [
    'Quazel AI reads what happened in Quazel each run and rewrites the Kanban board',
    automationOf({ when: { kind: 'quazel', event: 'comment' }, make: { type: 'kanban' }, in: { mode: 'item' } }),
  ],
  ['Quazel AI makes the Kanban board from your instructions each run', automationOf({ when: friday, make: { type: 'kanban' } })],
])('about the AI: %s', (text, automation) => {
  const said = aiSay(automation, exampleCatalogue);
  // The warning is the same for each text, so it is added here and not in the table. Both sides
  // stay undefined where nothing is said.
  expect(said && `${said.who} ${said.rest}`).toBe(text && `${text}. AI can miss things or get them wrong, so look over what it makes.`);
});

test('a run by hand uses what is there already', () => {
  const automation = automationOf({ when: { ...mailArrives, watch: watched }, sourceApp: 'mail', make: { read: { fromEvent: true } } });
  // Shared by the two expectations below, which differ in their ending: placing items without AI
  // counts as a run but uses no credits.
  const tip = 'Uses the latest emails already in “Bugs & $&” instead of waiting for a new one. Counts as a run';
  expect(byHandTip(automation, exampleCatalogue)).toBe(`${tip} and uses AI credits.`);
  expect(byHandTip({ ...automation, make: { ...automation.make, build: 'place' } }, exampleCatalogue)).toBe(`${tip}.`);
  // The tip is there only for a run that reads what its event passes on. A query of its own, or a
  // schedule as the trigger, gives an empty text.
  expect(byHandTip({ ...automation, make: { ...automation.make, read: { query: 'latest' } } }, exampleCatalogue)).toBe('');
  expect(byHandTip({ ...automation, when: friday }, exampleCatalogue)).toBe('');
});

const post = { app: 'chat', action: 'post', config: {}, auto: false };

// The facts come in a fixed order: where the result goes, who sees it, what it costs, whether it
// sends by itself and whether it notifies. An empty `spaceid` reads like no place at all. Space
// `s0` is the private one, so only you see its boards, while `s1` is told by its title. Without a
// known space the audience is worded in general, as "that board" or "that space".
test.each<[string[], Automation]>([
  [['New Quazel board each time', 'Only you see it', 'Each run uses your AI credits'], automationOf()],
  [['New Quazel board each time', 'Only you see it', 'Each run uses your AI credits'], automationOf({ in: { mode: 'new', spaceid: '' } })],
  [
    ['New Quazel board each time', 'Only you see it', 'Each run uses your AI credits (Big - 2)', 'Waits for your tap before it sends'],
    automationOf({ in: { mode: 'new', spaceid: 's0' }, make: { modeltype: 'big' }, then: post }),
  ],
  [
    [
      'New Quazel board each time',
      'Everyone in Design sees it',
      'Each email added as it is, no AI credits',
      'Sends on its own',
      'No notifications',
    ],
    automationOf({
      sourceApp: 'mail',
      in: { mode: 'new', spaceid: 's1' },
      make: { type: 'kanban', build: 'place', notify: false },
      then: { ...post, auto: true },
    }),
  ],
  [
    ['Adds to one board', 'Everyone in that board sees it', 'Made by your local agent, no AI credits'],
    automationOf({ in: { mode: 'board' }, make: { agent: 'local' }, then: { app: 'mail', action: 'send', config: {}, auto: true } }),
  ],
  [
    ['New Quazel board each time', 'Everyone in that space sees it', 'Each run uses your AI credits'],
    automationOf({ in: { mode: 'eventspace' } }),
  ],
  [
    ['Adds to one component', 'Everyone in that board sees it', 'Each run uses your AI credits'],
    automationOf({ in: { mode: 'item', how: 'add' } }),
  ],
  [
    ['Rewrites one component', 'Everyone in that board sees it', 'Each run uses your AI credits'],
    automationOf({ in: { mode: 'item', how: 'new' } }),
  ],
])('facts: %j', (facts, automation) => {
  // The label of the chosen model loses its last part: "Big - 2 - $$" is told as "Big - 2".
  expect(footFacts(automation, exampleCatalogue, { targets: [home, team], models: [{ id: 'big', label: 'Big - 2 - $$' }] })).toEqual(facts);
});

// The reason is free text, so the rows mark what counts as a match. The verb may start small, but
// the app must be spelled as in the catalogue: "Reconnect mail." finds nothing. An order to
// connect needs its full stop, the app must open a sentence such as "Mail is not connected", and
// "connectedly" is not taken for "connected". Refused access leads to "Reconnect", a missing
// connection to "Connect".
test.each([
  ['Reconnect Mail. Its password has changed.', 'Reconnect Mail'],
  ['connect Chat. It was never signed in.', 'Connect Chat'],
  ['Mail refused access to the folder.', 'Reconnect Mail'],
  ['Mail gave no access', 'Reconnect Mail'],
  ['Mail is not connected.', 'Connect Mail'],
  ['Mail is not connectedly there', undefined],
  ['Reconnect mail. It is gone.', undefined],
  ['Reconnect Mail', undefined],
  ['Post refused access', undefined],
  ['The folder of Mail is not connected', undefined],
])('"%s" is mended by "%s"', (reason, label) => {
  // A reason that matches nothing gives no fix, so its label is undefined, as in the table.
  expect(fixOf(reason, exampleCatalogue)?.label).toBe(label);
});
