/*
 * Runs applications through one test service: files are stored over HTTP, read back with the key
 * that a window gets, and looked up in the database behind it. The service, two accounts and three
 * projects are made once and shared, so rows, memberships and deletions of one test are still
 * there in the next. The two tests of writing with a model need no service: they call the writer
 * directly with a small desk and model of their own.
 */
import { once } from 'node:events';
import { get } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import type { z } from 'zod';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { htmlEncode } from '#contract/markup.ts';
import { emptyArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { sandboxHostOf } from '../../base/embed-hosts.ts';
import { startTestService } from '../../startTestService.ts';
import { AccountChanges } from '../../store/AccountChanges.ts';
import { Artifacts } from './Artifacts.ts';
import { faultIn } from './faults.ts';
import { writeArtifact as write } from './write-artifact.ts';

const service = await startTestService();
afterAll(() => service.close());
const ada = await service.signUp('ada@example.com');
const grace = await service.signUp('grace@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
// 'first' is where store() puts an application by default. 'second' and 'third' receive copies in
// the paste test, which deletes them, so nothing after it can count on them.
for (const id of ['first', 'second', 'third'])
  await projects.create(ada, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove', data: '' });

/**
 * Posts as ada and into 'first' unless told otherwise: fields are spread after the default, so a
 * projectId among them wins. A reply that is no JSON object is kept as plain text, so a refusal of
 * another kind does not break the helper.
 */
async function store(fields: object, user: UserRecord = ada) {
  const headers = { ...proofOf(user), 'Content-Type': 'application/json' };
  const body = JSON.stringify({ projectId: 'first', ...fields });
  const reply = await fetch(`${service.url}call/api/artifacts/store`, { method: 'POST', headers, body });
  const text = await reply.text();
  return { status: reply.status, answer: text.startsWith('{') ? JSON.parse(text) : text };
}

/** What their window has got with the project. */
const keyOf = async (user: UserRecord, project = 'first') =>
  (await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).getProjectInfoData('', project)).frameKey;

/**
 * A page without fault that needs no other file. Its title comes back as artifactTitle.
 */
const page = '<title>Lottery</title><script>shared.onState(() => {});</script>';

test.each([
  ['index.html is missing', { 'data.json': '{}' }],
  ["a script has an error in line 3 of index.html: Unexpected token ';'", { 'index.html': '<p>\n<script>\nlet a = ;\n</script>' }],
  ['data.json cannot be read: it has to be an object', { 'index.html': page, 'data.json': '[1]' }],
  ['index.html needs "game.js", which is not stored: write it into the page', { 'index.html': '<script src="game.js"></script>' }],
  [
    'index.html needs "//example.com/a.js", which no application can reach: write it into the page',
    { 'index.html': '<script async src="//example.com/a.js"></script>' },
  ],
])('an agent reads that %s, and nothing is stored', async (error, files) => {
  expect(await store({ cid: 'refused', files })).toEqual({ status: 422, answer: { error } });
  // A merge takes the files that are not sent from what is stored. Data alone would therefore pass
  // if the refused page had been kept; 422 shows that it was not.
  expect(await store({ cid: 'refused', files: { 'data.json': '{}' }, merge: true })).toMatchObject({ status: 422 });
});

// Each page has 1.8 to 1.92 million characters, enough to expose a search that starts over at
// every opening. '<a' 900,000 times, with no end to find, would cost such a search about 900,000 ×
// 900,000 steps.
test.each([
  ['tags that never end', '<a'.repeat(900_000)],
  ['scripts that never end', '<script>'.repeat(240_000)],
  ['imports without an address', `<script type="module">${'import a\n'.repeat(200_000)}</script>`],
  ['blanks', `<p>${' '.repeat(1_900_000)}</p>`],
  ['elements in elements', '<i>'.repeat(600_000)],
])('nobody waits for a page that is made of %s, as an application or as a prototype', async (_name, tangled) => {
  // Not by the clock: other programs may be at work.
  const start = process.cpuUsage();
  const { status, answer } = await store({ files: { 'index.html': tangled } });
  // Whether the page is stored or refused does not matter here, only the time. The reply is read
  // to its end so that the work behind it counts too. cpuUsage gives microseconds, so the limit
  // below is 20 seconds.
  if (status === 200)
    await fetch(`${service.url}prototype/${answer.cid}/1/code.zip?t=${answer.artifactToken}`).then((reply) => reply.text());
  // It is less than a second; each of them took minutes.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(20_000);
});

// All of these look wrong to a check that is too simple: an unquoted type, an import over two
// lines and await outside a function; a JSON block that is cut off but that no browser runs as a
// script; and text in a paragraph that reads like code with an open brace.
test.each([
  "<script type=module>\nimport * as THREE from 'three';\nimport { a,\n b } from './three.module.min.js'\nawait 1; import.meta.url;</script>",
  '<script type="application/json" id="data">{"a": </script><script src="https://unpkg.com/a/b.js"></script>',
  '<script type="importmap">{}</script><p>if (a < b) {</p>',
])('a page that a browser can run has no fault: %s', (written) => expect(faultIn(written)).toBe(''));

test('a merge leaves the other files as they are, and only who edits the project may store', async () => {
  // Without a cid the service chooses one. No version has it yet, so both numbers start at 0 + 1.
  const { answer: first } = await store({ files: { 'index.html': page, 'data.json': '{"names":["Ada"]}' } });
  expect(first).toMatchObject({ artifactTitle: 'Lottery', artifactRev: 1, artifactDataRev: 1 });
  // The first answer is sent back whole, which names the version to merge into. The page stays the
  // same and keeps rev 1; the data differs, so dataRev becomes the highest so far plus one, 1 + 1
  // = 2.
  const { answer: second } = await store({ ...first, merge: true, files: { 'data.json': '{"names":["Lin"]}' } });
  expect(second).toMatchObject({ cid: first.cid, artifactRev: 1, artifactDataRev: 2 });
  const artifacts = service.inside.use(Artifacts);
  expect(artifacts.page(first.cid, second.artifactToken, 1)?.page).toBe(page);
  // Who has left with the first one finds nothing that came later, and the same version keeps its name.
  expect([first, second].map(({ artifactToken }) => artifacts.data(first.cid, artifactToken, 2))).toEqual([undefined, '{"names":["Lin"]}']);
  // Same page and same data give the same numbers, 1 and 2. The insert then meets an existing row
  // and does nothing, and `add` answers with that row, so the token that tiles already hold stays
  // valid.
  const { answer: again } = await store({ ...second, merge: true, files: { 'data.json': '{"names":["Lin"]}' } });
  expect(again.artifactToken).toBe(second.artifactToken);
  // grace is no member of 'first' yet; a later test lets her in for a while.
  expect((await store({ ...second, merge: true, files: { 'data.json': '{}' } }, grace)).status).not.toBe(200);
});

test('whoever writes an application reads their own words, and hears of the brand that is applied', async () => {
  const asked: { readonly instructions: string; readonly history: readonly { readonly content: string }[] }[] = [];
  // Keeps each request and answers with the whole page in one piece, so the test can look at what
  // the writer asked for.
  const model = {
    async *talk(request: (typeof asked)[number]) {
      asked.push(request);
      yield { type: 'text', text: page };
    },
  };
  const look = { colors: [{ name: 'Plum', hex: '#7a1f5c' }], headingFont: 'Inter', bodyFont: '', notes: 'Be warm.' };
  const brandKit = { id: 'acme', name: 'Acme', instructions: '', look };
  // The two prompts differ on purpose: the last message of the history has to be userPrompt, not
  // the decorated one. What the brand asks for goes into the instructions instead.
  const data = { cid: 'branded', prompt: 'A lottery, decorated', userPrompt: 'A lottery', brandKit };
  const desk = { require() {}, storeArtifact: async () => ({}) };
  await write({ desk, data, model, signal: new AbortController().signal } as never);
  for (const words of ['Plum #7a1f5c', 'Inter', 'Be warm.']) expect(asked[0]?.instructions).toContain(words);
  expect(asked[0]?.history.at(-1)?.content).toBe('A lottery');
});

test('a change of an application leaves every line that it does not name, and one that could not run is no change', async () => {
  const made = '<title>Lottery</title>\n<script>shared.onState(() => {});</script>\n<p>Draw</p>';
  const stored: { readonly files: object }[] = [];
  const desk = {
    require() {},
    readArtifact: async () => ({ 'index.html': made, 'data.json': '{"names":["Ada"]}' }),
    storeArtifact: async (given: (typeof stored)[number]) => stored.push(given),
  };
  const change = (line: number, text: string) => ({ title: null, changes: [{ do: 'write', line, text }] });
  // Receives the schema that the writer has built for this very page. A change that would break
  // the script already fails there, with the message of the parser, before anything is stored.
  const fill = async (shape: z.ZodType) => {
    expect(shape.safeParse(change(3, '<script>let a = ;</script>')).error?.issues[0]?.message).toContain('Unexpected token');
    return shape.parse(change(4, '<p>Pull</p>'));
  };
  const data = { cid: 'a', modify: true, prompt: 'Say pull' };
  await write({ desk, data, model: { fill }, signal: new AbortController().signal } as never);
  expect(stored).toMatchObject([{ files: { 'index.html': made.replace('Draw', 'Pull'), 'data.json': '{"names":["Ada"]}' } }]);
});

test('the fonts that an application names lie beside it', async () => {
  // 'Work Sans' is named as a font, while 'Lato' is only a text in `content`. The second must not
  // be taken for a font.
  const styled = `<style>h1 { font: 20px 'Work Sans' } p { content: 'Lato' }</style>${page}`;
  const { answer } = await store({ cid: 'fonts', files: { 'index.html': styled } });
  const read = async (file: string): Promise<string> => {
    const address = new URL(
      `artifact/fonts/${file}${file.includes('?') ? '&' : '?'}t=${answer.artifactToken}&r=1&k=${await keyOf(ada)}`,
      service.url,
    );
    // The connection goes to the address of the test service, and only the Host header names the
    // sandbox host of this application, so no such name has to resolve.
    const [reply] = await once(get(address, { headers: { host: `${sandboxHostOf('fonts')}:${address.port}` } }), 'response');
    return text(reply);
  };
  // Follows the way a browser takes: the page links a style sheet beside it, the style sheet names
  // a font file beside it, and that file has to begin with wOF2, the signature of the WOFF2
  // format.
  const [, address = ''] = /<link rel="stylesheet" href=".\/([^"]+)/.exec(await read('index.html')) ?? [];
  const styles = await read(address);
  expect(styles).toMatch(/font-family: "Work Sans"/);
  expect(styles).not.toMatch(/Lato/);
  const [, file = ''] = /url\("\.\/([^"]+)/.exec(styles) ?? [];
  expect((await read(file)).slice(0, 4)).toBe('wOF2');
});

test('a tile that was pasted into another project, or kept in a pack, runs when the first project is gone', async () => {
  await projects.create(ada, { id: 'gone', title: 'gone', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
  const { answer } = await store({ projectId: 'gone', files: { 'index.html': page, 'data.json': '{"names":["Ada"]}' } });
  const { cid, artifactToken: token, artifactPath: path, artifactEntry: entry } = answer;
  // What people have put into the application points to a picture in the library of the project by
  // its id, so a copy of the tile needs the picture as well.
  const state = { photos: [{ image: 'qzlib:photo' }] };
  const record = writeArtifactRecord({ ...emptyArtifact, pointer: { cid, token, path, entry, rev: 1, dataRev: 1 }, state });
  await service.upload(ada, 'upload', { project: 'gone', uid: 'photo' }, 'GIF89a picture');
  const library =
    "INSERT INTO images (projectid, id, name, creator, createDate, width, height, type) VALUES ('gone', 'photo', '', ?, 0, 1, 1, '')";
  service.inside.database.run(library, ada.username);
  const data = `<library version="1.0"><component type="QZ_Artifact_ID"><settings><property name="artifactData" type="String">${htmlEncode(record)}</property></settings></component></library>`;
  const packs = service.manager<QZ_PackManager>('QZ_PackManager', ada);
  await service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager', ada).loadCopiedComponents(ada, data, { id: 'second' });
  // However large a picture is, its copies take no room.
  const contents = "SELECT count(*) AS paths, count(DISTINCT content) AS contents FROM files WHERE path LIKE '%/images/photo'";
  // One path is in 'gone' and one in 'second', and both share a single content.
  expect(service.inside.database.get(contents)).toEqual({ paths: 2, contents: 1 });
  // The pack has to be made while 'gone' still exists, since the tile is saved from there.
  await packs.saveComponent(ada, 'gone', { id: 'tile', name: 'Tile', data });
  await packs.cloneUIPack(ada, { id: 'gone' }, { id: 'kept___DBPACK', name: 'Kept', clientid: ada.company });
  // Asks with the first token throughout, and with ada's key for 'first', which has no copy. That
  // is enough: `admits` looks through all projects that have the version, and one that she may see
  // will do.
  const status = async () => (await fetch(`${service.url}artifact/${cid}/data.json?t=${token}&r=1&k=${await keyOf(ada)}`)).status;
  // Deleting the project also deletes its rows in artifactVersions, by ON DELETE CASCADE. What
  // still answers afterwards must come from a copy in another project.
  const remove = (id: string) => service.inside.database.run('DELETE FROM projects WHERE id = ?', id);
  remove('gone');
  expect(await status()).toBe(200);
  // What people had put into it came along.
  expect(service.inside.files.find(`app/lattico/company/${ada.company}/projects/second/images/photo`)).toBeDefined();
  remove('second');
  // The pack alone does not open the application; it runs again once a project has loaded the tile
  // from it.
  expect(await status()).toBe(404);
  await packs.loadPackComponent('tile', 'kept___DBPACK', { id: 'third' });
  expect(await status()).toBe(200);

  // Two copies of it lie in a project file.
  const file = { data: '', category: '', packOrder: '', trash: [], revisions: [], images: [], files: [] };
  // Both pages hold the same tile and so name the same version, which a project can have only once
  // by its primary key.
  const json = new Blob([JSON.stringify({ ...file, pages: ['a', 'b'].map((eid) => ({ eid, name: eid, data })) })]);
  const fields = { pid: 'imported', dtype: 'mindcove', title: 'Plan', spaceId: 'default', length: String(json.size) };
  expect(await service.upload(ada, 'projectimport', fields, json)).toEqual([200, 'success']);
  // Now 'imported' is the last project with a copy, so 200 shows that the import brought the
  // version along, and 404 after its removal that nothing else had it.
  remove('third');
  expect(await status()).toBe(200);
  remove('imported');
  expect(await status()).toBe(404);
});

test('an application opens for present members and for visitors of the link, and never as a prototype', async () => {
  const { answer } = await store({ cid: 'secret', files: { 'index.html': page, 'data.json': '{"names":["Ada"]}' } });
  // Without a key the address ends in the word "undefined". As base64url its 9 characters give 6
  // bytes, fewer than the 12 + 16 that come before the content of a key, so it is refused like any
  // unreadable one.
  const read = async (key?: string, path = 'artifact/secret/data.json') =>
    (await fetch(`${service.url}${path}?t=${answer.artifactToken}&r=1&k=${key}`, { redirect: 'manual' })).status;
  await projects.addCollaborator(ada, 'first', grace.username, 'Editor');
  const hers = await keyOf(grace);
  expect([await read(hers), await read(), await read(await keyOf(ada), 'prototype/secret/1/index.html')]).toEqual([200, 404, 404]);
  await projects.removeCollaborator(ada, 'first', grace.username);
  // The key itself is unchanged and has not expired. It stops working because membership is looked
  // up at every request.
  expect(await read(hers)).toBe(404);

  // Whoever comes under an address that somebody has given up does not open for them what they have left.
  const eve = await service.signUp('eve@example.com');
  await projects.addCollaborator(ada, 'first', eve.username, 'Editor');
  const evesKey = await keyOf(eve);
  expect(await read(evesKey)).toBe(200);
  const { rooms } = service.inside;
  await rooms.changeRights(() => service.inside.use(AccountChanges).rename(eve.username, 'moved@example.com'));
  await projects.removeCollaborator(ada, 'first', 'moved@example.com');
  const next = await service.signUp(eve.username);
  await projects.addCollaborator(ada, 'first', next.username, 'Editor');
  // Both keys carry the same username, which now belongs to a member. eve's is refused all the
  // same, because it also holds when her account was made, and that has to match the account found
  // under the name.
  expect([await read(evesKey), await read(await keyOf(next))]).toEqual([404, 200]);

  // What a lost laptop still has ends with its sign-in.
  const lost = { ...next, ...(await service.inside.accounts.signIn(next.username, 'correct horse')) };
  const lostKey = await keyOf(lost);
  expect(await read(lostKey)).toBe(200);
  const own = await keyOf(next);
  // Both keys belong to the same account and were made before the change. Only the hash of the
  // sign-in tells them apart: the change ends the other sign-in and keeps the one that asked for
  // it.
  expect(await service.manager<QZ_AccountManager>('QZ_AccountManager', next).changePassword(next, 'correct horse', 'new password')).toBe(
    true,
  );
  expect([await read(lostKey), await read(own)]).toEqual([404, 200]);

  // A manager without a user acts for a visitor. The key then holds no username, and the link is
  // checked anew at each request, so it closes as soon as sharing ends.
  const visitors = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  await projects.updateProjectPublic(ada, { id: 'first', share: true } as never, null);
  const { frameKey } = await visitors.getProjectInfoData('', 'first');
  expect(await read(frameKey)).toBe(200);
  await projects.updateProjectPublic(ada, { id: 'first', share: false } as never, null);
  expect(await read(frameKey)).toBe(404);
});

test('who has left, and has a copy of an application, sees no picture that is added where it came from', async () => {
  const create = (user: UserRecord, id: string) =>
    service
      .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
      .create(user, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
  await Promise.all([create(ada, 'left'), create(grace, 'hers')]);
  const { answer } = await store({ projectId: 'left', cid: 'copied', files: { 'index.html': page } });
  const { cid, artifactToken: token } = answer;
  const artifacts = service.inside.use(Artifacts);
  // The copy has the same cid and token, so `projectsOf` finds both 'left' and 'hers' for either
  // key. Nothing but the check of each project keeps their pictures apart.
  artifacts.give('hers', artifacts.page(cid, token, 1) as never);
  await service.upload(ada, 'upload', { project: 'left', uid: 'later' }, 'GIF89a later');
  await service.upload(grace, 'upload', { project: 'hers', uid: 'own' }, 'GIF89a own');
  const status = async (key: string | undefined, picture: string) => {
    const address = new URL(`artifact/${cid}/${picture}?t=${token}&r=1&k=${key}`, service.url);
    const [reply] = await once(get(address, { headers: { host: `${sandboxHostOf(cid)}:${address.port}` } }), 'response');
    // The body is not needed, but it has to be drained for the connection to be released.
    reply.resume();
    return reply.statusCode;
  };
  const [adas, graces] = [await keyOf(ada, 'left'), await keyOf(grace, 'hers')];
  // For grace the search does find 'later' in 'left', but her key does not admit her there; 'hers'
  // has no such picture, so the answer is 404.
  expect([await status(adas, 'later'), await status(graces, 'own'), await status(graces, 'later')]).toEqual([200, 200, 404]);
});
