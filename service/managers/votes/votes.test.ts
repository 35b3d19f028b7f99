/*
 * Runs a service for real and checks which vote changes it lets through, which texts it stores and
 * passes on, and how much memory saved pages hold. Three users are signed up once and shared,
 * while `board` gives each case a project of its own and hands back functions to save, send and
 * read. Changes go over a socket as an application would send them, and the answer's `refused` is
 * compared with the expected message. The steps of a case run in order and build on each other, so
 * moving one changes what the later ones mean.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { io } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { joinString } from '#contract/rooms/room.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
/**
 * The accounts must exist before `test.each` is reached, because its table of steps holds these
 * records and is built while the module loads.
 */
const [owner, editor, reviewer] = [await service.signUp('o@x.org'), await service.signUp('e@x.org'), await service.signUp('r@x.org')];

/**
 * `values` comes after the default owner and can replace it, as the wheel does with an empty one.
 * Only quotes are escaped, so a value must not contain `<` or `&`. Every widget has the same `eid`
 * and `cid`, which lets `write` reach whichever one the page holds.
 */
const widget = (type: string, values: object) =>
  `<component type="QZ_${type}_ID" eid="eid" cid="cid"><settings>${Object.entries({ ownerUserId: 'o@x.org', ...values })
    .map(([name, value]) => `<property name="${name}" type="String">${String(value).replaceAll('"', '&quot;')}</property>`)
    .join('')}</settings></component>`;
/**
 * Starts open and with one vote of the reviewer for option 0, which the cases count as given.
 */
const poll = (votesJson = '{"0":["r@x.org"]}') => widget('Poll', { startPoll: true, votesJson });

/**
 * `more` comes last and can replace any field. With `cid: 'by its eid'`, for example, no ballot
 * has that `cid`, so it can only be found by its `eid`.
 */
const write = (propName: string, propValue: unknown, more = {}) => ({
  type: 'propSingle',
  eid: 'eid',
  cid: 'cid',
  propName,
  propValue,
  ...more,
});
const map = (votes: object, more = {}) => write('votesJson', JSON.stringify(votes), more);
const vote = ({ username }: UserRecord, key = '1') => map({}, { act: { type: 'vote', by: username, key } });
/**
 * `moved` holds pairs of an old and a new option, where null drops the votes, and `restored` holds
 * pairs of an option and a voter.
 */
const recount = (fields: object) => map({}, { act: { type: 'recount', ...fields } });
const remove = { type: 'removeComponents', cids: ['cid'] };
/**
 * Has the shape that `ballotsAddedBy` unpacks: JSON text of items without a `GROUP`, each with a
 * queue of component texts.
 */
const add = (componentXML: string) => ({ type: 'undoChange', components: JSON.stringify([{ componentQueue: [{ componentXML }] }]) });

/** A project whose page holds this widget. */
async function board(xml: string) {
  // A fresh id keeps the cases apart, although all of them use the same page and widget ids.
  const id = crypto.randomUUID();
  await projects.create(owner, { id, title: 'Votes', projectType: 'uidrawing', drawingType: 'mindcove' });
  await projects.addCollaborator(owner, id, editor.username, 'Editor');
  await projects.addCollaborator(owner, id, reviewer.username, 'Reviewer');
  const save = (user: UserRecord, data: string) => projects.savePage(user, { projectid: id, eid: 'page', name: '', data });
  await save(owner, xml);
  // Each change comes over a connection of its own, which must have joined the room by `adduser`
  // before it sends. The sockets stay open until the test ends.
  const send = async ({ username, password }: UserRecord, changeobj: object) => {
    const socket = io(service.url, { auth: { username, password }, transports: ['websocket'], forceNew: true });
    onTestFinished(() => void socket.disconnect());
    await socket.emitWithAck('adduser', joinString('session', username, id));
    return (await socket.emitWithAck('sendmsg', { cmd: 'changesync', pageid: 'page', changeobj })).refused;
  };
  return { save, send, read: () => projects.getPageData(owner, id, owner.company, 'page', false, null) };
}

/**
 * These are compared word for word with what the service answers, so a new wording there has to be
 * repeated here.
 */
const [forged, notOwner, ended] = ['You can only vote as yourself.', 'Only the owner can change this vote.', 'This vote has ended'];
const changed = 'The options have changed meanwhile. Try again';
/**
 * `among` is the text of the options that the voter had in view. It has to match the list that
 * stands, so an empty one is refused once the wheel has options.
 */
const spin = (among: string) => write('spinsJson', '', { act: { type: 'vote', by: 'r@x.org', key: '0', among } });
/**
 * With a limit of 1, a voter who chose row r1 is refused in r2 until the first vote is withdrawn.
 */
const tableData = JSON.stringify({ cols: [{ id: 'c', type: 'votes', limit: 1 }], rows: [{ id: 'r1' }, { id: 'r2' }] });
const table = widget('BoardTable', { tableData });
/**
 * The key names the field by row and column, such as `r1 c` for the column `c` of `tableData`.
 */
const cellVote = ({ username: by }: UserRecord, row: string, isWithdrawn = false) =>
  write('tableData', '', { act: { type: 'vote', by, key: `${row} c`, isWithdrawn } });
/**
 * Stands for any message where the wording does not matter. The cast lets the matcher take the
 * place of a string in a `Step`.
 */
const notAllowed = expect.any(String) as unknown as string;
const ideas = widget('UpvoteIdeas', { votesJson: '{"a":["r@x.org"]}' });
/**
 * Without a third entry the change must be accepted: `refused` is then undefined, and so must be
 * the answer's.
 */
type Step = [UserRecord, object, refused?: string];

// biome-ignore format: a table.
test.each<[string, string, Step[]]>([
  ['only the owner stops, ends, resets and rewrites', poll(), [
    [editor, write('startPoll', false), notOwner], [editor, write('pollEnded', true, { cid: 'by its eid' }), notOwner],
    [editor, recount({ removed: 'all' }), notOwner], [editor, map({}), notOwner], [editor, write('pollDataJson', '{}'), notOwner],
    [editor, write('ownerUserId', 'e@x.org'), notOwner], [editor, map({}, { type: 'unknown' }), notOwner], [editor, write('fontSize', 20)], [owner, recount({ removed: 'all' })],
  ]],
  ['votes count only while it is open', poll(), [
    [owner, write('pollEnded', true)], [reviewer, vote(reviewer), ended], [owner, vote(owner), ended],
    [editor, map({ 0: ['r@x.org', 'e@x.org'] }), ended], [owner, write('pollEnded', false)], [reviewer, vote(reviewer)],
    [owner, write('startPoll', false)], [editor, vote(editor), 'Voting has not started yet'],
  ]],
  ['a whole map changes nothing but the own vote', poll(), [
    [editor, map({ 0: ['r@x.org'], 1: ['e@x.org'] })], [editor, map({ 0: ['r@x.org'], 1: ['e@x.org', 'o@x.org'] }), forged],
    [editor, map({ 1: ['e@x.org', 'r@x.org'] }), notOwner], [editor, map({ 0: ['r@x.org'], 1: ['e@x.org', 'e@x.org'] }), 'Everybody has one vote.'],
    [owner, map({ 0: ['r@x.org', 'x@x.org'] }), forged],
  ]],
  ['what is meant for other options is refused', widget('SpinningWheel', { ownerUserId: '' }), [
    [editor, write('wheelDataJson', '', { act: { type: 'list', text: '{"options":["a"]}', among: '' } })],
    [owner, write('wheelDataJson', '', { act: { type: 'list', text: '{}', among: '' } }), changed],
    [reviewer, spin(''), changed], [reviewer, spin('{"options":["a"]}')],
  ]],
  ['an undo brings back only votes that were given', poll(), [
    [owner, recount({ moved: [['0', '1']] })], [owner, recount({ removed: 'all' })], [owner, recount({ restored: [['1', 'e@x.org']] }), forged],
    [owner, recount({ restored: [['1', 'r@x.org']] })], [editor, remove], [editor, add(poll('{"2":["r@x.org"]}')), forged],
    [editor, add(poll('{"1":["r@x.org"]}'))],
  ]],
  ['a table counts the votes of each field, and nobody votes for others', table, [
    [reviewer, cellVote(reviewer, 'r1')], [reviewer, cellVote(reviewer, 'r2'), 'You have used all 1 of your votes in this column'],
    [reviewer, cellVote(editor, 'r2'), forged], [reviewer, write('tableData', '{}'), notAllowed], [editor, cellVote(editor, 'r2')],
    [reviewer, cellVote(reviewer, 'r1', true)], [reviewer, cellVote(reviewer, 'r2')],
    [editor, write('tableData', undefined, { patch: '{"keys":[]}', patchSuffices: true })],
    [reviewer, cellVote(reviewer, 'r1'), 'You have used all 1 of your votes in this column'], [editor, write('tableData', '{}')],
  ]],
  ['every editor removes an idea with its votes, and takes that back', ideas, [
    [editor, recount({ moved: [['a', 'b']] }), forged], [editor, recount({ moved: [['a', null]] })],
    [editor, recount({ restored: [['a', 'r@x.org']] })], [editor, recount({ removed: 'all' }), notOwner],
  ]],
])('%s', async (_, xml, steps) => {
  // One after the other, since a step may rely on the one before. The change is given as the
  // message, so that a failure shows which step it was.
  const { send } = await board(xml);
  for (const [user, change, refused] of steps) expect(await send(user, change), JSON.stringify(change)).toEqual(refused);
});

test('what stands already is no way to bring a patch into the vote of somebody else', async () => {
  const { send, read } = await board(poll());
  const patch = JSON.stringify({ set: false });
  // The poll is already started, so the text `true` changes nothing and an editor may send it. The
  // patch beside it says something else, though, and must not reach the others.
  expect(await send(editor, write('startPoll', 'true', { patch, patchSuffices: true }))).toBeUndefined();
  // If nothing was stored, `edit` is undefined and `Object(edit)` an empty object, so the
  // comparison fails instead of a property access.
  const [edit] = (await read())?.unsaved?.edits ?? [];
  expect(Object(edit).changeobj).toEqual(write('startPoll', 'true', { patchSuffices: true }));
});

test('a vote is passed on with its true whole text, and a saved page loses the votes that nobody gave', async () => {
  const { send, save, read } = await board(poll('{}'));
  await send(reviewer, vote(reviewer));
  // The reviewer sent `{}`, but the stored edit has to carry the text with the vote in it.
  expect((await read())?.unsaved?.edits).toMatchObject([{ changeobj: { propValue: '{"1":["r@x.org"]}' } }]);
  // The owner never voted and is dropped from option 1, the reviewer's vote was given before, and
  // the editor may bring an own vote for option 2. The `ü` takes two bytes in UTF-8, so replacing
  // by byte positions instead of string positions would damage the text.
  await save(editor, `ü${poll('{"1":["r@x.org","o@x.org"],"2":["e@x.org"]}')}<rest></rest>`);
  expect((await read())?.data).toBe(`ü${poll('{"1":["r@x.org"],"2":["e@x.org"]}')}<rest></rest>`);
  // A large page is read in pieces, which end anywhere.
  const many = (votes: string) => `<page>${`ü${poll(votes)}`.repeat(3000)}</page>`;
  await save(editor, many('{"1":["r@x.org","o@x.org"]}'));
  // Comparing first keeps a failure from printing two very long texts.
  expect((await read())?.data === many('{"1":["r@x.org"]}')).toBe(true);
  // Two who save it at the same time each find their own votes in it, and those of the other when they have them.
  await Promise.all([save(owner, many('{"1":["r@x.org","o@x.org"]}')), save(editor, many('{"1":["r@x.org","e@x.org"]}'))]);
  // Which of the two saves comes last is open, so nothing is checked right after them. The owner
  // then saves all three votes, and the editor's stays only if the service remembered it from the
  // other save.
  const all = many('{"1":["r@x.org","o@x.org","e@x.org"]}');
  await save(owner, all);
  expect((await read())?.data === all).toBe(true);
});

test('however often a long page with a vote is saved, no more than two of its texts stay in memory', async () => {
  // The flag only affects contexts made after it is set, so `gc` is fetched from a new one.
  setFlagsFromString('--expose-gc');
  const collect: () => void = runInNewContext('gc');
  const { save } = await board(poll());
  const length = 4_000_000;
  const heapAfter = async (saves: number) => {
    // The random id makes each text different, so that equal texts cannot hide that old ones are
    // kept.
    for (let count = 0; count < saves; count++) await save(owner, `${poll()}<!--${crypto.randomUUID()}${'x'.repeat(length)}-->`);
    collect();
    return process.memoryUsage().heapUsed;
  };
  // The first two saves fill what may stay. Six more would add about 24 MB if each text were kept,
  // while the limit of 4 MB leaves no room for even one.
  const before = await heapAfter(2);
  expect((await heapAfter(6)) - before).toBeLessThan(length);
});
