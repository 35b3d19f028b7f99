/*
 * Runs automations on the mail app from end to end, with a real service and a test mail server,
 * asking over HTTP as one signed-up user. The tests share that service, the mailbox and the user,
 * so the first two connect the mail app themselves and disconnect it when they are done. Nothing
 * waits for a timer to find news: a test puts a letter, calls look() and lets drawAll() finish the
 * runs that came of it. The last test puts a made connector in the place of the mail app and
 * leaves it there, so a test that needs real mail belongs before it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import type { AutomationAnswers, AutomationCall, AutomationFields } from '#contract/automations/calls.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import { exampleAutomation } from '#contract/automations/shape.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { Automations } from '../automations/Automations.ts';
import { Apps, type AppTrigger, type Connector, WatchGone } from '../automations/apps.ts';
import { ThingGone } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { startTestService } from '../startTestService.ts';
import type { UserRow } from '../store/Accounts.ts';
import { connectorOf } from './connector.ts';
import { mail as mailAdapter } from './mail/mail.ts';
import { startTestMail } from './mail/startTestMail.ts';
import { Watching } from './Watching.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let mail: Awaited<ReturnType<typeof startTestMail>>;
let ada: UserRecord;

beforeAll(async () => {
  vi.stubEnv('QZ_AI', 'off');
  // The test mail server has an address that is not public, and a sign-in to such a server is
  // refused unless this is set.
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  [service, mail] = await Promise.all([startTestService(), startTestMail()]);
  ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  // The automation below names this board by its id.
  await projects.create(ada, { id: 'plan', title: 'Plan', projectType: 'uidrawing', drawingType: 'mindcove' });
});

afterAll(() => Promise.all([service.close(), mail.close()]));

/**
 * Asks as a window would, over HTTP and with the proof of the user. The name of the call settles
 * which fields it takes and what it answers.
 */
async function ask<Name extends AutomationCall>(name: Name, fields: AutomationFields<Name>): Promise<AutomationAnswers[Name]> {
  const headers = { 'content-type': 'application/json', ...proofOf(ada) };
  const response = await fetch(service.url + automationsPath.slice(1) + name, { method: 'POST', headers, body: JSON.stringify(fields) });
  const answer = await response.json();
  // The error carries all fields of the answer, so that a test can match needsConnect as well as
  // the message.
  if (!response.ok) throw Object.assign(new Error(answer.error), answer);
  return answer;
}

/**
 * The password is read at each call. After setPassword this signs in with the new one, which the
 * first test needs to reconnect.
 */
const connect = () => ask('connect', { appId: 'mail', initParams: { ...mail.signIn, password: mail.state.password } });
const stateOfMail = async () => (await ask('list', {})).apps.find(({ id }) => id === 'mail');

/** An automation that makes a card of each letter, without AI. */
const cards: SavedAutomation = {
  ...exampleAutomation,
  when: { kind: 'app', app: 'mail', event: 'arrives' },
  sourceApp: 'mail',
  make: { ...exampleAutomation.make, type: 'kanban', read: { fromEvent: true }, build: 'place', place: { fields: { title: 'subject' } } },
  in: { ...exampleAutomation.in, mode: 'board', boardId: 'plan' },
};

/**
 * Watching is looked up at each call, as the first test restarts the service between two looks.
 */
const look = () => service.inside.use(Watching).look();

/** Draws as a window would until no run is under way, and answers what came onto the boards. */
async function drawAll(): Promise<unknown[]> {
  const titles = [];
  // The runs are read from the database itself, as an answer without a drawing does not say
  // whether a run is still queued or under way.
  while (service.inside.database.get("SELECT id FROM automationRuns WHERE status IN ('queued', 'running')")) {
    const { drawing } = await ask('claimdrawing', {});
    if (!drawing) await new Promise((resolve) => setTimeout(resolve, 50));
    else {
      // Titles are gathered only from drawings that bring items; one of another kind is ended all
      // the same.
      if (drawing.what.kind === 'items') titles.push(...drawing.what.items.map(({ title }) => title));
      // Nothing is really drawn, so the run ends with no items and with the title that it came
      // with.
      await ask('enddrawing', { run: drawing.run, claim: drawing.claim, itemIds: [], boardTitle: drawing.board.title });
    }
  }
  return titles;
}

test('a letter starts one run, also when the service ends meanwhile; without a sign-in it waits, and then goes on', async () => {
  await expect(ask('connect', { appId: 'mail', initParams: { ...mail.signIn, password: 'wrong' } })).rejects.toThrow('password');
  expect(await stateOfMail()).toMatchObject({ connected: false });
  const { id } = (await ask('save', { automation: cards })).automation;
  // Saving needs no sign-in, but switching on does, and the refusal names the app to connect.
  await expect(ask('toggle', { id, active: true })).rejects.toMatchObject({ needsConnect: 'mail' });
  // No automation has been paused for want of a sign-in yet, so none is resumed.
  expect(await connect()).toEqual({ connected: true, resumed: 0 });
  expect(await stateOfMail()).toMatchObject({ connected: true, since: expect.any(Number) });

  // This letter is there before the automation is switched on, so it must not turn up among the
  // titles below.
  await mail.put('Before', 'It was there already.');
  await ask('toggle', { id, active: true });
  await look();
  await mail.put('One', 'First');
  await look();
  expect(await drawAll()).toEqual(['One']);
  await mail.put('Two', 'Second');
  // “Two” has come before the restart and two looks follow it. It must be drawn exactly once:
  // neither lost with the old service nor taken again by the second look.
  await service.restart();
  await look();
  await look();
  expect(await drawAll()).toEqual(['Two']);

  // The password changes elsewhere.
  mail.setPassword('another');
  // Dovecot reads its passwords at most once a second.
  await vi.waitFor(async () => {
    // A refused password shows only when the mail server is asked, so each try looks again.
    await look();
    expect(await stateOfMail()).toMatchObject({ connected: false, expired: true });
  }, 30_000);
  const [waiting] = (await ask('list', {})).automations;
  expect(waiting).toMatchObject({ active: false, pausedReason: expect.stringMatching(/^Reconnect Mail\. /) });
  // This letter comes while the automation is paused. It is drawn after the reconnect, which shows
  // that the automation goes on from where it stopped and not from the newest letter.
  await mail.put('Three', 'Third');
  expect(await connect()).toEqual({ connected: true, resumed: 1 });
  await look();
  expect(await drawAll()).toEqual(['Three']);

  expect(await ask('disconnect', { appId: 'mail' })).toEqual({ paused: 1 });
  expect(await stateOfMail()).toMatchObject({ connected: false });
  await expect(ask('pick', { app: 'mail', picker: 'folders', parent: '', q: '' })).rejects.toThrow('Connect Mail.');
});

test('an automation pauses when what it watches is gone, and goes on with another thing', async () => {
  await connect();
  await mail.open((client) => client.mailboxCreate('Acme'));
  // The folder has its name as its id, so one word is enough to watch it.
  const watching = (name: string) => ({ ...cards, when: { ...cards.when, watch: { id: name, name } } }) as SavedAutomation;
  const { id } = (await ask('save', { automation: watching('Acme') })).automation;
  await ask('toggle', { id, active: true });
  // This look happens while the folder still exists, so that the next one meets a folder that has
  // gone since.
  await look();
  await mail.open((client) => client.mailboxDelete('Acme'));
  await look();
  const state = async () => (await ask('list', {})).automations.find((each) => each.id === id);
  expect(await state()).toMatchObject({ active: false, pausedReason: expect.stringContaining('“Acme” is no longer there') });
  // Another name alone does not wake the automation, as it still watches the lost folder. Another
  // folder does, without a toggle.
  expect((await ask('save', { automation: { ...watching('Acme'), id, name: 'Wishes' } })).automation.active).toBe(false);
  expect((await ask('save', { automation: { ...watching('INBOX'), id } })).automation.active).toBe(true);
  expect(await state()).not.toHaveProperty('pausedReason');

  // Any app may say that a thing is gone, so this adapter does nothing else. The user is still
  // connected here, and connectorOf takes the sign-in from that.
  const gone = connectorOf(service.inside, { ...mailAdapter, news: () => Promise.reject(new ThingGone('Not found')) });
  const when = watching('News').when as AppTrigger;
  await expect(gone.news?.(service.inside.accounts.find(ada.username) as UserRow, when, '1')).rejects.toThrow(WatchGone);
  await ask('disconnect', { appId: 'mail' });
});

test('a server that never answers holds up its own user alone, and nothing is read for who was shut out', async () => {
  const { connectors } = service.inside.use(Apps);
  const asked = new Set<string>();
  // The name is noted before the answer, so eve counts as asked although her promise never
  // settles.
  const news: Connector['news'] = ({ username }) => {
    asked.add(username);
    return username === 'eve@example.com' ? new Promise(() => {}) : Promise.resolve({ place: '1', events: [] });
  };
  // Everybody counts as connected, so toggle works without a sign-in for these users.
  connectors.set('mail', { ...(connectors.get('mail') as Connector), isConnected: () => true, news });
  // Eve has four automations, all made before the one of bob. He is asked only if her hanging
  // looks do not hold up his.
  for (const name of ['eve', 'eve', 'eve', 'eve', 'zoe', 'bob']) {
    const username = `${name}@example.com`;
    if (!service.inside.accounts.find(username)) await service.signUp(username);
    const user = service.inside.accounts.find(username);
    if (!user) throw new Error('Nobody has signed up.');
    // Before there is anything to watch: the service looks by itself, too.
    if (name === 'zoe') await service.changeRights('UPDATE users SET isActive = 0 WHERE username = ?', username);
    const { id } = service.inside.use(Automations).save(user, { ...cards, make: exampleAutomation.make, in: exampleAutomation.in });
    service.inside.use(Automations).toggle(user, id as string, true);
  }
  // This is not awaited, as a look that includes eve may never end.
  void look();
  // A set holds eve once for her four automations. It is sorted because the order of asking does
  // not matter, and zoe must be missing.
  await expect.poll(() => [...asked].sort()).toEqual(['bob@example.com', 'eve@example.com']);
});
