import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import type { AutomationAnswers, AutomationCall, AutomationFields } from '#contract/automations/calls.ts';
import { type QuazelEventName, quazelEvents } from '#contract/automations/quazel-events.ts';
import { exampleAutomation } from '#contract/automations/shape.ts';
import { proofOf } from '#contract/remote-call.ts';
import { openWorkspace } from './harness/open-workspace.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import type { Application } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

async function ask<Name extends AutomationCall>(
  app: Application,
  name: Name,
  fields: AutomationFields<Name>,
): Promise<AutomationAnswers[Name]> {
  const headers = { 'content-type': 'application/json', ...proofOf(app.user) };
  const address = (await app.serviceUrl()) + automationsPath.slice(1) + name;
  return (await fetch(address, { method: 'POST', headers, body: JSON.stringify(fields) })).json();
}

test('each event starts its automation when people do what it is about, and the AI reads what they have said', async () => {
  const model = await shareModel(() => JSON.stringify({ title: 'Next', items: ['Do it'] }));
  const app = await shareApplication({ signedIn: true, settings: { QZ_AI: model.url } });
  const { page } = await openWorkspace(app, ['Plan']);
  await (await app.service()).signUp('grace@example.com', 'Grace', 'Hopper');
  const ids = new Map<QuazelEventName, string>();
  for (const { id: event, isAboutBoard } of quazelEvents) {
    const { automation } = await ask(app, 'save', {
      automation: {
        ...exampleAutomation,
        when: { kind: 'quazel', event },
        in: { ...exampleAutomation.in, mode: isAboutBoard ? 'eventboard' : 'eventspace' },
      },
    });
    ids.set(event, automation.id as string);
    await ask(app, 'toggle', { id: automation.id as string, active: true });
  }
  const runsOf = async (event: QuazelEventName) =>
    (await ask(app, 'runs', { id: ids.get(event) as string })).runs.map(({ status, reason = '' }) => status + reason);
  const patiently = { timeout: 90_000, interval: 500 };
  const save = () => ask(app, 'toggle', { id: ids.get('board') as string, active: true });
  const starts = (event: QuazelEventName) =>
    expect
      .poll(async () => {
        // The service looks for events only now and then, which the first one waits for, and whenever anything is saved.
        if (event !== 'comment') await save();
        return runsOf(event);
      }, patiently)
      .toEqual(['done']);

  await press(page, 'Comment or react (C)');
  await page.getByRole('menuitem', { name: /^Comment/ }).click();
  await page.mouse.click(700, 300);
  await typeInField(page, 'Who books the room?\n');
  await starts('comment');
  expect(JSON.stringify(model.asked.at(-1)?.messages)).toContain('Who books the room?');

  await press(page, 'Resolve');
  await starts('resolved');
  expect(JSON.stringify(model.asked.at(-1)?.messages)).toContain('Who books the room?');

  await press(page, 'Start Meeting');
  await press(page, 'Start');
  await page.getByRole('img', { name: /^Connection: / }).waitFor();
  await press(page, 'Leave meeting');
  await starts('meeting');

  await press(page, 'Share');
  await press(page, 'Space Members');
  await typeInField(page, 'grace@example.com');
  await press(page, 'Invite');
  await press(page, 'Done');
  await starts('member');

  await press(page, 'New board');
  await page.locator('#qzBoardStarter').waitFor();
  // This board has no name yet, and nothing on it.
  await save();
  expect(await runsOf('board')).toEqual([]);
  await page.keyboard.type('Offsite');
  await page.keyboard.press('Enter');
  await starts('board');
});
