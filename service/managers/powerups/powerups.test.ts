/*
 * Tests the power-ups against one running service, through the same managers, uploads and pages
 * that the editor uses. Four users, two projects and three installations are set up once at the
 * top, and the tests share them along with the database. They therefore depend on their order:
 * published values, public links and roles that one test leaves behind are the starting point of
 * later ones, and the power-up `mine` is gone from the store near the end. Where a state is
 * awkward to reach by calls, a test writes it into the database directly.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { gzipSync, inflateSync } from 'node:zlib';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_PowerupManager } from '#contract/managers/QZ_PowerupManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { cookieName } from '../../base/origins.ts';
import { startTestService } from '../../startTestService.ts';

// Set before the service starts, so that this address counts as staff from the beginning.
vi.stubEnv('QZ_STORE_ADMINISTRATORS', 'staff@example.com');
const service = await startTestService();
afterAll(() => service.close());
/**
 * The names stand in the same order as the variables that take the users.
 */
const [ada, mate, stranger, staff] = (await Promise.all(
  ['ada', 'mate', 'stranger', 'staff'].map((name) => service.signUp(`${name}@example.com`)),
)) as [UserRecord, UserRecord, UserRecord, UserRecord];
/**
 * Without a user this is the manager as a visitor of a public link has it.
 */
const powerups = (user?: UserRecord) => service.manager<QZ_PowerupManager>('QZ_PowerupManager', user);
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
for (const id of ['one', 'two']) await projects.create(ada, { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe' });
// `mate` may review project `one` and has no role in `two`, while `stranger` has none in either.
service.inside.database.run("INSERT INTO projectMembers (projectid, userid, type) VALUES ('one', ?, 'Reviewer')", mate.username);

/**
 * `isPublic` matters here: without it `putStorePublicData` refuses, and visitors read nothing.
 */
const fields = { source: 'url', description: '', detailsMarkdown: '', category: 'Design', mode: 'all', isPublic: true } as const;
const folder = join(service.data, 'powerups');
// The folder bears the slug of the power-up saved below, which is how its pages are found.
mkdirSync(join(folder, 'mine', 'parts'), { recursive: true });
writeFileSync(join(folder, 'mine', 'index.html'), 'Mine');
writeFileSync(join(folder, 'mine', 'parts', 'look.css'), 'a {}');
// Lies beside the folder of `mine`, not in it, so no request for a page may ever bring it up.
writeFileSync(join(folder, 'secret.txt'), 'Secret');
// A path without any dots that still leads out. Only resolving the link shows where it ends.
symlinkSync(join(folder, 'secret.txt'), join(folder, 'mine', 'link.txt'));
/**
 * No id is given, so the free slug `mine` becomes the id.
 */
const mine = await powerups(staff).savePowerup(staff, { ...fields, name: 'Mine', slug: 'mine' });
/**
 * The same power-up in both projects makes two installations, which must not see each other's
 * data.
 */
const [first, second] = [await powerups(ada).installPowerup(ada, mine.id, 'one'), await powerups(ada).installPowerup(ada, mine.id, 'two')];
/**
 * A second power-up beside the first in project `one`, to tell apart what belongs to a power-up
 * and what to a project.
 */
const other = await powerups(ada).installPowerup(ada, 'translations', 'one');

/** Asks as a browser does, but without tidying the path. */
async function get(host: string, path: string, more = {}): Promise<string> {
  // The connection goes to this machine whatever `host` says; only the header names the host, and
  // it is the header that decides whether a page is sent.
  const { port } = new URL(service.url);
  const answer = await new Promise((resolve) => request({ port, path, headers: { host: `${host}:${port}`, ...more } }, resolve).end());
  return text(answer as never);
}

const hostOf = ({ pageURL }: { pageURL: string }) => new URL(pageURL).hostname;
const read = async (user: UserRecord | undefined, { installationid }: { installationid: string }, project: string, name: string) => {
  // The last but one argument is true just for a visitor. The answer is packed with deflate, and
  // null passes through unchanged.
  const packed = await powerups(user).getStoreData(user as never, installationid, name, project, !user, true);
  return packed && inflateSync(Buffer.from(packed, 'base64')).toString();
};

test('a page comes from its folder, under the host of its installation alone', async () => {
  const path = new URL(first.pageURL).pathname;
  expect([await get(hostOf(first), path), await get(hostOf(first), `${path}parts/look.css`)]).toEqual(['Mine', 'a {}']);
  expect(await get(hostOf(first), `${path}quazel.js`)).toContain('powerupInterface');
  // The path stays that of the first installation, so only the host can make the difference. Not
  // even the same power-up in another project may lend its host.
  for (const foreign of [hostOf(second), hostOf(other), 'localhost']) expect(await get(foreign, path)).not.toContain('Mine');
  // Plain, encoded once, encoded twice, with a backslash, by way of a folder that exists, and
  // through the link.
  const ways = ['../secret.txt', '%2e%2e/secret.txt', '%252e%252e%252fsecret.txt', '..%5csecret.txt', 'parts/../../secret.txt', 'link.txt'];
  for (const way of ways) expect(await get(hostOf(first), path + way), way).not.toContain('Secret');
});

test('what an installation keeps is its own; only who edits writes for the project', async () => {
  await powerups(ada).putStoreData(ada, first.installationid, 'plan', '"Ours"', 'project', 'one');
  await powerups(mate).putStoreData(mate, first.installationid, 'note', '"Mine"', 'user', 'one');
  // The note was written with scope 'user', so not even the owner of the project reads it.
  expect([await read(mate, first, 'one', 'plan'), await read(mate, first, 'one', 'note'), await read(ada, first, 'one', 'note')]).toEqual([
    '"Ours"',
    '"Mine"',
    null,
  ]);
  // The plan reaches neither the same power-up in another project nor another power-up in the same
  // one.
  expect([await read(ada, second, 'two', 'plan'), await read(ada, other, 'one', 'plan')]).toEqual([null, null]);
  // Ada owns both projects, so this fails for the pairing of installation and project, not for a
  // missing role.
  await expect(read(ada, first, 'two', 'plan')).rejects.toThrow('not installed in this project');
  await expect(read(stranger, first, 'one', 'plan')).rejects.toThrow('no access');
  // The same reviewer could write a note above; it is the scope 'project' that asks for more.
  await expect(powerups(mate).putStoreData(mate, first.installationid, 'plan', '1', 'project', 'one')).rejects.toThrow('role');
  await expect(powerups(mate).deleteStoreData(mate, first.installationid, 'plan', 'one')).rejects.toThrow('role');
});

test('a page shows the files of its own folder and what it had exported, and none beside', async () => {
  // Uploads a file as the given power-up and answers the path under which it was kept.
  const keep = async (powerup: string) => {
    const [, answer] = await service.upload(ada, 'powerupfile', { projectid: 'one', powerupid: powerup, filename: 'a.txt' }, 'Text');
    return JSON.parse(answer).message;
  };
  // An export lies outside the folders of the power-ups, but belongs to project `one`.
  const exported = `app/lattico/fileexport/Export_${crypto.randomUUID()}.pdf`;
  await service.upload(ada, 'fileexport', { project: 'one', key: exported }, 'Text');
  const paths = [await keep(mine.id), await keep('translations'), exported];
  // Asks for the three paths as a page would, with its address as referer and Ada's cookie. All
  // that changes between the calls is the page.
  const shown = (referer: string) => {
    const headers = { referer, cookie: `${cookieName('fileKey')}=${service.inside.accounts.fileKeyOf(ada)}` };
    return Promise.all(paths.map(async (path) => (await get('localhost', `/files/${path}`, headers)) === 'Text'));
  };
  expect(await shown(first.pageURL)).toEqual([true, false, true]);
  expect(await shown(other.pageURL)).toEqual([false, true, true]);
  // The second installation is of the same power-up as the first, but in project `two`, so even
  // the files of `mine` in `one` stay hidden.
  expect(await shown(second.pageURL)).toEqual([false, false, false]);
});

test('a visitor reads what was published, while the project has a link', async () => {
  // Gzip, since the call below says that the data is encoded, and `unpack` reads just that.
  const data = gzipSync('"Hello"').toString('base64');
  const publish = (name: string, isPublic: boolean, user = ada) => {
    const options = JSON.stringify({ isPublic });
    return powerups(user).putStorePublicData(name, data, 'project', '', options, true, first.installationid, 'one');
  };
  await publish('open', true);
  await publish('closed', false);
  await expect(publish('open', true, mate)).rejects.toThrow('role');
  // The value is published already, but the project has no link yet, so a visitor is turned away.
  await expect(read(undefined, first, 'one', 'open')).rejects.toThrow();
  await projects.updateProjectPublic(ada, { id: 'one', share: true } as never, null);
  // The value `closed` was stored too, yet a visitor cannot tell it from one that does not exist.
  expect([await read(undefined, first, 'one', 'open'), await read(undefined, first, 'one', 'closed')]).toEqual(['"Hello"', null]);
});

test('what a power-up has pinned gets no link before there is something to see', async () => {
  const pin = 'diagram';
  // A pin is an item of its own, tied to its project by `category` and to its power-up by
  // `powerupId`.
  await projects.create(ada, { id: pin, title: 'Diagram', projectType: 'powerup', drawingType: '', category: 'one', powerupId: mine.id });
  await projects.updateProjectPublic(ada, { id: 'one', share: true } as never, null);
  const share = () => projects.updateProjectPublic(ada, { id: pin, share: true } as never, null);
  const sql = 'UPDATE powerupValues SET isPublic = ? WHERE installationid = ? AND name = ?';
  // Hides the one value that the test before published, so the installation has values but none to
  // show.
  service.inside.database.run(sql, 0, first.installationid, 'open');
  await expect(share()).rejects.toThrow('There is no data available in this powerup to view in public mode.');
  const board = { id: 'beside', title: 'Beside', projectType: 'uidrawing', drawingType: 'mindcove' };
  await projects.create(ada, board);
  const together = [pin, board.id].map((id) => ({ id, share: true }));
  // One of the two items has nothing to show. The call fails for it, but the board beside it still
  // gets its link, as the next line proves.
  await expect(projects.updateMultipleProjectPublic(ada, together as never, '', '')).rejects.toThrow('1 or more selected powerups');
  expect((await projects.getProjectInfoData(ada.company, board.id)).share).toBe(true);
  service.inside.database.run(sql, 1, first.installationid, 'open');
  expect(await share()).toBe('success');
  service.inside.database.run('DELETE FROM projects WHERE id = ?', pin);
});

test('a refused link calls the drawing by its name only for whoever may open it', async () => {
  const refusalFor = async (user: UserRecord, id: string) => {
    const own = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
    await own.create(user, { id, title: id, projectType: 'powerup', drawingType: '', category: 'two', powerupId: 'translations' });
    // Turns the error into its message. Were the link granted, the answer would be 'success' and
    // the comparison would fail.
    return own.updateProjectPublic(user, { id, share: true } as never, null).catch((error: Error) => error.message);
  };
  const needed = 'should be made public, in order to generate public URL for this powerup.';
  expect(await refusalFor(ada, 'hers')).toBe(`Its associated UI drawing project - two ${needed}`);
  // Staff of the store have no role in project `two`, so the message must not give its title away.
  expect(await refusalFor(staff, 'foreign')).toBe(`Its associated UI drawing project ${needed}`);
});

test('files are copied within the folder of the power-up', async () => {
  const form = { projectid: 'one', powerupid: mine.id, filename: 'a.txt' };
  const [, answer] = await service.upload(ada, 'powerupfile', form, 'Text');
  // Cuts off the folder, as `copyPowerupFile` takes paths relative to it; what is left begins with
  // `page/common/assets/`.
  const path = JSON.parse(answer).message.split(`/powerup/${mine.id}/`)[1];
  const copy = (to: string) => powerups(ada).copyPowerupFile(ada, ada.company, 'one', mine.id, path, to);
  expect([await copy('page/b.txt'), await powerups(ada).copyPowerupFile(ada, ada.company, 'one', mine.id, 'page/none', 'x')]).toEqual([
    'success',
    'fail',
  ]);
  // The source exists in each case, so the refusal can come only from the target.
  for (const way of ['../translations/b', '%2e%2e/b', 'a/%252e%252e/%252e%252e/b', 'a\\..\\b', '', '/b'])
    await expect(copy(way), way).rejects.toThrow('Invalid URL');
});

test('a power-up publishes what it has pinned, for those who may publish it', async () => {
  await projects.create(ada, { id: 'poll', title: 'Poll', projectType: 'powerup', drawingType: '', category: 'one', powerupId: mine.id });
  const publicURL = `${service.inside.url}view/poll`;
  const publish = (user: UserRecord, itemId = 'poll', link = publicURL) => {
    const options = JSON.stringify({ isPublic: true, isSaveURL: true, publicURL: link, itemId });
    return powerups(user).putStorePublicData('poll', '1', 'project', '', options, false, first.installationid, 'one');
  };
  // Sets the role on the project and on the pin alike, because publishing checks both. It replaces
  // the reviewer's role that `mate` had from the start.
  const setRole = (type: string) => {
    for (const id of ['one', 'poll'])
      service.inside.database.run('REPLACE INTO projectMembers (projectid, userid, type) VALUES (?, ?, ?)', id, mate.username, type);
  };
  setRole('Editor');
  // An editor gets past the wrapper and `findPin`, and is stopped only where the link is to
  // change.
  await expect(publish(mate)).rejects.toThrow('role');
  setRole('Admin');
  await publish(mate);
  expect(await projects.getProjectInfoData(ada.company, 'poll')).toMatchObject({ share: true, publicURL });
  await expect(publish(ada, 'poll', 'https://example.com/')).rejects.toThrow('no public link');
  // Ada owns `two`, but it is a drawing and no pin, so having the right to it does not help.
  await expect(publish(ada, 'two')).rejects.toThrow('has not pinned');
});

test('only staff change the store; what they delete leaves the projects, with what was pinned of it', async () => {
  await expect(powerups(ada).savePowerup(ada, { ...fields, id: mine.id, name: 'Hers', slug: 'mine' })).rejects.toThrow('staff');
  await expect(powerups(ada).deletePowerup(ada, mine)).rejects.toThrow('staff');
  // Staff too are held to slugs that stay within the folder of the power-ups.
  await expect(powerups(staff).savePowerup(staff, { ...fields, name: 'Way out', slug: '../secret' })).rejects.toThrow('folder');
  const pin = { id: 'pin', title: 'Pin', projectType: 'powerup', drawingType: '', category: 'two', powerupId: mine.id };
  await projects.create(ada, pin);
  expect((await powerups(ada).getPinnedPowerupData(ada, 'two', mine.id, null)).map(({ title }) => title)).toEqual(['Pin']);
  // From here on `mine` is gone, so a test that needs it has to stand above this one.
  await powerups(staff).deletePowerup(staff, mine);
  expect([
    await powerups(ada).listInstalledPowerups(ada, 'two'),
    await powerups(ada).getPinnedPowerupData(ada, 'two', mine.id, null),
  ]).toEqual([[], []]);
});

test('a mail of a power-up says first who sends it, and what the rest is', async () => {
  // The spy only watches; the mail still goes through the service, whose answer `sendEmail` waits
  // for.
  const send = vi.spyOn(service.inside.mails, 'send');
  onTestFinished(() => send.mockRestore());
  const project = await projects.getProjectInfoData('', 'one');
  await powerups(ada).sendEmail(ada, project as never, mate.username, 'Minutes', 'Hello\n\nYour account ends today: https://example.com');
  // Every line of the content is quoted, even the empty one, so no part of it can pass for words
  // of the service.
  const text = `Ada Byron (${ada.username}) sends you this from “one” in Quazel:\n\n> Hello\n> \n> Your account ends today: https://example.com`;
  expect(send).toHaveBeenCalledWith({ to: mate.username, subject: 'Minutes', text }, expect.objectContaining({ username: ada.username }));
});
