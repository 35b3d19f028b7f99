import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { encodeValue, proofOf, writeBatch } from '#contract/remote-call.ts';
import { startTestModel } from '#service/ai/model/startTestModel.ts';
import { registry } from '#service/base/Registry.ts';
import { connectTestClient } from '#service/connectTestClient.ts';
import { withFakeDevices } from './harness/fake-devices.ts';
import { heard } from './harness/heard.ts';
import { insideArtifact } from './harness/inside-artifact.ts';
import { EmptyServer } from './harness/install-server.ts';
import { pageXML } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import type { Application } from './harness/start-application.ts';
import { startNetwork, whyNoNetwork } from './harness/start-network.ts';
import { host, startTeam } from './harness/start-team.ts';
import { typeInField } from './harness/type-in-field.ts';

if (whyNoNetwork) console.warn(`Nobody tries a team on several computers here: ${whyNoNetwork}.`);

const password = 'correct horse';
/** The pitch of the beeps that everybody says. */
const pitch = 1000;
const tile = '<component type="QZ_Artifact_ID" eid="a" cid="a" x="-500" y="-300" w="400" h="300"><settings></settings></component>';

const draw = `<!doctype html><html><head><title>Draw</title><script type="application/json" id="data">{"drawn":"nobody"}</script></head>
<body><button id="draw">Draw</button><p></p><script>
quazel.onState((state) => { document.querySelector('p').textContent = 'Drawn ' + state.drawn; });
draw.onclick = () => quazel.set({ drawn: quazel.me.name });
</script></body></html>`;

async function signIn(app: Application, page: Page, email: string): Promise<Page> {
  await page.getByText(`At ${host}`).waitFor();
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.keyboard.press('Enter');
  const board = await app.page('mindcove-editorview');
  await board.waitForFunction(() => qz_main.editorController?.pageloaded);
  return board;
}

async function write(board: Page, text: string, x: number, y: number): Promise<void> {
  await board.keyboard.press('Escape');
  await board.keyboard.press('n');
  await board.locator('.is-drawing').waitFor();
  await board.mouse.click(x, y);
  await board.locator('[contenteditable]:focus').waitFor();
  await board.keyboard.type(text);
  await board.keyboard.press('Escape');
  await reads(board, text);
}

const texts = (board: Page) =>
  board.evaluate(() => qz_main.editorController?.page?.childComponents.data.map((each) => Reflect.get(each, 'text')));
const reads = (board: Page, text: string) => expect.poll(() => texts(board), { interval: 300 }).toContain(text);

const shows = (board: Page, id: string) =>
  expect
    .poll(() => board.evaluate(() => qz_main.editorController?.pageloaded && qz_main.editorController.projectObj?.id).catch(() => ''))
    .toBe(id);

test.skipIf(whyNoNetwork)(
  'two people at two computers work together, through a service that is killed and a line that is cut',
  async () => {
    const model = await startTestModel(() => `\`\`\`html\n${draw}\n\`\`\``);
    onTestFinished(() => model.close());
    const team = await startTeam(['ada', 'eve', 'grace'], { QZ_AI: model.url });
    await team.server.bring(Number(new URL(model.url).port));
    const form = async (page: Page, fields: Record<string, string>) => {
      for (const [label, value] of Object.entries(fields)) await page.getByLabel(label).fill(value);
      await page.keyboard.press('Enter');
    };

    const browser = await team.openBrowser('ada');
    await browser.goto(/https:\S+signup\?key=\S+/.exec(team.log.text)?.[0] ?? '');
    await form(browser, { 'First name': 'Ada', Email: 'ada@example.test', Password: password });
    await browser.getByText(`Go back to Quazel and sign in at ${host}.`).waitFor();
    await browser.close();
    const hers = await team.startApplication('ada', { isFirstStart: true, settings: await withFakeDevices(pitch) });
    await (await hers.page('signup')).getByRole('link', { name: 'Join a team' }).click();
    const start = await hers.page('signin');
    await form(start, { "Your team's address": 'nowhere.example' });
    await start.getByText('There is no Quazel service at nowhere.example').waitFor();
    await form(start, { "Your team's address": host });
    const ada = await signIn(hers, start, 'ada@example.test');
    const service = connectTestClient(`http://localhost:${await team.server.reach(8700)}/`);
    const user = (await hers.ask(ada, 'signedInUser')) as UserRecord;
    const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
    const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
    await projects.create(user, { id: 'Plan', title: 'Plan', drawingType: 'mindcove', data, projectType: 'uidrawing' });
    await projects.savePage(user, { projectid: 'Plan', eid: 'first', name: 'First', data: pageXML([tile]) });
    await projects.addCollaborator(user, 'Plan', 'grace@example.test', 'Editor');
    await ada.getByRole('button', { name: 'Blank board' }).click();
    await ada.getByPlaceholder('Search by name').fill(`https://${host}/board/Plan`);
    await shows(ada, 'Plan');
    await write(ada, 'Hello from Ada', 500, 300);

    const invited = await team.openBrowser('grace');
    await invited.goto(/https:\S+join\?key=\S+/.exec(await team.lastMail())?.[0] ?? '');
    await form(invited, { 'First name': 'Grace', Password: password });
    await invited.getByText('You have joined “Plan”').waitFor();
    await photograph(invited, 'joined');
    const link = await invited.getByRole('link', { name: 'Open Quazel' }).getAttribute('href');
    await invited.close();
    const his = await team.startApplication('grace', { isFirstStart: true, files: [link ?? ''], settings: await withFakeDevices(pitch) });
    const next = await his.page('signin');
    await expect.poll(() => next.getByLabel("Your team's address").inputValue()).toBe(host);
    await photograph(next, 'invited');
    await next.getByRole('button', { name: 'Continue' }).click();
    const grace = await signIn(his, next, 'grace@example.test');
    await shows(grace, 'Plan');
    await reads(grace, 'Hello from Ada');
    await write(grace, 'Hello from Grace', 900, 300);
    await reads(ada, 'Hello from Grace');

    // An application runs apart from all else, under a name of its own.
    await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).click();
    await typeInField(ada, 'a draw for our stand-up');
    await ada.keyboard.press('Enter');
    const drawn = (page: Page) => insideArtifact(page).locator('p');
    for (const page of [ada, grace]) await expect.poll(() => drawn(page).textContent()).toBe('Drawn nobody');
    await grace.locator('#a').dblclick();
    await insideArtifact(grace).getByRole('button', { name: 'Draw' }).click();
    await expect.poll(() => drawn(ada).textContent()).toMatch(/^Drawn Grace/);
    await grace.keyboard.press('Escape');

    await ada.getByRole('button', { name: 'Start Meeting', exact: true }).click();
    await ada.getByRole('button', { name: 'Start', exact: true }).click();
    await grace.getByRole('button', { name: 'Join', exact: true }).click();
    await Promise.all([expect.poll(() => heard(grace, 'Ada')).toBe(pitch), expect.poll(() => heard(ada, 'Grace')).toBe(pitch)]);
    await photograph(grace, 'meeting');

    await team.killService();
    await write(ada, 'While it was down', 500, 600);
    team.startService();
    await reads(grace, 'While it was down');
    await expect.poll(() => heard(grace)).toBe(pitch);

    team.computers.grace.cut();
    await grace.waitForFunction(() => !navigator.onLine);
    await write(grace, 'While I was away', 900, 600);
    team.computers.grace.plug();
    await reads(ada, 'While I was away');
    await expect.poll(() => heard(grace)).toBe(pitch);
    await photograph(grace, 'after');

    team.computers.grace.blockMeetings();
    await grace.getByRole('button', { name: 'Leave meeting' }).click();
    await grace.getByRole('button', { name: 'Start meeting', exact: true }).click();

    // While his window tries to connect: what was uploaded lies on the board, for the others and for visitors with the public link.
    await service.upload(user, 'upload', { project: 'Plan', uid: 'shot' }, new Uint8Array(await ada.screenshot()));
    const address = `https://${host}/files/app/lattico/company/${user.company}/projects/Plan/images/shot`;
    const hasPicture = (page: Page) =>
      page.evaluate(async (src) => {
        const picture = Object.assign(new Image(), { src });
        return picture.decode().then(
          () => picture.naturalWidth > 0,
          () => false,
        );
      }, address);
    expect(await hasPicture(grace)).toBe(true);
    await ada.getByRole('button', { name: 'Share', exact: true }).click();
    await ada.getByRole('switch', { name: 'Public link & embed' }).click();
    await ada.getByRole('alertdialog').getByRole('button', { name: 'Create' }).click();
    // Others reach it, too.
    await ada.getByText('Public link is live', { exact: true }).waitFor();
    const [view = ''] = (await ada.getByRole('dialog').innerText()).match(/https:\S+/) ?? [];
    await ada.getByRole('button', { name: 'Done' }).click();
    const visitor = await team.openBrowser('eve');
    await visitor.goto(view);
    await visitor.getByText('Hello from Grace').first().waitFor();
    await expect.poll(() => drawn(visitor).textContent()).toMatch(/^Drawn Grace/);
    expect(await hasPicture(visitor)).toBe(true);
    await photograph(visitor, 'visitor');
    await visitor.close();

    await grace.getByText('Sound and video cannot get through on this network').waitFor();
    await photograph(grace, 'blocked');
  },
  600_000,
);

test.skipIf(whyNoNetwork)(
  'a stranger at another computer reads nothing, and keeps no member out by guessing',
  async () => {
    const team = await startTeam(['grace', 'eve']);
    const service = connectTestClient(`http://localhost:${await team.server.reach(8700)}/`);
    const [ada, grace, secret] = ['ada@example.test', 'grace@example.test', 'confidential'];
    const key = /signup\?key=(\S+)/.exec(team.log.text)?.[1] ?? '';
    const refused = await team.ask('eve', [['signup', { username: 'eve@example.test', firstName: 'Eve', password, key: 'guess' }]]);
    expect(refused).toEqual([[403, expect.stringContaining('the link that the service prints')]]);
    await team.ask('grace', [['signup', { username: ada, firstName: 'Ada', password, key }]]);
    const signIn = (username: string, word: string) => ({
      manager: 'QZ_Authentication',
      method: 'checkUserDesktop',
      values: [username, word, true].map((value) => encodeValue(value)),
    });
    const user = (await service.manager<QZ_Authentication>('QZ_Authentication').checkUserDesktop(ada, password, true)) as UserRecord;
    const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
    await projects.create(user, { id: 'Plan', title: secret, drawingType: 'mindcove', data: secret, projectType: 'uidrawing' });
    await projects.addCollaborator(user, 'Plan', grace, 'Editor');
    const invitation = /join\?key=(\S+)/.exec(await team.lastMail())?.[1] ?? '';
    expect(await team.ask('grace', [['join', { key: invitation, firstName: 'Grace', password }]])).toEqual([[204, '']]);

    const batch = (...calls: Parameters<typeof writeBatch>[0]) =>
      ['remote/plain/x', Object.fromEntries(writeBatch(calls, 'test'))] as const;
    const calls = [...registry.calls].map(([name, { shape }]) => {
      const [manager = '', method = ''] = name.split('.');
      return batch({ manager, method, values: Object.keys(shape.shape).map(() => encodeValue('Plan')) });
    });
    const paths = [...registry.paths.keys()].map((name) => {
      const path = name.replace(/^\w+ \//, '').replace(/:\w+|\*/g, 'Plan');
      return [path, name.startsWith('GET') ? null : { id: 'Plan', project: 'Plan', projectid: 'Plan', username: ada }] as const;
    });
    const answers = await team.ask('eve', [...calls, ...paths]);
    const answered = [...registry.calls.values()].filter(
      ({ isOpen }, index) => !isOpen && !answers[index]?.[1].includes('Please sign in again.'),
    );
    expect(answered).toEqual([]);
    expect(answers.filter(([, text]) => text.includes(secret) || text.includes('"Ada"'))).toEqual([]);

    // Half of them try one password at many accounts.
    const names = Array.from({ length: 300 }, (_, index) => (index % 2 ? `user${index}@example.test` : grace));
    const guesses = await team.ask(
      'eve',
      names.map((name) => batch(signIn(name, 'wrong horse'))),
    );
    expect(guesses.filter(([, text]) => !text.includes('Too many attempts')).length).toBeLessThan(80);
    // What shuts such senders out reads their addresses in the journal.
    const filter = await readFile(join(import.meta.dirname, '../scripts/server/fail2ban.conf'), 'utf8');
    const [, line = 'none'] = /^failregex = \^%\(__prefix_line\)s(.+)$/m.exec(filter) ?? [];
    expect(team.log.text).toMatch(new RegExp(`^${line.replace('<ADDR>', '10\\.77\\.0\\.9')} "${grace}"$`, 'm'));
    expect((await team.ask('eve', [batch(signIn(grace, password))]))[0]?.[1]).toContain('Too many attempts');
    expect((await team.ask('grace', [batch(signIn(grace, password))]))[0]?.[1]).toContain('"firstName":"Grace"');
  },
  600_000,
);

test.skipIf(whyNoNetwork)(
  'a service is updated and comes back on an empty server, each by one command; their own Caddyfile stays',
  async () => {
    const { one, other } = await startNetwork(host, ['one', 'other']);
    const folder = await mkdtemp(join(tmpdir(), 'quazel-packed-'));
    onTestFinished(() => rm(folder, { recursive: true }), 600_000);
    const packed = join(folder, 'server.tar');
    execFileSync(process.execPath, [join(import.meta.dirname, '..', 'scripts', 'server.mjs'), packed]);
    // Three of four files are fonts and icons, which nobody looks at here.
    execFileSync('tar', ['-xf', packed, '-C', folder, '--exclude=@fontsource', '--exclude=@tabler']);
    await rm(packed);
    const server = new EmptyServer(one);
    const install = async (on: EmptyServer, backup = '') => {
      // As unpacked there, without waiting for the disk each time.
      execFileSync('cp', ['-rl', join(folder, 'quazel'), on.locate('/root')]);
      return on.run(`quazel/install.sh ${host} ${backup}`);
    };

    const key = /signup\?key=(\S+)/.exec(await install(server))?.[1] ?? '';
    const url = `http://localhost:${await one.reach(8700)}/`;
    const ada = { username: 'ada@example.test', firstName: 'Ada', password };
    expect((await fetch(`${url}signup`, { method: 'POST', body: new URLSearchParams({ ...ada, key }) })).status).toBe(204);
    const service = connectTestClient(url);
    const user = (await service
      .manager<QZ_Authentication>('QZ_Authentication')
      .checkUserDesktop(ada.username, password, true)) as UserRecord;
    const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
    await projects.create(user, { id: 'Plan', title: 'Plan', drawingType: 'mindcove', data: '', projectType: 'uidrawing' });
    await service.upload(user, 'upload', { project: 'Plan', uid: 'shot' }, 'GIF89a picture');
    await projects.addCollaborator(user, 'Plan', 'grace@example.test', 'Editor');
    const picture = `files/app/lattico/company/${user.company}/projects/Plan/images/shot`;

    const own = `${await readFile(server.locate('/etc/caddy/Caddyfile'), 'utf8')}\nintranet.example.test {\n\trespond "Hello"\n}\n`;
    server.write('/etc/caddy/Caddyfile', own);
    expect(await server.run('caddy adapt --config /etc/caddy/Caddyfile --adapter caddyfile')).toMatch(/8700.*Hello|Hello.*8700/);
    await server.run('echo QZ_MAIL_SENDER=boards@example.test >>/etc/quazel.env');
    await install(server);
    expect(await readFile(server.locate('/etc/caddy/Caddyfile'), 'utf8')).toBe(own);
    expect(await server.run('quazel members')).toMatch(/^ada@example.test +Ada +member/);

    const words = await server.run('quazel confirm ada@example.test && quazel close ada@example.test && quazel reopen ada@example.test');
    expect(words).toMatch(/^Confirmed: .*\n.* is closed\..*\n.* can sign in again\.\n$/);

    // The one from before the update.
    const [backup = ''] = await readdir(server.locate('/var/backups/quazel'));
    const empty = new EmptyServer(other);
    execFileSync('cp', ['-r', server.locate(`/var/backups/quazel/${backup}`), empty.locate('/root')]);
    empty.write(
      '/etc/caddy/Caddyfile',
      '{\n\temail ada@example.test\n\tservers {\n\t\tprotocols h1 h2\n\t}\n}\nintranet.example.test {\n\trespond "Hello"\n}\n',
    );
    expect(await install(empty, `${backup} grace@example.test`)).toContain('runs at');
    expect(await empty.run('quazel members')).not.toContain('grace');
    const sites = await empty.run('caddy adapt --config /etc/caddy/Caddyfile --adapter caddyfile');
    for (const each of ['ada@example.test', 'Hello', '127.0.0.1:8700', 'certificate']) expect(sites).toContain(each);
    const there = `http://localhost:${await other.reach(8700)}/`;
    const found = connectTestClient(there).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
    expect(await found.getProjectInfoData('', 'Plan')).toMatchObject({ title: 'Plan', permissionType: 'Owner' });
    expect(await empty.run('cat /etc/quazel.env')).toContain('QZ_MAIL_SENDER=boards@example.test');
    expect(await empty.run('cat /var/lib/quazel/outbox/*')).toContain('/join?key=');
    const readPicture = async () => (await fetch(there + picture, { headers: proofOf(user) })).text();
    expect(await readPicture()).toBe('GIF89a picture');

    // On the same server it is the same way.
    await empty.run('rm -r /var/lib/quazel/files');
    const restore = () => empty.run(`/opt/quazel/install.sh ${host} /root/${backup}`);
    expect(await restore()).toContain('since the backup was made: nobody.');
    expect(await readPicture()).toBe('GIF89a picture');
    await empty.run('quazel close ada@example.test');
    expect(await restore()).toContain('since the backup was made: ada@example.test.');
    expect(await readPicture()).toContain('sign in again');
  },
  600_000,
);

test.skipIf(whyNoNetwork)(
  'whatever strangers do, a member works on, and nothing of it is kept',
  async () => {
    const team = await startTeam(['ada', 'eve'], { QZ_TRUSTED_MAIL_DOMAINS: 'company.test' });
    const key = /signup\?key=(\S+)/.exec(team.log.text)?.[1] ?? '';
    await team.ask('ada', [['signup', { username: 'ada@company.test', firstName: 'Ada', password, key }]]);
    const service = connectTestClient(`http://localhost:${await team.server.reach(8700)}/`);
    const { checkUserDesktop } = service.manager<QZ_Authentication>('QZ_Authentication');
    const user = (await checkUserDesktop('ada@company.test', password, true)) as UserRecord;
    const batchOf = (manager: string, method: string, ...values: unknown[]) =>
      writeBatch([{ manager, method, values: values.map((value) => encodeValue(value)) }], 'test');

    const sizeOfData = () => Number(/^\d+/.exec(execFileSync('du', ['-sm', team.data], { encoding: 'utf8' })));
    const proof = proofOf(user).Authorization ?? '';
    const batch = String(batchOf('QZ_ProjectManager', 'listDefaultProjects', user, 0, 20, ''));
    const other = await team.startOther();
    const address = `https://${host}/remote/plain/x`;
    const workOn = async (seconds: number): Promise<{ calls: number[]; others: number[] }> =>
      JSON.parse(await team.run('ada', 'work-on.mjs', String(seconds), team.processId(), address, proof, batch, `${other}about`));
    /** The time below which nine of ten calls stay. */
    const mostOf = (times: number[]) => times.sort((one, next) => one - next)[Math.floor(times.length * 0.9)] ?? 0;
    // Those of a line are made at once.
    const attacks = [['large answers that nobody reads', 'files without a key'], ['searches that take long'], ['bare requests']];
    for (const names of attacks) {
      const strangers = Promise.all(names.map((name) => team.run('eve', 'attack.mjs', name, '12', host)));
      const attack = names.join(', ');
      // Many quick calls from before would hide the few that wait.
      for (const name of names) await expect.poll(() => team.log.text).toContain(`Now come ${name}`);
      const working = workOn(8);
      const seen = { memory: 0, data: 0 };
      let hasEnded = false;
      void strangers.then(() => (hasEnded = true));
      for (; !hasEnded; await pause(250)) {
        seen.memory = Math.max(seen.memory, await team.memory());
        seen.data = Math.max(seen.data, sizeOfData());
      }
      const { calls, others } = await working;
      // A machine that has much else to do is slow to everybody.
      expect(mostOf(calls), attack).toBeLessThan(Math.max(100, 6 * mostOf(others)));
      // The service itself takes up to 330 MB, and the thread of strangers may take 512 besides what it has only just made: the faster
      // the machine, the more of that. What is received or not yet sent would take more than a gigabyte.
      expect(seen.memory, attack).toBeLessThan(950);
      expect(seen.data, attack).toBeLessThan(20);
    }

    const addresses = ['evil.test!eve@company.test', 'eve%evil.test@company.test'];
    const signUps = addresses.map((username) => ['signup', { username, firstName: 'Eve', password }] as const);
    expect(await team.ask('eve', signUps)).toEqual(addresses.map(() => [422, 'Invalid E-mail address']));
    expect(await team.ask('eve', [['embedded', { code: '<script>go()</script>' }]])).toEqual([[403, 'Please sign in again.']]);
  },
  600_000,
);
