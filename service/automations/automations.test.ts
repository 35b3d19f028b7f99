/*
 * Drives the automations of a running service from outside: calls go over HTTP as a signed-in
 * user, and a test model answers whatever `said` holds at that moment. A typical test saves an
 * automation, starts a run, waits by polling until it reaches a stage, then plays the window that
 * claims and draws the result. Where waiting or clicking would take too long, tests write to the
 * database or put their own connectors into `Apps`. The service, its database, the first user and
 * `said` are shared, so order matters: a drawing left unclaimed goes to the next claim of the same
 * user, and one test uses a board that the test before it has made.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import type { AutomationAnswers, AutomationCall, AutomationFields } from '#contract/automations/calls.ts';
import { exampleCatalogue } from '#contract/automations/catalogue.fixture.ts';
import type { App } from '#contract/automations/catalogue.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import { exampleAutomation } from '#contract/automations/shape.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestModel } from '../ai/model/startTestModel.ts';
import { Refusal } from '../Refusal.ts';
import { startTestService } from '../startTestService.ts';
import { Apps, type Connector } from './apps.ts';
import { Runs } from './Runs.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let model: Awaited<ReturnType<typeof startTestModel>>;
/**
 * The user that `ask`, `save`, `lastRun` and `draw` act for when a test names no other.
 */
let ada: UserRecord;

/**
 * A checklist in the form that the model answers in. Its title comes back as the start of the
 * board's title, "Week, …".
 */
const list = JSON.stringify({ title: 'Week', items: ['Ship it', 'Rest'] });
/** What the model answers. */
let said: string | Promise<string> = list;

beforeAll(async () => {
  // The callback reads `said` at the time of asking, so a test changes the answer by assigning to
  // it. A promise there keeps the model from answering until it resolves.
  model = await startTestModel(() => said);
  // The address is known only once the model has started, and it has to be in the environment
  // before the service starts, so that it is there whenever the service reads it.
  vi.stubEnv('QZ_AI', model.url);
  service = await startTestService();
  ada = await service.signUp('ada@example.com');
});

afterAll(async () => {
  // The service goes first, so that work still under way in it does not lose its model.
  await service.close();
  model.close();
});

/**
 * Sends one call by name, with proof of who is asking, and gives back the answer typed by that
 * name. Passing another user is how the tests check what somebody else may see or do.
 */
async function ask<Name extends AutomationCall>(name: Name, fields: AutomationFields<Name>, user = ada): Promise<AutomationAnswers[Name]> {
  const headers = { 'content-type': 'application/json', ...proofOf(user) };
  const response = await fetch(service.url + automationsPath.slice(1) + name, { method: 'POST', headers, body: JSON.stringify(fields) });
  const answer = await response.json();
  // Everything in the answer is copied onto the error, so a test can match the message with
  // `toThrow` and also flags such as `isGone` with `toMatchObject`.
  if (!response.ok) throw Object.assign(new Error(answer.error), answer);
  return answer;
}

/**
 * The time zone is fixed so that times can be checked wherever the tests run. `parts` comes last
 * and replaces whole top-level fields: to change something inside `make`, a test has to spread the
 * example's `make` itself.
 */
const record = (parts?: Partial<SavedAutomation>): SavedAutomation => ({ ...exampleAutomation, timezone: 'Europe/Berlin', ...parts });

/**
 * Gives back the automation as the service has kept it, with its id and the name it was given.
 * Passing that id in `parts` changes the same automation.
 */
const save = async (parts?: Partial<SavedAutomation>, user = ada) => (await ask('save', { automation: record(parts) }, user)).automation;

/** The last run once it is in this state. */
async function lastRun(id: string, isSo: (run: AutomationAnswers['run']['run']) => boolean, user = ada) {
  // Throwing is what makes `waitFor` try again, for up to 30 seconds. The run is put into the
  // message, so a timeout shows the state in which it got stuck.
  return vi.waitFor(async () => {
    // Runs come newest first, so this is the one started last. A state that an older run has
    // reached cannot be taken for that of a new one.
    const [run] = (await ask('runs', { id }, user)).runs;
    if (!run || !isSo(run)) throw new Error(JSON.stringify(run));
    return run;
  }, 30_000);
}

/** What a window does with the next drawing. */
async function draw(user = ada) {
  // Claims whatever is next for this user, not for a certain automation. A test that leaves a
  // drawing unclaimed therefore hands it to the next caller.
  const { drawing } = await ask('claimdrawing', {}, user);
  if (!drawing) return null;
  const { run, claim, board } = drawing;
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // A new board has so far only an id and a title, chosen by the service; it has to exist before a
  // page can be saved on it. An existing board just gets one more page.
  if (board.isNew) await projects.create(user, { id: board.id, title: board.title, projectType: 'uidrawing', drawingType: 'mindcove' });
  // Both the writer and the page's id bear the id of the run, so what was saved can be told to
  // belong to it even if `end` is never called.
  const position = { seq: 0, writer: `${user.username}/${run}`, number: 1 };
  await projects.savePage(user, { projectid: board.id, eid: `page-${run}`, name: '', data: '<component></component>', position });
  // Ending is left to the caller, so that a test can restart the service or take rights away
  // between the drawing and its end.
  return { drawing, end: () => ask('enddrawing', { run, claim, itemIds: ['one'], boardTitle: board.title }, user) };
}

test('what the AI makes goes to a window of its owner, and the run ends with its board', async () => {
  const { id, name, in: place } = await save();
  expect([name, place?.title]).toEqual(['A checklist, when I press Run', 'Default space']);
  const { run } = await ask('run', { id });
  expect(run.status).toBe('queued');
  // The model works after the call has been answered, so there is nothing to claim until this
  // stage is reached.
  await lastRun(id, ({ stage }) => stage === 'drawing');
  const drawn = await draw();
  expect(drawn?.drawing.what).toMatchObject({ kind: 'made', made: { aitype: 'gencomp', comp: 'QZ_CheckList_ID' } });
  await drawn?.end();
  const ended = await lastRun(id, ({ status }) => status === 'done');
  expect(ended).toMatchObject({ boardId: drawn?.drawing.board.id, itemIds: ['one'], triggerKind: 'manual' });
  expect(ended.boardTitle).toMatch(/^Week, .+ \d{4}$/);
  // The last message of the latest question to the model has to hold the words of the automation's
  // own prompt.
  expect(model.asked.at(-1)?.messages.at(-1)?.content).toContain('My week');
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  const second = await draw();
  // The second run gets the same title from the model, so the board is told apart by a number:
  // "Week, …" and then "Week, … (2)".
  expect(second?.drawing.board.title).toBe(`${ended.boardTitle} (2)`);
  // Ended even though nothing more is checked, so that no drawing is left over for the next test.
  await second?.end();
});

test('a name that nobody has written follows the parts, and begins with the title', async () => {
  const { id, name } = await save();
  const make = { ...exampleAutomation.make, title: 'Plan of the week' };
  const when = { kind: 'schedule', every: 'day', time: '09:00' } as const;
  // Sends back the name that the service made up, with other parts. As nobody wrote that name, it
  // is made anew from the title and the schedule.
  const followed = await save({ id, name, make, when });
  expect(followed.name).toMatch(/^Plan of the week, every day at /);
  expect((await save({ id, name: 'Mondays', make, when })).name).toBe('Mondays');
  // Here the schedule falls back to that of the example, and the written name still stays.
  expect((await save({ id, name: 'Mondays', make })).name).toBe('Mondays');
  // The title is 180 characters long. The name must end with a whole "Plans": cut between words,
  // without a space at the end.
  const long = await save({ make: { ...make, title: 'Plans '.repeat(30) } });
  expect(long.name).toMatch(/ Plans$/);
});

test('what is being made when its automation is turned off is skipped, and nobody draws it', async () => {
  const { id } = await save();
  await ask('toggle', { id, active: true });
  // Does nothing until the promise below hands over its own `resolve`, which happens at once, as a
  // promise runs its function while it is being made.
  let answer = (_: string) => {};
  said = new Promise((resolve) => {
    answer = resolve;
  });
  await ask('run', { id });
  // Turning it off sooner could hit the run while it is still queued, and the test would then say
  // nothing about a run that is being made.
  await lastRun(id, ({ stage }) => stage === 'making');
  await ask('toggle', { id, active: false });
  // The late answer arrives for a run that is already off. `said` is set back right after it, so
  // that the next run is answered without delay.
  answer(list);
  said = list;
  // The next run begins only when the work on this one has ended.
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  // Newest first: the run that has just reached the drawing is at 0, the one that was turned off
  // at 1.
  const [, first] = (await ask('runs', { id })).runs;
  expect(first).toMatchObject({ status: 'skipped', reason: 'It was turned off before this run had ended.' });
  await (await draw())?.end();
  // The one drawing there was belonged to the second run. Null here shows that the skipped run has
  // left nothing behind.
  expect(await draw()).toBeNull();
});

test('a window that ends after it has drawn leaves nothing to draw a second time', async () => {
  const { id } = await save();
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  // `end` is not called on purpose: the page is saved, but the service never hears of it from the
  // window.
  const drawn = await draw();
  await service.restart();
  // Makes the window's claim run out at once, so the test need not wait for it. Without this, null
  // below could just mean that the claim still holds.
  service.inside.database.run('UPDATE automationRuns SET lease = 0 WHERE id = ?', drawn?.drawing.run);
  expect(await draw()).toBeNull();
  // The run has ended with the right board although no window has reported it; the saved page was
  // enough.
  expect(await lastRun(id, ({ status }) => status === 'done')).toMatchObject({ boardId: drawn?.drawing.board.id });
});

test('what a window could not draw while the service was away is drawn by the next', async () => {
  const { id } = await save();
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  // Claims without drawing, unlike `draw`, so no page exists that could count as the result. The
  // defaults are there for the types; an empty id would fail further down.
  const { run = '', claim = '' } = (await ask('claimdrawing', {})).drawing ?? {};
  await service.restart();
  // The claim from before the restart is still accepted. A problem gives up the claim and not the
  // run, so the next window gets the same run.
  await ask('enddrawing', { run, claim, problem: 'The board could not be opened.' });
  const drawn = await draw();
  expect(drawn?.drawing.run).toBe(run);
  await drawn?.end();
});

test('what was due several times while the service was away runs once', async () => {
  const { id } = await save({ when: { kind: 'schedule', every: 'day', time: '09:00' } });
  // 09:00 in Berlin is 07:00 UTC in summer and 08:00 in winter, so either hour is right, depending
  // on the day of the test.
  expect((await ask('toggle', { id, active: true })).automation.nextRun).toMatch(/T0[78]:00/);
  // With `next` five days back, a daily automation has missed several times by the start that
  // follows.
  service.inside.database.run('UPDATE automations SET next = ? WHERE id = ?', Date.now() - 5 * 86_400_000, id);
  await service.restart();
  await lastRun(id, ({ stage }) => stage === 'drawing');
  await (await draw())?.end();
  // A second start shows that the time was moved on: had `next` stayed in the past, another run
  // would be added here.
  await service.restart();
  const { runs } = await ask('runs', { id });
  expect(runs.map(({ status, triggerKind }) => [status, triggerKind])).toEqual([['done', 'schedule']]);
  // If the automation were missing, `nextRun` would be empty and its date NaN, which fails the
  // comparison below.
  const [{ nextRun = '' } = {}] = (await ask('list', {})).automations.filter((each) => each.id === id);
  expect(Date.parse(nextRun)).toBeGreaterThan(Date.now());
});

test('a clock that was a year ahead at one start does not silence an automation for a year', async () => {
  const { id } = await save({ when: { kind: 'schedule', every: 'day', time: '09:00' } });
  await ask('toggle', { id, active: true });
  // Leaves the row as a start with a wrong clock would have: the next time a year away, though the
  // schedule says daily.
  service.inside.database.run('UPDATE automations SET next = ? WHERE id = ?', Date.now() + 365 * 86_400_000, id);
  await service.restart();
  const [{ nextRun = '', runs = [] } = {}] = (await ask('list', {})).automations.filter((each) => each.id === id);
  // The next 09:00 is about a day away at most, so two days leave room for the hour and for a
  // change of the clocks.
  expect(Date.parse(nextRun)).toBeLessThan(Date.now() + 2 * 86_400_000);
  // Putting the time right is not the same as being due: nothing may run because of it.
  expect(runs).toEqual([]);
});

test('each run counts, and asks again whether its owner may change the board', async () => {
  const grace = await service.signUp('grace@example.com', 'Grace');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'shared', title: 'Shared', projectType: 'uidrawing', drawingType: 'mindcove' });
  const onBoard = { mode: 'board', spaceid: '', boardId: 'shared', itemId: '', how: '' } as const;
  // She is no member yet, so the board is refused already on saving. Once she is, the same parts
  // are accepted.
  await expect(save({ in: onBoard }, grace)).rejects.toThrow('You have no access to this project.');
  const { database } = service.inside;
  database.run("INSERT INTO projectMembers (projectid, userid, type) VALUES ('shared', 'grace@example.com', 'Editor')");
  const { id } = await save({ in: onBoard, monthlyCap: 1 }, grace);
  await ask('run', { id }, grace);
  await lastRun(id, ({ stage }) => stage === 'drawing', grace);
  // The month may end while this runs.
  database.run('UPDATE automationRuns SET startedAt = startedAt + 60000 WHERE automation = ?', id);
  await service.changeRights("DELETE FROM projectMembers WHERE userid = 'grace@example.com'");
  // Rights are asked for again when a window claims, long after saving and starting. The claim
  // then gives nothing, and the run fails with the reason.
  await expect(draw(grace)).resolves.toBeNull();
  expect(await lastRun(id, ({ status }) => status === 'failed', grace)).toMatchObject({ reason: 'You have no access to this project.' });
  await ask('run', { id }, grace);
  // The failed run has used up the cap of 1, so the next is skipped before it asks the model for
  // anything.
  const skipped = await lastRun(id, ({ status }) => status === 'skipped', grace);
  expect(skipped.reason).toBe('It has had its 1 run of this month.');
  // Asked by another user, the automation is answered as gone, so the answer does not tell that it
  // exists.
  await expect(ask('runs', { id })).rejects.toMatchObject({ isGone: true });
});

test('runs of this month count towards the cap, however many were skipped since', async () => {
  const { id } = await save({ monthlyCap: 1 });
  // Adds runs directly, as 250 real ones through the calls would each have to be worked off.
  const runs = service.inside.use(Runs);
  // The month may end while this runs.
  runs.change(runs.add(id, 'schedule'), { status: 'done', startedAt: Date.now() + 60_000 });
  // Pushes the one run that counts far back in the list. A count over just the latest runs would
  // miss it and let another one through.
  for (let count = 0; count < 250; count++) runs.change(runs.add(id, 'schedule'), { status: 'skipped', finishedAt: Date.now() });
  await ask('run', { id });
  // Takes the first state after the queue, so a run that wrongly went ahead fails with what it
  // became and not with a timeout.
  expect(await lastRun(id, ({ status }) => status !== 'queued')).toMatchObject({
    status: 'skipped',
    reason: 'It has had its 1 run of this month.',
  });
});

/** An app that takes a while to send, and counts what has arrived. */
function connectPost(sent: string[], send: Connector['send']) {
  // The app gets this action twice, as `post` and as the public `shout`, which differ in who
  // starts the sending.
  const action = { id: 'post', label: 'post it', fields: [] };
  const app = { id: 'post', name: 'Post', item: 'letter', items: 'letters', events: [], queries: [], pickers: [] };
  // `set` replaces an entry with the same id, so a test can call this again to change how sending
  // ends.
  service.inside.use(Apps).connectors.set('post', {
    app: { ...app, actions: [action, { ...action, id: 'shout', public: true }] },
    category: '',
    isConnected: () => true,
    read: async () => [],
    async send(user, sending) {
      // Counted before `send` is called, so a try that hangs or throws is in the list too. The key
      // is kept to compare it between tries.
      sent.push(sending.key);
      return send(user, sending);
    },
  });
}

/**
 * With `auto` off, the public `shout` waits until its owner sends it, while `post` goes out by
 * itself once the board is done.
 */
const then = (action: string) => ({ app: 'post', action, config: {}, auto: false });

test('what everybody sees waits for its owner, and a step that was cut off is never sent again by itself', async () => {
  const sent: string[] = [];
  // A promise that never settles keeps the step in "sending", so that the restart below cuts it
  // off in the middle.
  connectPost(sent, () => new Promise(() => {}));
  const { id } = await save({ then: then('shout') });
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  await (await draw())?.end();
  const { id: run } = await lastRun(id, ({ thenStatus }) => thenStatus === 'waiting');
  // Checked while the step is waiting: the app must not have been called before the owner says so.
  expect(sent).toEqual([]);
  await ask('send', { id, run });
  await lastRun(id, ({ thenStatus }) => thenStatus === 'sending');
  // The status may say "sending" a moment before the app is called, so the key is waited for
  // separately. It is the id of the run.
  await vi.waitFor(() => expect(sent).toEqual([run]), 30_000);
  await service.restart();
  // Connected again with a sending that works. Were the step repeated by itself after the start,
  // it would end as sent and not as failed.
  connectPost(sent, async () => 'https://post.example/1');
  const cut = await lastRun(id, ({ thenStatus }) => thenStatus === 'failed');
  // The run itself stays done, as its board is there. Only the last step has failed, marked as one
  // that may have arrived.
  expect(cut).toMatchObject({ status: 'done', mayHaveArrived: true });
  await expect(ask('send', { id, run })).rejects.toThrow('It may have arrived already.');
  // `again` is how the owner accepts that it may arrive twice; without it the call is refused.
  await ask('send', { id, run, again: true });
  expect(await lastRun(id, ({ thenStatus }) => thenStatus === 'sent')).toMatchObject({ thenRef: 'https://post.example/1' });
  // Both tries carry the same key, so an app that knows such keys can take the second for the
  // first.
  expect(sent).toEqual([run, run]);
});

test('an app that wants a new sign-in pauses the automation and says so', async () => {
  connectPost([], async () => {
    // By the rule of `Connector`, a refusal about a sign-in begins with "Connect NAME. " or
    // "Reconnect NAME. ". That beginning sets it apart from a failure that concerns one run.
    throw new Refusal('Reconnect Post. It no longer takes your password.');
  });
  const { id } = await save({ then: then('post') });
  // Has to be on first, or `active: false` at the end would prove nothing.
  await ask('toggle', { id, active: true });
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  await (await draw())?.end();
  await lastRun(id, ({ thenStatus }) => thenStatus === 'failed');
  const [kept] = (await ask('list', {})).automations;
  expect(kept).toMatchObject({ id, active: false, pausedReason: 'Reconnect Post. It no longer takes your password.' });
});

test('one that is on is not saved without the thing that it watches', async () => {
  const [, chat] = exampleCatalogue.apps;
  const connector = { app: chat as App, category: 'talk', isConnected: () => true, send: async () => undefined, read: async () => [] };
  service.inside.use(Apps).connectors.set('chat', connector);
  const { id } = await save();
  const make = { ...exampleAutomation.make, read: { fromEvent: true as const } };
  // An event of an app with nothing chosen to watch: complete enough to keep, not enough to run.
  const watching = { id, make, sourceApp: 'chat', when: { kind: 'app', app: 'chat', event: 'arrives', config: {}, watch: null } } as const;
  await ask('toggle', { id, active: true });
  await expect(save(watching)).rejects.toThrow('it watches first');
  await ask('toggle', { id, active: false });
  // The same parts are accepted while it is off, so a half-finished automation can be saved and
  // completed later.
  expect((await save(watching)).active).toBe(false);
});

/** Adds to the board that somebody has commented on. */
const onItsBoard = {
  when: { kind: 'quazel', event: 'comment' },
  in: { mode: 'eventboard', spaceid: '', boardId: '', itemId: '', how: '' },
} as const;

async function comment(id: string) {
  // The board and page are fixed, so "plan" has to exist before this is called. The test below
  // creates it, and the one after that relies on it too.
  const feedback = { id, projectid: 'plan', pageid: 'first', message: 'Who books the room?' };
  await service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', ada).addFeedback(ada, feedback as never);
}

test('a comment starts the automations that wait for it, of those who can see it', async () => {
  const [grace, eve] = [await service.signUp('grace2@example.com', 'Grace'), await service.signUp('eve@example.com', 'Eve')];
  const { database } = service.inside;
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'plan', title: 'Plan', projectType: 'uidrawing', drawingType: 'mindcove' });
  database.run("INSERT INTO projectMembers (projectid, userid, type) VALUES ('plan', 'grace2@example.com', 'Editor')");
  // Both can save this, also the one without access to "plan", as the board is known only once a
  // comment arrives.
  const [graces, eves] = [await save(onItsBoard, grace), await save(onItsBoard, eve)];
  await ask('toggle', { id: graces.id, active: true }, grace);
  await ask('toggle', { id: eves.id, active: true }, eve);
  // A run by hand takes the latest event, and so far there is none to take.
  await expect(ask('run', { id: graces.id }, grace)).rejects.toThrow('Nothing has happened yet');
  await comment('c1');
  // Saving anything looks what has happened.
  await ask('toggle', { id: graces.id, active: true }, grace);
  await lastRun(graces.id, ({ stage }) => stage === 'drawing', grace);
  expect(JSON.stringify(model.asked.at(-1)?.messages)).toContain('Who books the room?');
  expect((await draw(grace))?.drawing.board).toMatchObject({ id: 'plan', isNew: false });
  // Her automation is on and waits for the same event, but she cannot see that board, so the
  // comment starts nothing for her.
  expect((await ask('runs', { id: eves.id }, eve)).runs).toEqual([]);

  // A thread on a board of her own brings her nothing of the one with the same id.
  const hers = service.manager<QZ_ProjectManager>('QZ_ProjectManager', eve);
  await hers.create(eve, { id: 'hers', title: 'Hers', projectType: 'uidrawing', drawingType: 'mindcove' });
  // Has the id of the first comment on purpose: anything that looks comments up by id alone would
  // mix the two threads.
  const same = { id: 'c1', projectid: 'hers', pageid: 'first', message: 'Only mine' };
  await service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', eve).addFeedback(eve, same as never);
  await ask('toggle', { id: eves.id, active: true }, eve);
  await lastRun(eves.id, ({ stage }) => stage === 'drawing', eve);
  const told = JSON.stringify(model.asked.at(-1)?.messages);
  expect([told.includes('Only mine'), told.includes('Who books the room?')]).toEqual([true, false]);

  // What is under way when it is turned off ends there, also for the window that draws it.
  await comment('c2');
  await ask('toggle', { id: graces.id, active: true }, grace);
  await ask('toggle', { id: graces.id, active: false }, grace);
  // Two runs, for the first and the second comment. The first was already claimed by a window and
  // is skipped all the same. Nothing is waited for: turning it off ends them before the call is
  // answered.
  expect((await ask('runs', { id: graces.id }, grace)).runs.map(({ status }) => status)).toEqual(['skipped', 'skipped']);
});

test('on a board that its owner may only look at, an event starts nothing that fails', async () => {
  const joan = await service.signUp('joan@example.com', 'Joan');
  // May look and comment, but not change the board, which adding to it would need.
  service.inside.database.run("INSERT INTO projectMembers (projectid, userid, type) VALUES ('plan', 'joan@example.com', 'Reviewer')");
  const { id } = await save(onItsBoard, joan);
  // Turned on before the comment, so that the comment counts as new; the same call after it makes
  // the service look for events.
  await ask('toggle', { id, active: true }, joan);
  await comment('c3');
  await ask('toggle', { id, active: true }, joan);
  const run = await lastRun(id, ({ status }) => status !== 'queued', joan);
  // Skipped and not failed: the event came from somebody else's board, and her role there is no
  // fault of the automation.
  expect(run).toMatchObject({ status: 'skipped', reason: 'Your role in this project does not allow this.' });
});

/** An app with two searches and what its mails hold. */
function connectMail() {
  const [mail] = exampleCatalogue.apps;
  service.inside.use(Apps).connectors.set('mail', {
    app: mail as App,
    category: 'talk',
    isConnected: () => true,
    send: async () => undefined,
    // Has no `sender`, although `itemFields` names one. What can be mapped and what a single mail
    // holds are told separately.
    read: async () => [{ text: 'Prices, from Eve', fields: { subject: 'Prices', received: '2027-03-14' } }],
    itemFields: async () => [
      { path: 'sender', label: 'Sender' },
      { path: 'subject', label: 'Subject' },
      { path: 'received', label: 'Received' },
    ],
    pick: async (_, { picker, parent, q }) => [{ id: 'a', name: `${picker} ${parent} ${q}` }],
  });
}

/**
 * The model's answer where the words settle nothing. Each case lays over it just what its sentence
 * is about.
 */
const open = { name: 'Mails', when: null, reads: 'none', makes: 'none', prompt: '', then: 'none', space: 'none', cannot: '' };
/**
 * No time is given, which becomes 09:00. "Friday" becomes weekday 4, as the days are counted from
 * Monday at 0.
 */
const weekly = { kind: 'schedule', every: 'week', time: null, days: ['Friday'], monthday: null };

// Each case is a sentence, what the model makes of it, and the part of the answer that must
// follow. "quazel-comment" is taken apart into kind and event, a named space becomes `spaceid`,
// and "none" leaves `in` null. What cannot be done leaves `when` null, while the rest of the draft
// is kept.
test.each([
  [
    'every Friday, a board of customer mails for Research',
    { when: weekly, reads: 'mail', makes: 'kanban', prompt: 'A board of customer mails', space: 's' },
    {
      draft: {
        when: { every: 'week', weekday: 4, time: '09:00' },
        sourceApp: 'mail',
        make: { type: 'kanban', prompt: 'A board of customer mails' },
        in: { spaceid: 's' },
      },
    },
  ],
  [
    'on the last day of the month, a board',
    { when: { ...weekly, every: 'month', days: [], monthday: 'last' } },
    { draft: { when: { every: 'month', monthday: 'last' }, sourceApp: null, make: { type: null }, in: null } },
  ],
  [
    'when somebody comments, a checklist on that board',
    { when: { kind: 'event', event: 'quazel-comment' }, makes: 'checklist', space: 'that-board' },
    { draft: { when: { kind: 'quazel', event: 'comment' }, make: { type: 'checklist' }, in: { mode: 'eventboard' } } },
  ],
  [
    'every two weeks, a checklist',
    { makes: 'checklist', cannot: 'Automations cannot run every two weeks.' },
    { draft: { when: null, make: { type: 'checklist' } }, cannot: 'Automations cannot run every two weeks.' },
  ],
])('“%s” becomes an automation as the model says, and what cannot be is told', async (text, answer, expected) => {
  connectMail();
  // The model answers this whatever the sentence says, so what is tested is how its answer is
  // turned into a draft.
  said = JSON.stringify({ ...open, ...answer });
  expect(await ask('draft', { text, spaces: [{ id: 's', title: 'Research' }] })).toMatchObject(expected);
});

test('words become a search of the app, or a sentence why not', async () => {
  connectMail();
  // The words go into the query's `text`, and the count is passed on as a number.
  said = JSON.stringify({ words: 'invoices', count: 10, search: 'search' });
  const { read } = await ask('listfromwords', { app: 'mail', text: 'my last 10 emails about invoices' });
  expect(read).toEqual({ query: 'search', text: 'invoices', count: 10 });
  // Empty words and a null count must leave no trace in the query, which then holds nothing but
  // its name.
  said = JSON.stringify({ words: '', count: null, search: 'latest' });
  expect((await ask('listfromwords', { app: 'mail', text: 'the newest mails' })).read).toEqual({ query: 'latest' });
  // "none" is the model's way to say that no search fits. It becomes a refusal that names the app.
  said = JSON.stringify({ words: '', count: null, search: 'none' });
  await expect(ask('listfromwords', { app: 'mail', text: 'what makes me happy' })).rejects.toThrow('Mail has no search for that.');
});

test.each([
  [{ type: 'kanban' }, { ok: true, defaults: { title: 'subject' } }],
  [{ type: 'calendar' }, { ok: true, defaults: { title: 'subject', day: 'received' } }],
  [{ type: 'table' }, { ok: true, columns: true, defaults: { Sender: 'sender', Subject: 'subject', Received: 'received' } }],
  [
    { type: 'table', readBy: 'ai' as const },
    { ok: true, columns: true, aiFills: true },
  ],
  [
    { type: 'kanban', read: { query: 'mood' } },
    { ok: false, reason: expect.stringMatching(/^“Mood” is read by AI/) },
  ],
  [{ type: 'poster' }, { ok: false }],
])('what of a mail can be put where: %o', async (asked, options) => {
  connectMail();
  // `asked` comes last, so a case can replace `read` or `readBy`. With no table given, a new one
  // gets a column for each field, named by its label: "Sender" takes `sender`.
  const answer = await ask('placefields', { app: 'mail', event: '', read: { query: 'latest' }, readBy: 'list', ...asked });
  expect(answer.options).toMatchObject(options);
});

test('what the builder maps is what a run places', async () => {
  connectMail();
  const read = { query: 'latest' };
  const { defaults = {} } = (await ask('placefields', { app: 'mail', event: '', read, readBy: 'list', type: 'kanban' })).options;
  expect(defaults).toEqual({ title: 'subject' });
  const make = { ...exampleAutomation.make, type: 'kanban', prompt: '', read, build: 'place' as const };
  // The defaults go in just as the builder got them. "received" is a path and copies that field of
  // the mail, while "=New" is fixed text: the sign is dropped and "New" placed on each item.
  const { id } = await save({ sourceApp: 'mail', make: { ...make, place: { fields: { ...defaults, due: 'received', list: '=New' } } } });
  await ask('run', { id });
  await lastRun(id, ({ stage }) => stage === 'drawing');
  // Claimed and not drawn, as only the content matters here. While the claim holds, the drawing is
  // not handed out again, so it does not get in the way of later claims.
  const { drawing } = await ask('claimdrawing', {});
  expect(drawing?.what).toEqual({
    kind: 'items',
    type: 'kanban',
    title: 'Latest emails',
    items: [{ title: 'Prices', due: '2027-03-14', list: 'New' }],
  });
});

test('days are understood as apps and models write them, and what needs one is left out without it', async () => {
  connectMail();
  // One day as mails write it and one word that is no day at all. Both become the subject and the
  // day of their mail.
  const mails = ['Fri, 12 Mar 2027 09:30:00 +0000', 'soon'].map((received) => ({
    text: received,
    fields: { subject: received, received },
  }));
  // Changes the connector in place. The tests that follow call `connectMail` again, which puts a
  // new one there.
  Object.assign(service.inside.use(Apps).connectors.get('mail') as Connector, { read: async () => mails });
  // Runs one mapping and gives back either the items it placed or, where nothing could be drawn,
  // the reason of the failure.
  const placed = async (type: string, fields: Record<string, string>) => {
    const make = { ...exampleAutomation.make, type, prompt: '', read: { query: 'latest' }, build: 'place' as const, place: { fields } };
    const { id } = await save({ sourceApp: 'mail', make });
    await ask('run', { id });
    // Accepts a failure as well, since the last case expects one and would otherwise wait until
    // the time is up.
    await lastRun(id, ({ stage, status }) => stage === 'drawing' || status === 'failed');
    const { what } = (await ask('claimdrawing', {})).drawing ?? {};
    return what?.kind === 'items' ? what.items : (await lastRun(id, () => true)).reason;
  };
  // A due day is optional on a card, so "soon" becomes an empty day and the card stays.
  expect(await placed('kanban', { title: '=Mail', due: 'received' })).toEqual([
    { title: 'Mail', due: '2027-03-12' },
    { title: 'Mail', due: '' },
  ]);
  // A calendar cannot place an item without a day, so the second mail is left out and one remains.
  expect(await placed('calendar', { title: '=Mail', day: 'received' })).toEqual([{ title: 'Mail', day: '2027-03-12' }]);
  // `read` hands out this same array, so taking away the first mail leaves the next run just
  // "soon", and with it nothing to place.
  mails.shift();
  expect(await placed('calendar', { title: '=Mail', day: 'received' })).toMatch(/^None of it says a day/);
});

test('items go into the fields of a table that is there, and a field that has gone is missed', async () => {
  connectMail();
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'inbox', title: 'Inbox', projectType: 'uidrawing', drawingType: 'mindcove' });
  const state = { id: 'c2', name: 'State', type: 'select', options: [{ id: 'o1', l: 'Open', t: 0 }] };
  // Saves the same page again under another name for column `c1`. The id stays, so this is a field
  // renamed by its user.
  const saveTable = (name: string, number: number) => {
    // The table is kept as JSON inside markup, so it is encoded below to keep quotes and brackets
    // from breaking the tags.
    const table = JSON.stringify({ cols: [{ id: 'c0', name: 'Done', type: 'checkbox' }, { id: 'c1', name, type: 'text' }, state] });
    const data = `<component type="QZ_BoardTable_ID" cid="t"><p name="tableData">${encodeURIComponent(table)}</p></component>
      <component type="QZ_FloorPlan_ID" cid="f"><p name="text">Our flat</p></component>`;
    const position = { seq: 0, writer: `${ada.username}/table`, number };
    return projects.savePage(ada, { projectid: 'inbox', eid: 'page', name: '', data, position });
  };
  await saveTable('Topic', 1);
  const place = { boardId: 'inbox', itemId: 't' };
  // A table has no title of its own here and is called by its columns; the floor plan is called by
  // its text.
  expect((await ask('frames', place)).frames).toEqual([
    { id: 't', type: 'table', title: 'Done, Topic, State' },
    { id: 'f', type: 'floorplan', title: 'Our flat' },
  ]);
  const asked = { app: 'mail', event: '', read: { query: 'latest' }, type: 'table', ...place };
  const { options } = await ask('placefields', { ...asked, readBy: 'list' });
  // "Topic" matches none of the labels of a mail, yet it gets the subject, being the one field
  // that is required.
  expect(options).toMatchObject({ ok: true, defaults: { Topic: 'subject' } });
  // Only the select offers choices, taken from the `l` of its options. A fixed value such as
  // "=Open" has to be one that the field knows.
  expect(options.slots?.map(({ key, required, choices }) => [key, required, choices])).toEqual([
    ['Done', false, undefined],
    ['Topic', true, undefined],
    ['State', false, ['Open']],
  ]);

  const make = { ...exampleAutomation.make, type: 'table', prompt: '', read: asked.read, build: 'place' as const };
  const parts = { sourceApp: 'mail', in: { mode: 'item', spaceid: '', how: 'add', ...place } } as const;
  const copying = await save({ ...parts, make: { ...make, place: { fields: { Topic: 'subject', State: '=Open' } } } });
  await ask('run', { id: copying.id });
  await lastRun(copying.id, ({ stage }) => stage === 'drawing');
  // Kept open until further down, so this run still counts as being drawn while the table changes.
  const { drawing } = await ask('claimdrawing', {});
  expect(drawing?.what).toEqual({ kind: 'items', type: 'table', itemId: 't', items: [{ Topic: 'Prices', State: 'Open' }] });

  await saveTable('Subject', 2);
  // With `readBy: 'ai'` no field is mapped. The model fills in the columns as they are at the time
  // of the run, so the renamed one does no harm.
  const filling = await save({ ...parts, make: { ...make, filter: 'prices', readBy: 'ai', place: { fields: {} } } });
  said = JSON.stringify({ text1: true, forms: [{ Done: '', Subject: 'Prices', State: 'Open' }] });
  await ask('run', { id: filling.id });
  await lastRun(filling.id, ({ stage }) => stage === 'drawing');
  expect((await ask('claimdrawing', {})).drawing?.what).toMatchObject({ items: [{ Done: '', Subject: 'Prices', State: 'Open' }] });
  // Ends the first run of `copying`, as its next one begins only after that.
  await ask('enddrawing', { run: drawing?.run ?? '', claim: drawing?.claim ?? '', itemIds: ['t'], boardTitle: 'Inbox' });
  await ask('run', { id: copying.id });
  // The mapping still says "Topic" while the column is now "Subject". The run fails and names the
  // field, and does not add rows that lack it.
  expect((await lastRun(copying.id, ({ status }) => status === 'failed')).reason).toContain('“Topic” is no longer there');
});

test('a template keeps what an automation does, and nothing that its author has picked', async () => {
  connectMail();
  // "Acme" is put wherever the author can pick or type something of their own: the watched thing,
  // the settings, the search and the last step. The prompt is free of it, as a template keeps
  // that.
  const when = {
    kind: 'app',
    app: 'mail',
    event: 'arrives',
    watch: { id: 'f', name: 'Board of Acme' },
    config: { from: 'eve@acme.example' },
  } as const;
  const read = { query: 'search', text: 'Acme prices', value: { id: 'x', name: 'Acme' }, count: 5 };
  const { id } = await save({
    when,
    sourceApp: 'mail',
    then: { app: 'post', action: 'post', config: { to: 'eve@acme.example' }, auto: true },
    make: { ...exampleAutomation.make, prompt: 'What they ask for', read },
  });
  // The spaces around the name are there to be trimmed.
  const fields = { id, name: ' Requests ', description: '', category: '', public: false, look: '' };
  const { id: template } = await ask('savetemplate', fields);
  const grace = await service.signUp('grace3@example.com');
  // Somebody outside the author's team gets null, as for a template that does not exist.
  expect((await ask('template', { id: template }, grace)).template).toBeNull();
  service.addToTeam(ada, grace);
  const { template: shown } = await ask('template', { id: template }, grace);
  expect(shown).toMatchObject({ name: 'Requests', make: { prompt: 'What they ask for', read: { query: 'search', count: 5 } } });
  // The last step keeps its app and action. Its settings are gone, and so is `auto`, so whoever
  // uses the template decides anew whether it sends by itself.
  expect(shown?.then).toEqual({ app: 'post', action: 'post' });
  // Searches the whole template in either case of letters, so it also finds a leak in a field that
  // no line above looks at.
  expect(JSON.stringify(shown)).not.toMatch(/acme/i);
  await expect(ask('savetemplate', { ...fields, public: true })).rejects.toThrow('can publish one');
  // She can see the template by now, but the automation behind this id is still not hers to make
  // one from.
  await expect(ask('savetemplate', fields, grace)).rejects.toThrow('not yours');

  // Once its author has left, the team can delete it.
  const mayDelete = async () => (await ask('template', { id: template }, grace)).template?.mine === true;
  // While the author is in the team, the template is not hers to delete.
  expect(await mayDelete()).toBe(false);
  const leaver = await service.signUp('leaver3@example.com');
  // Makes somebody outside the team its creator, which leaves the template as it would be after
  // its author had left.
  service.inside.database.run('UPDATE automationTemplates SET creator = ? WHERE id = ?', leaver.username, template);
  expect(await mayDelete()).toBe(true);
  // Having created it is not enough once outside the team, while a member who never saved it can
  // now delete it.
  await expect(ask('deletetemplate', { id: template }, leaver)).rejects.toThrow('Only who has saved');
  await ask('deletetemplate', { id: template }, grace);
  expect((await ask('template', { id: template }, grace)).template).toBeNull();
});
