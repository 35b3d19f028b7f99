/*
 * Takes the application through connecting an outside app and then using it in automations, boards
 * and personas. One test mail server is started before the tests and closed after them; a test
 * puts mails into it, connects it through the form or by a direct call to the service, and reads
 * what was sent from its state. The model is a function that picks its reply from the messages it
 * gets, and what the application asked is read back from `model.asked`. That is how a test proves
 * that a mail's text reached the model or did not.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import { exampleAutomation } from '#contract/automations/shape.ts';
import { proofOf } from '#contract/remote-call.ts';
import { scriptedCall } from '#service/ai/model/startTestModel.ts';
import { startTestMail } from '#service/connectors/mail/startTestMail.ts';
import { ask } from './harness/ask.ts';
import { openProject } from './harness/open-project.ts';
import { openWorkspace } from './harness/open-workspace.ts';
import { keepToLookAt, photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { startSystemBrowser } from './harness/system-browser.ts';

/**
 * Set in `beforeAll`, so it may be read inside tests and hooks but not while the module loads. The
 * tests share this one mailbox and what is in it.
 */
let mail: Awaited<ReturnType<typeof startTestMail>>;

beforeAll(async () => {
  mail = await startTestMail();
});

afterAll(() => mail.close());

/** What needs no AI works with one that never answers, too, and so with the application of the others here. */
async function startWithoutAnswers() {
  // The reply is the same word whatever is asked, so a step that did depend on the model would get
  // nothing it could use.
  const model = await shareModel(() => 'nothing');
  return shareApplication({ signedIn: true, settings: { QZ_AI: model.url, QZ_FETCH_PRIVATE: 'true' } });
}

test('a mailbox is connected in its row, an automation that waits for it goes on, and disconnecting pauses it', async () => {
  const app = await startWithoutAnswers();
  const { page } = await openWorkspace(app, ['Plan']);
  const view = page.locator('#qzAutomations');
  await page.getByRole('button', { name: 'Automations', exact: true }).click();

  // The builder leads to the form, and goes on when the mailbox is there.
  await view.getByRole('button', { name: 'New automation' }).click();
  await view.getByRole('button', { name: 'Build' }).click();
  await view.getByRole('button', { name: /^Mail/ }).click();
  await view.getByRole('button', { name: /^When an email arrives/ }).click();
  await page.keyboard.press('Escape');
  await view.getByRole('button', { name: 'Connect Mail' }).click();
  await photograph(page, 'form');
  // Fills in all four fields each time, though just the password differs between the two calls.
  // `fill` leaves the focus in its field, so Enter sends the form from the last one.
  const fill = async (password: string) => {
    await view.getByLabel('Email address').fill(mail.signIn.address);
    await view.getByLabel('Password').fill(password);
    await view.getByLabel('Incoming server').fill(mail.signIn.imap);
    await view.getByLabel('Outgoing server').fill(mail.signIn.smtp);
    await page.keyboard.press('Enter');
  };
  // Nothing is filled in yet, so this sends an empty form. The address has to be marked as invalid
  // before a sign-in is tried.
  await view.getByLabel('Email address').press('Enter');
  await expect.poll(() => view.getByLabel('Email address').getAttribute('aria-invalid')).toBe('true');
  await fill('wrong');
  await view.getByText('Mail did not accept that. Check the key and try again.').waitFor();
  await photograph(page, 'refused');
  // After the refusal the test goes through the button again and fills in everything anew, this
  // time with the password that the mailbox takes.
  await view.getByRole('button', { name: 'Connect Mail' }).click();
  await fill('secret');
  await view.getByText('when an email arrives').waitFor();
  // `count()` does not wait, so it is polled until the builder has stopped asking for the
  // connection.
  await expect.poll(() => view.getByRole('button', { name: 'Connect Mail' }).count()).toBe(0);
  await view.locator('[data-slot="read"]').click();
  await view.getByRole('button', { name: 'See everything it can do' }).click();
  await view.getByText('Mail is connected.').waitFor();
  await view.getByText('When an email arrives').waitFor();
  await photograph(page, 'panel');
  await view.getByRole('button', { name: /^Sends/ }).click();
  await view.getByText('Needs: recipients').waitFor();
  await view.getByRole('button', { name: 'Disconnect Mail' }).click();
  await photograph(page, 'leaving');
  // Names match as substrings by default, so without `exact` this would also fit "Disconnect
  // Mail".
  await view.getByRole('button', { name: 'Disconnect', exact: true }).click();
  await view.getByText('Mail is disconnected.').waitFor();
  // What was not saved yet is still there.
  await view.getByRole('button', { name: 'New automation' }).click();
  await view.getByText('when an email arrives').waitFor();
});

test('an app is applied to one prompt of a board, which is then answered from it, until it is taken off', async () => {
  // The mail has to be in the box before the question is asked. Its words "by Friday" occur in no
  // scripted reply, which the checks below rely on.
  await mail.put('New prices', 'Acme asks for the new prices by Friday.');
  const model = await shareModel(({ messages }) => {
    // The first message tells the two kinds of request apart. The one that asks what to look up
    // gets a search for "Acme", a word of the mail put above; other requests get the answer text.
    // Without a first message the answer text is given as well.
    const [instructions] = messages.map(({ content }) => String(content));
    if (instructions?.includes('which things of an app')) return JSON.stringify({ words: 'Acme', count: null, search: 'search' });
    return 'The new prices.';
  });
  const app = await shareApplication({ settings: { QZ_AI: model.url, QZ_FETCH_PRIVATE: 'true' } });
  // A second place to ask from, beside the composer, so that the test can tell whether an app
  // applied to one of them shows up at the other.
  const box = '<component type="QZ_AIPromptBox_ID" eid="box" cid="box" x="100" y="200" w="420" h="230"><settings></settings></component>';
  const { editor: board } = await openProject(app, [box], 'mindcove');
  const press = (name: string) => board.getByRole('button', { name, exact: true }).click();
  const composer = board.locator('.qz-composer');

  await press('AI');
  // Looked up inside the composer, since the prompt box has a "Connections" button too.
  await composer.getByRole('button', { name: 'Connections' }).click();
  await board.getByRole('searchbox', { name: 'Search apps' }).waitFor();
  await photograph(board, 'connections');
  await press('Connect Mail');
  for (const [label, value] of [
    ['Email address', mail.signIn.address],
    ['Password', mail.state.password],
    ['Incoming server', mail.signIn.imap],
    ['Outgoing server', mail.signIn.smtp],
  ] as const)
    await board.getByLabel(label).fill(value);
  await photograph(board, 'connections-form');
  await board.keyboard.press('Enter');
  await board.getByText('Mail is connected.').waitFor();
  await photograph(board, 'connections-connected');
  await press('Apply Mail');

  await board.getByText('Mail applied.').waitFor();
  const field = composer.getByRole('textbox');
  // Text that is there before the suggestion is pressed shows whether a suggestion replaces the
  // field's content or is added to it as a new line.
  await field.fill('For Monday:');
  await board.getByRole('button', { name: 'Sum up my unread emails, the most urgent first' }).click();
  // What was written stays.
  await expect.poll(() => field.inputValue()).toBe('For Monday:\nSum up my unread emails, the most urgent first');
  await photograph(board, 'applied');
  // Hovering is enough to open the tips here; further down the same button is clicked and the tips
  // are used from the keyboard.
  await composer.getByRole('button', { name: 'What to ask Mail' }).hover();
  await board.getByRole('dialog', { name: 'What to ask Mail' }).waitFor();
  await photograph(board, 'tips');
  await ask(field, 'What did Acme ask for?');
  await board.getByText('The new prices.').waitFor();
  await photograph(board, 'answered');
  // Looks up the last request when it is called, not when it is defined. Choosing what to search
  // comes before answering, so once the answer is on the board the last request is the one that
  // was answered.
  const asked = () => JSON.stringify(model.asked.at(-1)?.messages);
  expect(asked()).toContain('Acme asks for the new prices by Friday.');

  // The prompt box has none.
  await expect.poll(() => board.locator('[data-cid="box"] .app-pill, #box .app-pill').count()).toBe(0);
  await press('Remove Mail');
  await ask(field, 'What did they want?');
  // The first answer is still on the board with the same text, so the second match, index 1, is
  // waited for. Waiting for the text alone would end at once and check the earlier request.
  await board.getByText('The new prices.').nth(1).waitFor();
  // "by Friday" stands in the mail and not in the reply "The new prices.", so an earlier answer
  // that is sent along cannot fail this check, but the mail's text would.
  expect(asked()).not.toContain('by Friday');

  const prompt = board.locator('.prompt-box-prompt');
  await prompt.getByRole('button', { name: 'Connections' }).click();
  await press('Apply Mail');
  // Opened by a click, the tips can be used without the pointer: Enter takes one of them. The
  // field was empty, so no line stands before it.
  await prompt.getByRole('button', { name: 'What to ask Mail' }).click();
  await board.keyboard.press('Enter');
  await expect.poll(() => prompt.getByRole('textbox').inputValue()).toBe('What do my latest emails ask me to do?');
  // The other direction of the check above: applying the app to the prompt box must not bring it
  // back to the composer.
  await expect.poll(() => composer.locator('.app-pill').count()).toBe(0);
});

test('an app with a page of its own is connected in the user’s browser, which comes back to this window', async () => {
  // Plays the token service and gives the same tokens to whatever request it gets. Port 0 lets the
  // system choose a free port.
  const tokens = createServer((_, response) => {
    response.setHeader('content-type', 'application/json');
    response.end(JSON.stringify({ access_token: 'access', refresh_token: 'lasting', expires_in: 3600 }));
  }).listen(0, '127.0.0.1');
  // The port is known once the server listens, so its address must not be read before this.
  await once(tokens, 'listening');
  // Runs when the test fails as well, so the server does not outlive it. `void` keeps the server
  // that `close` returns from becoming the callback's result.
  onTestFinished(() => void tokens.close());
  const browser = await startSystemBrowser();
  const QZ_CALENDAR_TOKENS = `http://127.0.0.1:${(tokens.address() as AddressInfo).port}/`;
  const app = await shareApplication({
    settings: { ...browser.settings, QZ_AI: 'off', QZ_CALENDAR_CLIENT_ID: 'quazel', QZ_CALENDAR_TOKENS },
  });
  const { editor: board } = await openProject(app, [], 'mindcove');
  const press = (name: string) => board.getByRole('button', { name, exact: true }).click();
  await press('AI');
  await press('Connections');
  await press('Connect Google Calendar');
  // The address meant for the browser carries `redirect_uri` and `state`, which is all the test
  // needs to play the browser's way back.
  const given = new URL(await browser.next()).searchParams;
  await press('Cancel');
  // Returns with a code and the same `state` that was given. `fetch` rejects when no response
  // comes, not for an error status, so the rejection expected below means that the cancelled
  // attempt gives no response at all.
  const answer = (fields: URLSearchParams) => fetch(`${fields.get('redirect_uri')}?code=c1&state=${fields.get('state')}`);
  // Nobody waits for that browser any more.
  await expect(answer(given)).rejects.toThrow();
  // A new attempt has its own address, so its fields are read again instead of using `given`.
  await press('Connect Google Calendar');
  const page = await answer(new URL(await browser.next()).searchParams);
  expect(await page.text()).toContain('You can close this tab');
  await board.getByText('Google Calendar is connected.').waitFor();
});

test('a run draws what the newest mails say, and mails the board with its picture', async () => {
  await mail.put('Forty chairs', 'By January, please.');
  const app = await startWithoutAnswers();
  await openWorkspace(app, ['Plan']);
  const address = (await app.serviceUrl()) + automationsPath.slice(1);
  // Posts to the service as the user of the application, with the headers from `proofOf`, and
  // returns the parsed answer whatever its status is.
  const call = async (name: string, fields: object) => {
    const headers = { 'content-type': 'application/json', ...proofOf(app.user) };
    return (await fetch(address + name, { method: 'POST', headers, body: JSON.stringify(fields) })).json();
  };
  await call('connect', { appId: 'mail', initParams: { ...mail.signIn, password: mail.state.password } });
  // Keeps the example's other values and takes the title from the mail's subject by a fixed
  // mapping, so no answer of the model is needed.
  const make = {
    ...exampleAutomation.make,
    type: 'kanban',
    read: { query: 'latest' },
    build: 'place',
    place: { fields: { title: 'subject' } },
  };
  // With `auto` set the mail goes out within the run; the test confirms nothing in between.
  const then = { app: 'mail', action: 'send', config: { to: 'bob@example.com', subject: 'What they want' }, auto: true };
  const place = { ...exampleAutomation.in, mode: 'board', boardId: 'Plan' };
  const { automation } = await call('save', {
    automation: { ...exampleAutomation, name: 'Wishes', sourceApp: 'mail', make, then, in: place },
  });
  await call('run', { id: automation.id });
  // Polled, so that it does not matter whether the mail has left when the call returns.
  await expect.poll(() => mail.state.sent.length).toBe(1);
  // The defaults turn a missing mail or attachment into `undefined`, which fails the comparison
  // below instead of throwing here.
  const [{ subject, attachments = [] } = {}] = mail.state.sent;
  expect([subject, attachments[0]?.mimeType]).toEqual(['What they want', 'image/png']);
  const picture = Buffer.from(attachments[0]?.content as ArrayBuffer);
  await keepToLookAt('mailed.png', picture);
  // A PNG has its letters at the bytes 1 to 3, after one byte that is not text. The end of
  // `subarray` is exclusive, so 1 and 4 give the codes 80, 78 and 71.
  expect([...picture.subarray(1, 4)].map((code) => String.fromCharCode(code)).join('')).toBe('PNG');
  // The signature says nothing about what is drawn, so a least size in bytes is asked for too.
  expect(picture.length).toBeGreaterThan(2000);
});

test('a persona makes what an app holds, and reads it once for what it proposes and what is taken of that', async () => {
  await mail.put('Party', 'Acme asks for forty chairs.');
  // Answers three kinds of request, told apart by the first message: what to search, what to
  // propose, and the content of the checklist itself. The search is checked first and the
  // checklist is what remains, so a new kind of request would get the checklist.
  const model = await shareModel(({ messages }) => {
    const system = String(messages[0]?.content);
    if (system.includes('which things of an app')) return JSON.stringify({ words: 'chairs', count: null, search: 'search' });
    const items = [{ kind: 'checklist', title: 'Wishes', brief: 'What they ask for' }];
    if (/^You are a colleague/.test(system)) return scriptedCall('plan', { title: 'Wishes', items });
    return JSON.stringify({ title: 'Wishes', items: ['Forty chairs', 'By January'] });
  });
  const app = await shareApplication({ settings: { QZ_AI: model.url, QZ_FETCH_PRIVATE: 'true' } });
  const settings = '<settings><property name="conceptBuilderId" type="String">x</property></settings>';
  const persona = `<component type="QZ_AIConceptBuilder_ID" eid="p" cid="p" x="100" y="100" w="380" h="420">${settings}</component>`;
  const { editor: board, user } = await openProject(app, [persona], 'mindcove');
  const headers = { 'content-type': 'application/json', ...proofOf(user) };
  const body = JSON.stringify({ appId: 'mail', initParams: { ...mail.signIn, password: mail.state.password } });
  // Connects at the service as the user of this project, before "Connections" is opened, so that
  // the list offers "Apply Mail" right away.
  await fetch(`${await app.serviceUrl()}${automationsPath.slice(1)}connect`, { method: 'POST', headers, body });
  const chat = board.locator('.persona-chat');
  await chat.getByRole('button', { name: 'Connections' }).click();
  await board.getByRole('button', { name: 'Apply Mail' }).click();
  await ask(chat.getByRole('textbox'), 'A checklist of what they ask for');
  // Counts the requests that choose what to look up, which stand for the times the app was
  // searched.
  const searches = () => model.asked.filter(({ messages }) => String(messages[0]?.content).includes('which things of an app')).length;
  await chat.getByRole('button', { name: /^Create/ }).click();
  await board.getByText('Forty chairs').first().waitFor();
  await photograph(board, 'persona-made');
  // Both the proposal and the checklist need the mail. A second search for the checklist would
  // make this 2.
  expect(searches()).toBe(1);
  const drawn = model.asked.findLast(({ messages }) => /checklist/.test(String(messages[0]?.content)));
  // Lower case and the full stop matter: the scripted reply says "Forty chairs" without one, so
  // this text can come from the mail alone.
  expect(JSON.stringify(drawn?.messages)).toContain('forty chairs.');
});
