/*
 * Tests design files, their comments, embeds, written code and imports from outside tools against
 * a running service. One service, one set of outside tools and three accounts are shared by all
 * tests, so each test makes the items it needs. Most steps go through the managers or over HTTP as
 * a client's would, while a few look straight into the database or its files for what no call
 * reveals. The outside tools have a changeable state, which the tests that use them set first.
 */
import { readFileSync } from 'node:fs';
import { get, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import sharp from 'sharp';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import { embeddedCodePath, longestCode } from '#contract/embedded-code.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DesignEmbedManager } from '#contract/managers/QZ_DesignEmbedManager.ts';
import type { QZ_DesignFileManager } from '#contract/managers/QZ_DesignFileManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_ThirdPartyManager } from '#contract/managers/QZ_ThirdPartyManager.ts';
import type { OutsideItem } from '#contract/records/OutsideItem.ts';
import { proofOf } from '#contract/remote-call.ts';
import { publicAddress } from '../../base/origins.ts';
import { startTestService } from '../../startTestService.ts';
import { startTestTools } from '../outside-tools/startTestTools.ts';

const [service, outside] = [await startTestService(), await startTestTools()];
// The service has started by now, so these settings reach only code that reads the environment
// later.
Object.assign(process.env, outside.settings);
afterAll(() => Promise.all([service.close(), outside.close()]));
const [ada, editor, reviewer] = [
  await service.signUp('ada@example.com'),
  await service.signUp('editor@example.com'),
  await service.signUp('reviewer@example.com'),
];
const files = service.manager<QZ_DesignFileManager>('QZ_DesignFileManager');
const embeds = service.manager<QZ_DesignEmbedManager>('QZ_DesignEmbedManager');
const tools = service.manager<QZ_ThirdPartyManager>('QZ_ThirdPartyManager');
/**
 * Made with ada's account, since some calls below pass null where others pass a user.
 */
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
// The workspace has to exist before the other two can join it. From here on ada is its owner, and
// the others have one role each.
await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(ada.company, { id: 's', title: 'Research' }, ada);
await members.addCollaborator(ada, 's', editor.username, 'Editor');
await members.addCollaborator(ada, 's', reviewer.username, 'Reviewer');

/**
 * A real picture is encoded because uploads are judged by content. The width is what tells
 * versions apart in the expectations.
 */
const png = async (width: number) =>
  new Uint8Array(
    await sharp({ create: { width, height: 50, channels: 3, background: 'red' } })
      .png()
      .toBuffer(),
  );
const cardOf = async (id: string) => (await projects.getProjectInfoData(null, id))?.thumbnailURL;

/** A design file with two versions, 100 and 200 pixels wide. */
async function newFile() {
  // An upload answers with a pair whose second item is the body, here JSON with the id of the new
  // file.
  const { designfileid } = JSON.parse((await service.upload(ada, 'designfileupload', { spaceid: 's' }, await png(100)))[1]);
  await service.upload(editor, 'designversionupload', { designfileid }, await png(200));
  // Asks the service anew at each call, so a test can compare the file before and after a change.
  const read = () => files.getDesignFile(ada, designfileid);
  const [first, second] = (await read()).versions;
  if (!first || !second) throw new Error('A version is missing');
  return { id: designfileid as string, read, first, second };
}

test('versions are ordered and named, and the card shows the master, which cannot be deleted', async () => {
  const { id, read, first, second } = await newFile();
  // The first upload is the master until another version is chosen.
  expect(await cardOf(id)).toBe(first.thumbnailURL);
  // Only the second version is named, yet both get a place: the named one moves to 1 and the other
  // follows as 2.
  await files.updateVersionSortingOrder(editor, 's', [second]);
  await files.updateVersionTitle(editor, 's', { ...second, version: ' Final ' });
  await files.updateMasterVersion(editor, 's', second);
  expect((await read()).versions).toMatchObject([
    { version: 'Final', sort: 1, width: 200 },
    { version: 'Version 1', sort: 2, width: 100 },
  ]);
  expect(await cardOf(id)).toBe(second.thumbnailURL);
  // The second version became the master just above. That is also why the first, the master until
  // then, can be deleted next.
  await expect(files.deleteVersion(editor, 's', second)).rejects.toThrow('master');
  await files.deleteVersion(editor, 's', first);
  // The picture goes with its version, so even its owner finds nothing at the old address.
  expect((await fetch(service.here(first.previewURL), { headers: proofOf(ada) })).status).toBe(404);
  await expect(projects.duplicateSharedProject(ada, ada.company, { id }, ada.username)).rejects.toThrow('cannot be copied');
  // The version exists, but under another file. It is looked up within the file that the call
  // names, and so counts as gone.
  await expect(files.updateNotes(ada, 's', { ...second, designfileid: (await newFile()).id })).rejects.toThrow('gone');
});

test('a file is judged by its content, and a reviewer uploads none', async () => {
  const { id } = await newFile();
  // In turn: a type that is not supported, a PNG cut after 70 bytes, which still has its signature
  // but cannot be decoded, a PDF where a version must be an image, and a role without the right to
  // upload.
  const refusals = await Promise.all([
    service.upload(ada, 'designfileupload', { spaceid: 's' }, '<html>'),
    service.upload(ada, 'designfileupload', { spaceid: 's' }, (await png(100)).slice(0, 70)),
    service.upload(ada, 'designversionupload', { designfileid: id }, '%PDF-1.7\n'),
    service.upload(reviewer, 'designfileupload', { spaceid: 's' }, await png(100)),
  ]);
  // Promise.all keeps the order of the calls, whichever ends first. The first 25 characters are
  // enough to tell the refusals apart.
  expect(refusals.map(([, text]) => text.slice(0, 25))).toEqual([
    'Supported formats are - J',
    'This picture cannot be re',
    'You can upload only image',
    'Your role in this workspa',
  ]);
});

test('comments belong to their authors, and visitors see the file without them', async () => {
  const { id, read, first } = await newFile();
  const marker = { id: 'pin', designfileid: id, designfileversionid: first.id, marker: '40,10' };
  // Saved twice under the same ids, as a repeated request would do. The thread read below still
  // has this message once.
  for (const _again of [1, 2]) await files.saveComments(editor, marker, { id: 'first', message: 'Why red?' });
  await files.saveReplyComments(reviewer, marker, { id: 'reply', message: 'Brand' });
  // Even the owner of the workspace may not rewrite a reply, a reviewer may not move an editor's
  // marker, and an editor may not delete a reviewer's reply.
  await expect(files.updateComment(ada, marker, { id: 'reply', message: 'Forged' })).rejects.toThrow('somebody else');
  await expect(files.updateCommentMarker(reviewer, marker)).rejects.toThrow('somebody else');
  await expect(files.deleteComments(editor, marker, { id: 'reply' })).rejects.toThrow('somebody else');
  expect((await read()).versions[0]?.comments[0]?.messages.map(({ message }) => message)).toEqual(['Why red?', 'Brand']);

  // Sharing has to come first, because the next call is answered as a visitor's: it has ada's name
  // but no password.
  await projects.updateProjectPublic(ada, { id, share: true }, null);
  const seen = await files.getDesignFile({ ...ada, password: '' }, id);
  // Searches the whole answer as text, so that an address, a message or the sign of comments would
  // be noticed in whatever field it stood.
  expect(JSON.stringify(seen)).not.toMatch(/example\.com|Why red|"hasComments":true/);
  expect((await fetch(service.here(first.previewURL))).status).toBe(200);

  // Ada may delete a message that she could not rewrite. It is the parent of its thread, so the
  // reply goes too and no comment is left.
  await files.deleteComments(ada, marker, { id: 'first' });
  expect((await read()).versions[0]?.comments).toEqual([]);
  await projects.moveToTrashCan(ada, ada.company, id);
  await files.deleteProject(ada, ada.company, id, 's');
  // Paths of stored files contain the project's id, so an empty result shows that deleting for
  // good left no file behind.
  expect(service.inside.database.all('SELECT path FROM files WHERE instr(path, ?)', id)).toEqual([]);
});

/** Asks as a browser does, for which every name under "localhost" is this machine. */
const askAs = (host: string, path: string, headers = {}) =>
  new Promise<IncomingMessage>((resolve) => get(new URL(path, service.url), { headers: { host, ...headers } }, resolve));

// A lone frame is stretched over the page and keeps its own style after the added one. Other code
// follows the added style unchanged.
test.each([
  ['<iframe style="color: red"></iframe>', /style="position: absolute;.* color: red"/],
  ['<p>x</p><script>go()</script>', /<\/style><p>x<\/p><script>go\(\)<\/script>$/],
])('the embed %s has a status of its own, and a host that serves nothing else', async (embedCode, document) => {
  const { id } = await embeds.create(ada, 's', { title: 'Demo', embedCode, embedType: 'other', icon: '', origurl: '' });
  await embeds.updateStatus(editor, 's', { id, status: 'Approved' });
  const { embedURL, status } = await embeds.getDesignEmbed(reviewer, id);
  expect(status).toBe('Approved');
  // Without proof of a user there is no redirect. With it, the redirect is read instead of
  // followed, because its address holds the host and the ticket that are needed below.
  expect((await fetch(service.here(embedURL), { redirect: 'manual' })).headers.has('location')).toBe(false);
  const { headers } = await fetch(service.here(embedURL), { headers: proofOf(reviewer), redirect: 'manual' });
  const { host, pathname } = new URL(headers.get('location') ?? '');
  // The right ticket on the application's host, the right ticket on another embed's host, and a
  // file of the service on the embed's host. The ticket still works after these, so asking on a
  // wrong host does not use it up.
  const refusals = [
    askAs('localhost', pathname),
    askAs(host.replace(/^[^.]+/, 'embed-another'), pathname),
    askAs(host, `/files/embeds/${id}`),
  ];
  expect((await Promise.all(refusals)).map(({ statusCode }) => statusCode)).toEqual([404, 404, 403]);
  expect(await text(await askAs(host, pathname))).toMatch(document);
  expect((await askAs(host, pathname)).statusCode, 'a ticket holds once').toBe(404);
});

describe('code that somebody has written', () => {
  // Posts code as the given sender, who is nobody when the headers are empty. The answer's text is
  // the address where the code can be opened.
  const send = (sender: object, projectId = '', code = '<script>go()</script>') => {
    const headers = { 'Content-Type': 'application/json', ...sender };
    const address = new URL(`${embeddedCodePath}?projectId=${projectId}`, service.url);
    return fetch(address, { method: 'POST', headers, body: JSON.stringify({ code }) });
  };
  // The headers a browser sends when a page of the application loads a frame.
  const ours = { 'sec-fetch-dest': 'iframe', referer: 'http://app.localhost/' };

  // Only a frame within the application or its own site keeps an origin. The same code in a frame
  // of another site, or opened as a window, gets a sandbox without "allow-same-origin", and the
  // lookahead checks that the word appears nowhere after.
  test.each([
    ['a frame of the application', ours, /allow-scripts allow-same-origin allow-popups (?!allow-popups-to-escape)/],
    ['a frame for visitors', { 'sec-fetch-dest': 'iframe', 'sec-fetch-site': 'same-site' }, /allow-same-origin/],
    ['a frame of another site', { ...ours, referer: 'https://evil.test/' }, /^sandbox allow-scripts (?!.*allow-same-origin)/],
    ['a window of its own', { ...ours, 'sec-fetch-dest': 'document' }, /^sandbox allow-scripts (?!.*allow-same-origin)/],
  ])('has its origin where it belongs: %s', async (_place, headers, policy) => {
    const { host, pathname } = new URL(await (await send(proofOf(ada))).text());
    expect((await askAs(host, pathname, headers)).headers['content-security-policy']).toMatch(policy);
  });

  test('is taken from members and from visitors of a public board', async () => {
    // The result depends on how the service is set up: with a public address a stranger is
    // refused, while without one code is taken from anybody.
    expect((await send({})).status).toBe(publicAddress ? 403 : 200);
    const id = 'public-board';
    await projects.create(ada, { id, title: 'Open', projectType: 'uidrawing', drawingType: 'mindcove' });
    // The board exists now but is not shared, so naming it does not help a stranger yet.
    expect((await send({}, id)).status).toBe(publicAddress ? 403 : 200);
    // Shares the board directly in the database, with its own id as its public address.
    service.inside.database.run('UPDATE projects SET share = 1, publicURL = id WHERE id = ?', id);
    const { host, pathname } = new URL(await (await send({}, id)).text());
    const { headers } = await askAs(host, pathname, { 'sec-fetch-dest': 'document' });
    // With a public address, a visitor's code opened as a window gets a bare "sandbox", which
    // forbids scripts as well.
    expect(headers['content-security-policy']).toMatch(publicAddress ? /^sandbox$/ : /allow-scripts/);

    // As long as on the board itself, and that is what a stranger does not send for another.
    const long = 'é'.repeat(longestCode);
    // The letter takes two bytes in UTF-8, so a limit counted in bytes instead of characters would
    // refuse this code at half its length.
    const page = new URL(await (await send({}, id, long)).text());
    expect((await text(await askAs(page.host, page.pathname))).length).toBeGreaterThan(long.length);
    expect((await send({}, 'another-board', long)).status).toBe(413);
  });
});

// A missing file and a name that is not allowed both give 404. The encoded slash makes the last
// one a single name, which the pattern for names turns down.
test.each([
  ['cmaps/UniJIS-UCS2-H.bcmap', 200],
  ['wasm/openjpeg.wasm', 200],
  ['wasm/none.wasm', 404],
  ['wasm/..%2Fpackage.json', 404],
])('a PDF that needs %s gets %i', async (file, status) => {
  expect((await fetch(`${service.url}pdf/${file}`)).status).toBe(status);
});

const token = 'secret-token';
/**
 * Flattens a tree with each parent before its children: a with b and c below it becomes a, b, c.
 */
const all = (items: OutsideItem[]): OutsideItem[] => items.flatMap((item) => [item, ...all(item.children ?? [])]);

// "count" includes the single item at the top, so 3 means one with two below it. "kept" lists
// fields that the options must still have after a refresh.
describe.each([
  { tool: 'figma', data: { authToken: token, value: [{ id: '11' }] }, source: '11', count: 3, name: 'Dashboard', kept: { projectId: '1' } },
  { tool: 'notion', data: [{ token, name: 'Team' }], source: undefined, count: 3, name: 'Handbook', kept: { type: 'page' } },
  { tool: 'zeplin', data: { token }, source: '', count: 302, name: 'Screen0', kept: { importedType: 'project', qzParentId: 'Shop' } },
] as const)('$tool', ({ tool, data, source, count, name, kept }) => {
  const put = async (json: string, user = ada) => JSON.parse(await tools.putConfigurationData('c', tool, 's', json, user));
  const get = async (user = ada) => JSON.parse(await tools.getConfigurationData(tool, 's', user, '{}'));
  // An undefined source is replaced by the token as the service gives it back, while an empty
  // string is passed on as it is.
  const list = async () => tools.listItems(ada, 's', tool, source ?? JSON.parse((await get()).message)[0].token, 'project');
  // The tests below change the accepted token and the names of the items, so both are reset and
  // the token is stored again before each.
  beforeEach(async () => {
    Object.assign(outside.state, { token, suffix: '' });
    expect(await put(JSON.stringify(data))).toEqual({ status: 'success' });
  });

  test('a token stays with its owner, in the service and sealed', async () => {
    const { message } = await get();
    expect(message).not.toContain(token);
    // The owner can send back what was read, in its sealed form, and it is accepted. The same text
    // from another user is refused below.
    expect(await put(message)).toEqual({ status: 'success' });
    expect(await get(editor)).toEqual({ status: 'none' });
    expect((await put(message, editor)).message).toContain('does not accept this token');
    // Recent writes may still be only in SQLite's write-ahead log, so that file is searched too.
    for (const file of ['service.db', 'service.db-wal']) expect(readFileSync(join(service.data, file)).includes(token)).toBe(false);
    // The tool now accepts another token only. The list has to report this as a result and not as
    // an error.
    outside.state.token = 'another';
    expect(await list()).toEqual({ isTokenValid: false, items: [] });
  });

  test('an item is imported once, and refreshed by its creator only', async () => {
    const { items } = await list();
    expect([items.length, all(items).length]).toEqual([1, count]);
    const { options = '' } = all(items).find((item) => item.name === name) ?? {};
    // The same item twice in one call gives one project, and a later import by another member of
    // the workspace gives none.
    const imported = await tools.importItems(ada, 's', tool, [options, options]);
    expect(imported).toMatchObject([{ title: name, projectType: 'thirdpartyapp', category: tool }]);
    expect(await tools.importItems(editor, 's', tool, [options])).toEqual([]);
    // Renames the items on the tool's side, so that a refresh has something to bring.
    outside.state.suffix = ' 2';
    const id = imported[0]?.id ?? '';
    expect(await tools.refreshItem(editor, id)).toBeNull();
    const fresh = await tools.refreshItem(ada, id);
    expect([fresh?.title, JSON.parse(fresh?.options ?? '')]).toMatchObject([`${name} 2`, kept]);
  });
});

test('an outside record of any length comes with the rest of the selection, without what is too long', async () => {
  Object.assign(outside.state, { token, suffix: '' });
  await tools.putConfigurationData('c', 'zeplin', 's', JSON.stringify({ token }), ada);
  const { items } = await tools.listItems(ada, 's', 'zeplin', '', 'styleguide');
  // The name is too long and is cut to 199 characters and an ellipsis, 200 in all. The note is too
  // long as well, but is dropped whole, and the number stays.
  const long = { id: 'Given', importedType: 'styleguide', name: 'N'.repeat(10_000), note: 'a'.repeat(30_000), number: 8 };
  const given = [...items.map(({ options = '' }) => options), JSON.stringify(long)];
  const imported = await tools.importItems(ada, 's', 'zeplin', given);
  const title = `${'N'.repeat(199)}…`;
  expect(imported.map(({ title }) => title)).toEqual(['Colours', 'Told', title]);
  const kept = imported.map(({ options }) => JSON.parse(options));
  expect(kept[1]).toMatchObject({ id: 'Told', number: 7, thumbnail_url: 'http://localhost/Told.png' });
  expect(kept[1]).not.toHaveProperty('description');
  expect(kept[2]).toEqual({ id: 'Given', importedType: 'styleguide', name: title, number: 8 });
  // A refresh has to shorten the record just as the import did, or the two would differ.
  expect(JSON.parse((await tools.refreshItem(ada, imported[1]?.id ?? ''))?.options ?? '')).toEqual(kept[1]);
});
