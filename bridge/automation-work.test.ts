/*
 * Follows automations from saving to drawing against a real test service and a scripted model. The
 * service has no model of its own, so a run can only succeed once an AutomationWork is signed in.
 * Runs go on in the background, so the test polls the latest one until it reaches the expected
 * stage or status.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import { proofOf } from '#contract/remote-call.ts';
import { Model } from '#service/ai/model/Model.ts';
import { startTestModel } from '#service/ai/model/startTestModel.ts';
import { startTestService } from '#service/startTestService.ts';
import { AutomationWork } from './AutomationWork.ts';

test('an automation is made by its owner’s agent, which the service reaches only while it is there', async () => {
  // While this is a pending promise, the model's reply waits for it; undefined lets the reply
  // through at once.
  let held: Promise<void> | undefined;
  const model = await startTestModel(async () => {
    await held;
    return '{"title":"Week","items":["Written at home","Rest"]}';
  });
  // The service is started with "off", and the work gets the scripted model through its own Model.
  // The text "Written at home" therefore has to come by way of the agent.
  vi.stubEnv('QZ_AI', 'off');
  const service = await startTestService();
  const work = new AutomationWork(new Model({ QZ_AI: model.url }));
  onTestFinished(async () => {
    work.end();
    vi.unstubAllEnvs();
    await service.close();
    model.close();
  });
  const ada = await service.signUp('ada@example.com');
  const ask = async (name: string, fields: object) => {
    const headers = { 'content-type': 'application/json', ...proofOf(ada) };
    return (await fetch(service.url + automationsPath.slice(1) + name, { method: 'POST', headers, body: JSON.stringify(fields) })).json();
  };
  const automation = {
    ...Object.fromEntries([['then', null]]),
    id: null,
    templateId: null,
    name: '',
    sourceApp: null,
    monthlyCap: 30,
    timezone: 'Europe/Berlin',
    when: { kind: 'manual' },
    make: { type: 'checklist', title: '', prompt: 'My week', source: '', filter: '', read: null, agent: 'local' },
    in: { mode: 'new', spaceid: '', boardId: '', itemId: '', how: '' },
  };
  const { id } = (await ask('save', { automation })).automation;
  const last = async (automation = id) => (await ask('runs', { id: automation })).runs[0];
  await ask('run', { id });
  // Nobody has signed in yet, so the run has to fail and name the local agent as the reason.
  await vi.waitFor(
    async () => expect(await last()).toMatchObject({ status: 'failed', reason: expect.stringContaining('No local agent') }),
    30_000,
  );

  const pair = async () => work.signIn(service.url, (await ask('agenttoken', {})).token);
  await pair();
  await vi.waitFor(async () => {
    // A run may still fail before the agent is there, so each poll starts another until one gets
    // as far as drawing.
    if ((await last()).status === 'failed') await ask('run', { id });
    expect(await last()).toMatchObject({ stage: 'drawing' });
  }, 30_000);
  expect(JSON.stringify((await ask('claimdrawing', {})).drawing)).toContain('Written at home');

  // Other windows are paired while the agent waits for work, and while it writes.
  let finish = () => {};
  // Set only now, after the first automation has been written, so that the second stays in
  // "making" until `finish` is called.
  held = new Promise((resolve) => {
    finish = resolve;
  });
  const { id: other } = (await ask('save', { automation })).automation;
  await pair();
  await ask('run', { id: other });
  await vi.waitFor(async () => expect(await last(other)).toMatchObject({ stage: 'making' }), 30_000);
  await pair();
  finish();
  await vi.waitFor(async () => expect(await last(other)).toMatchObject({ stage: 'drawing' }), 30_000);

  // This request carries no proof of a user and a token that was never issued.
  const stranger = { method: 'POST', headers: { 'content-type': 'application/json' }, body: '{"token":"guess"}' };
  expect((await fetch(`${service.url}${automationsPath.slice(1)}agentwork`, stranger)).status).toBe(401);
});
