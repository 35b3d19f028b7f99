import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type SavedNews, type VisitorEvents, visitorsPath } from '#contract/rooms/visitors.ts';
import { startTestService } from '../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const ada = await service.signUp('ada@example.com');

const settings = { urlview: 'page', key: 'secret', enableExport: true, enableComments: true, enableDocs: true };

/** Tells whether a visitor of this project, or workspace, is let in. */
async function visit(project: unknown, space?: string) {
  const address = new URL(visitorsPath, service.url).href;
  const socket: Socket<VisitorEvents> = io(address, {
    auth: { project, space },
    transports: ['websocket'],
    forceNew: true,
    reconnection: false,
  });
  onTestFinished(() => void socket.disconnect());
  const heard: SavedNews[] = [];
  socket.on('updatemsg', (_name, news) => heard.push(news));
  const answer = await new Promise((resolve) => {
    socket.on('connect', () => resolve('welcome'));
    socket.on('connect_error', ({ message }) => resolve(message));
  });
  return { socket, heard, answer };
}

test('a visitor hears what is saved while the link is there; without a link, or without its key, nobody does', async () => {
  const save = (id: string) =>
    projects.savePage(ada, { projectid: id, eid: 'page', name: 'Page', data: '<component type="Page"></component>' });
  for (const id of ['open', 'locked', 'own'])
    await projects.create(ada, { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe' });
  for (const id of ['open', 'locked']) await projects.updateProjectPublic(ada, { id, share: true }, null);
  await projects.savePublicLink(ada, 'locked', { ...settings, slug: 'locked' });
  for (const id of ['own', 'locked', '', { open: true }]) expect((await visit(id)).answer).toBe('auth_invalid');

  const { socket, heard, answer } = await visit('open');
  expect(answer).toBe('welcome');
  await save('own');
  await save('open');
  await expect.poll(() => heard).toEqual([{ cmd: 'savePage', eid: 'page' }]);
  await projects.updateProjectPublic(ada, { id: 'open', share: false }, null);
  await expect.poll(() => socket.connected).toBe(false);
  await save('open');
  expect(heard).toHaveLength(1);
});

const ends: [string, (id: string) => Promise<unknown>][] = [
  ['is withdrawn with others', (id) => projects.updateMultipleProjectPublic(ada, [{ id, share: false }], '', '')],
  ['is removed', (id) => projects.removePublicURL(ada, '', { id })],
  ['gets a key', (id) => projects.savePublicLink(ada, id, { ...settings, slug: id })],
  ['leads to what is put into the trash', (id) => projects.moveToTrashCan(ada, '', id)],
];

test.each(ends)('the line of a visitor ends at once where the link %s', async (_name, end) => {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.updateProjectPublic(ada, { id, share: true }, null);
  const { socket, answer } = await visit(id);
  expect(answer).toBe('welcome');
  await end(id);
  await expect.poll(() => socket.connected).toBe(false);
});

test('who looks at a public workspace hears that its link is closed, or that it lies in the trash', async () => {
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  await spaces.create(ada.company, { id: 'space', title: 'Space' }, ada);
  expect((await visit(undefined, 'our-team')).answer).toBe('auth_invalid');
  const share = (isShared: boolean) => spaces.updatePublic(ada, 'space', 'our-team', isShared, '');
  for (const end of [() => share(false), () => spaces.deleteAtelion(ada, 'space', '')]) {
    await share(true);
    const { socket, answer } = await visit(undefined, 'our-team');
    expect(answer).toBe('welcome');
    await end();
    await expect.poll(() => socket.connected).toBe(false);
  }
});
