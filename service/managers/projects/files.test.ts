import { readdirSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { callPath, proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const [ada, bert] = [await service.signUp('ada@example.com'), await service.signUp('bert@example.com')];
await projects.create(ada, { id: 'p1', title: 'Pictures', projectType: 'uidrawing', drawingType: 'wireframe' });
await projects.addCollaborator(ada, 'p1', bert.username, 'Reviewer');

const picture = 'GIF89a picture';
const success = [200, 'success'];
const upload = (fields: Record<string, string>, content = picture) => service.upload(ada, 'upload', { project: 'p1', ...fields }, content);
const attach = (user: UserRecord, feedbackid: string) =>
  service.upload(user, 'attach', { projectid: 'p1', pageid: 'one', feedbackid, ext: 'gif' }, picture);

const folder = `${service.url}files/app/lattico/company/${ada.company}/projects/p1/`;
async function read(path: string, headers = proofOf(ada)) {
  const response = await fetch(new URL(service.here(path), folder), { headers });
  return [response.status, response.headers.get('content-type'), await response.text()];
}

test('an uploaded file is read at the address that pages form, as what it is', async () => {
  const vector = '<?xml version="1.0"?>\n<!-- a <b> -->\n<svg/>';
  expect(await upload({ uid: 'i1', mime: 'image/png' })).toEqual(success);
  expect(await upload({ uid: 'i2' }, vector)).toEqual(success);
  expect(await upload({ uid: 'i3', mime: 'text/html' }, '<script></script>')).toEqual(success);
  expect(await attach(ada, 'f1')).toEqual(success);
  for (const path of ['images/i1', 'images/thumbnails/i1', 'pages/one/feedback/thumbnail/f1.gif'])
    expect(await read(path)).toEqual([200, 'image/gif', picture]);
  expect(await read('images/i2.svg')).toEqual([200, 'image/svg+xml', vector]);
  expect(await read('images/i3')).toEqual([200, 'text/plain', '<script></script>']);
  for (const path of ['images/i4', '..%2f..%2f..%2fservice.db']) expect((await read(path))[0]).toBe(404);
});

test('the first page with a picture gives the project its picture, and a copy has its own', async () => {
  await projects.savePage(ada, { projectid: 'p1', eid: 'one', name: 'One', data: '' });
  await upload({ uid: 'one', pagepicture: 'true' });
  await projects.duplicateSharedProject(ada, ada.company, { id: 'p1' }, ada.username);
  const both = await projects.listDefaultProjects(ada, 0, 2, 'Pictures');
  expect(both).toHaveLength(2);
  for (const { id, thumbnailURL } of both) {
    expect(thumbnailURL).toContain(id);
    expect((await read(thumbnailURL))[2]).toBe(picture);
  }
});

test('an upload that is refused or broken off leaves nothing behind', async () => {
  const refused: [Record<string, string>, string, string][] = [
    [{ uid: '../../../secret' }, picture, '(uid)'],
    [{ uid: 'empty' }, '', 'invalid'],
    [{ uid: 'false', mime: 'image/png' }, '<html>', 'invalid'],
    [{ uid: 'one', pagepicture: 'true' }, 'no picture', 'invalid'],
  ];
  for (const [fields, content, words] of refused) expect(await upload(fields, content)).toEqual([422, expect.stringContaining(words)]);

  const incoming = () => readdirSync(join(service.data, 'files/.incoming'));
  const line = connect(Number(new URL(service.url).port), '127.0.0.1');
  const head = ['POST /upload HTTP/1.1', 'Host: localhost', `Authorization: ${proofOf(ada).Authorization}`, 'Content-Length: 9000000'];
  const part = ['--b', 'Content-Disposition: form-data; name="fileToUpload"; filename="a"', '', picture.repeat(1000)];
  line.write([...head, 'Content-Type: multipart/form-data; boundary=b', '', ...part].join('\r\n'));
  // The part that has come is on the disk already.
  await expect.poll(incoming).toHaveLength(1);
  line.destroy();
  await expect.poll(incoming).toEqual([]);
});

test('an attachment is replaced only by who attached it', async () => {
  expect([await attach(ada, 'hers'), await attach(bert, 'his'), await attach(bert, 'his')]).toEqual([success, success, success]);
  expect(await attach(bert, 'hers')).toEqual([422, 'This attachment belongs to somebody else.']);
});

test.each([
  ['bytes=0-2', 206, 'GIF'],
  ['bytes=7-', 206, 'picture'],
  ['bytes=-4', 206, 'ture'],
  ['bytes=10-999', 206, 'ture'],
  ['bytes=14-', 416, ''],
  ['bytes=0-1,4-5', 200, picture],
])('the range %s is answered with %i', async (range, status, content) => {
  await upload({ uid: 'ranged' });
  const [answered, , text] = await read('images/ranged', { ...proofOf(ada), range });
  expect([answered, text]).toEqual([status, content]);
});

test('the cookie that a call leaves reads files while the right to them lasts, and does nothing else', async () => {
  await upload({ uid: 'seen' });
  const answer = await fetch(service.url + callPath('QZ_Any', 'call'), { method: 'POST', headers: proofOf(bert) });
  const [cookie = ''] = answer.headers.get('set-cookie')?.split(';') ?? [];
  expect(cookie).not.toContain(bert.password);
  const shown = { cookie, referer: 'http://app.localhost/' };
  expect(await read('images/seen', shown)).toEqual([200, 'image/gif', picture]);
  for (const page of [{ referer: '' }, { referer: 'http://embed-1.localhost/' }, { referer: 'https://app.localhost.example.com/' }])
    expect((await read('images/seen', { cookie, ...page }))[2]).toBe('Please sign in again.');
  expect(await (await fetch(`${service.url}attach`, { method: 'POST', headers: { cookie } })).text()).toBe('Please sign in again.');
  await service.changeRights('DELETE FROM projectMembers WHERE userid = ?', bert.username);
  expect((await read('images/seen', shown))[2]).toBe('You have no access to this project.');
  service.inside.accounts.signOut(bert);
  expect((await read('images/seen', shown))[2]).toBe('Please sign in again.');
});
