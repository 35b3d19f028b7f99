/*
 * Uploads files over HTTP and reads them back at their public addresses, all against one service
 * with one project that the tests share. Uploads go through the user's credential, reads are plain
 * fetches without one. The tests follow a file from its form fields to its address, a page's
 * picture to the project and its copy, and the cases that are refused.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { QZ_ProjectManager } from '../contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '../contract/records/UserRecord.ts';
import { startTestService } from './startTestService.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let projects: QZ_ProjectManager;
let ada: UserRecord;

beforeAll(async () => {
  service = await startTestService();
  projects = service.manager('QZ_ProjectManager');
  ada = await service.signUp('ada@example.com');
  await projects.create(ada, { id: 'p1', title: 'Pictures', projectType: 'uidrawing', drawingType: 'wireframe' });
});
afterAll(() => service.close());

/**
 * The user comes last so that most calls can leave it out and upload as ada.
 */
const upload = (path: string, fields: Record<string, string>, content = 'picture', user = ada) =>
  service.upload(user, path, fields, content);

const readFile = async (path: string) => {
  const response = await fetch(`${service.url}files/app/lattico/company/${ada.company}/projects/p1/${path}`);
  return [response.status, response.headers.get('content-type'), await response.text()];
};

test('an uploaded file is read at the address that pages form', async () => {
  expect(await upload('upload', { project: 'p1', uid: 'i1' })).toEqual([200, 'success']);
  expect(await upload('upload', { project: 'p1', uid: 'i2', mime: 'image/svg+xml' }, '<svg/>')).toEqual([200, 'success']);
  expect(await upload('attach', { projectid: 'p1', pageid: 'one', feedbackid: 'f1', ext: 'png' })).toEqual([200, 'success']);
  const picture = [200, 'text/plain', 'picture'];
  expect(await readFile('images/i1')).toEqual(picture);
  // The thumbnail address gives the very bytes that were uploaded, as does the one for feedback
  // below.
  expect(await readFile('images/thumbnails/i1')).toEqual(picture);
  // The type given at the upload decides the ending of the address: i2 was sent as image/svg+xml
  // and is read as i2.svg.
  expect(await readFile('images/i2.svg')).toEqual([200, 'image/svg+xml', '<svg/>']);
  expect(await readFile('pages/one/feedback/thumbnail/f1.png')).toEqual(picture);
  expect(await readFile('images/i3')).toEqual([404, expect.anything(), expect.anything()]);
});

test('the first page with a picture gives the project its picture, and a copy has its own', async () => {
  await projects.savePage(ada, { projectid: 'p1', eid: 'one', name: 'One', data: '' });
  // The uid is the eid of the page saved just before, which ties the picture to that page.
  await upload('upload', { project: 'p1', uid: 'one', pagepicture: 'true' });
  const { thumbnailURL } = await projects.getProjectInfoData(ada, ada.company, 'p1');
  expect(await (await fetch(thumbnailURL)).text()).toBe('picture');

  await projects.duplicateSharedProject(ada, ada.company, { id: 'p1' }, ada.username);
  // A length of 1 and the search text leave just the copy to look at, not the original.
  const [copy] = await projects.listDefaultProjects(ada, 0, 1, 'Copy of');
  // The address must hold the copy's own id; one that still pointed to p1 would show the same
  // picture and pass the fetch below.
  expect(copy).toMatchObject({ title: 'Copy of Pictures', thumbnailURL: expect.stringContaining(copy?.id ?? 'none') });
  expect(await (await fetch(copy?.thumbnailURL ?? '')).text()).toBe('picture');
});

test('an upload needs a credential, a right and plain ids', async () => {
  // Bert has a valid account but was never added to p1, so this tests the right and not the
  // credential.
  const bert = await service.signUp('bert@example.com');
  expect(await upload('upload', { project: 'p1', uid: 'i9' }, 'picture', bert)).toEqual([422, 'You have no access to this project.']);
  expect(await upload('upload', { project: 'p1', uid: '../../../secret' })).toEqual([422, expect.stringContaining('(uid)')]);
  // The slashes are encoded because fetch would resolve a plain ../ itself, and the service would
  // never see it.
  expect((await fetch(`${service.url}files/..%2f..%2fservice.db`)).status).toBe(404);
});
