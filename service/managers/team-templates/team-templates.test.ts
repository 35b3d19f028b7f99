/*
 * Runs the whole life of a team template against one service: Ada saves it from one project, a
 * teammate loads it into another and deletes it, and outsiders get nothing. The setup at the top
 * is shared by all tests and gives each user a different tie to Ada. The refusals run last and
 * expect an empty list, so they count on the first test having deleted its template.
 */
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { teamTemplatesPath } from '#contract/store.ts';
import type { TeamAnswers } from '#contract/team-templates.ts';
import { startTestService } from '../../startTestService.ts';

// Set before the service starts, so that the setting is there whenever it is read.
vi.stubEnv('QZ_STORE_ADMINISTRATORS', 'staff@example.com');
const service = await startTestService();
afterAll(() => service.close());
const [ada, mate, reviewer, guest, staff] = (await Promise.all(
  ['ada', 'mate', 'reviewer', 'guest', 'staff'].map((name) => service.signUp(`${name}@example.com`)),
)) as [UserRecord, UserRecord, UserRecord, UserRecord, UserRecord];

const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
for (const id of ['source', 'target'])
  await projects.create(ada, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
await projects.addCollaborator(ada, 'target', mate.username, 'Editor');
// The teammate can edit `target` but has no role in `source`, so what they see of the template
// comes from the team alone.
service.addToTeam(ada, mate);
// The guest may edit the very project that the template comes from, yet is not in the team. This
// shows that a role in a project doesn't open its team's templates.
await projects.addCollaborator(ada, 'source', guest.username, 'Editor');
await projects.addCollaborator(ada, 'source', reviewer.username, 'Reviewer');
const picture = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
  .png()
  .toBuffer();
await service.upload(ada, 'upload', { project: 'source', uid: 'logo', filename: 'logo.png' }, picture);
// The uid and the extension together make the id `brief.pdf`, by which the components below refer
// to this file.
await service.upload(ada, 'upload', { project: 'source', uid: 'brief', ext: 'pdf', filename: 'Brief' }, '%PDF-1.4\n%%EOF');

const uses = (name: string, id: string) =>
  `<component type="Any"><settings><property name="${name}" type="String">${id}</property></settings></component>`;
const data = `<library version="1.0">${uses('imageID', 'logo')}${uses('fileID', 'brief.pdf')}</library>`;
const template = { project: 'source', name: 'Kick-off', category: 'meetings', data, picture: picture.toString('base64') };

/** The fields always claim to be Ada's. */
async function post<Action extends keyof TeamAnswers>(user: UserRecord, action: Action, fields: object) {
  // The headers prove who `user` is while the body names Ada. If the service went by the body, the
  // outsiders would get her answers and the test would fail.
  const response = await fetch(new URL(teamTemplatesPath + action, service.inside.url), {
    method: 'POST',
    headers: { ...proofOf(user), 'Content-Type': 'application/json; charset=UTF-8' },
    body: JSON.stringify({ username: ada.username, password: user.password, company: ada.company, ...fields }),
  });
  return (await response.json()) as TeamAnswers[Action] & { error?: string };
}

const list = async (user: UserRecord, q = '') => (await post(user, 'list', { q, offset: 0, limit: 30 })).templates;
/**
 * A null project also sets the last argument, which asks for the template without giving its files
 * to a project.
 */
const load = (user: UserRecord, id: string, project: string | null) =>
  service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager', user).loadDBComponent(id, { id: project }, project === null);
const status = async (user: UserRecord, url = '') => (await fetch(url, { headers: proofOf(user) })).status;

test('a template reaches its team with its files, and nobody else', async () => {
  const { id } = await post(ada, 'save', template);
  // The search is in capitals and the name is not, so this also checks that case is ignored.
  const [row] = await list(mate, 'KICK');
  expect(row).toMatchObject({ id, name: 'Kick-off', type: 'meetings', modeType: 'ideamode', author: 'Ada Byron', mine: false });
  expect([await list(mate, 'other'), await status(mate, row?.thumbnailURL)]).toEqual([[], 200]);
  for (const outsider of [reviewer, guest, staff]) {
    // Outsiders get an empty list, null and 404, the same answers as if the template did not
    // exist.
    expect([await list(outsider), await load(outsider, id, null), await status(outsider, row?.thumbnailURL)]).toEqual([[], null, 404]);
    expect((await post(outsider, 'delete', { id })).error).toBeDefined();
  }

  // Loaded before the template is deleted, because the checks below show that the project's copies
  // outlive the template's folder.
  const { images = [] } = (await load(mate, id, 'target')) ?? {};
  expect(await post(mate, 'delete', { id })).toEqual({ id });
  expect([await list(ada), await status(ada, row?.thumbnailURL)]).toEqual([[], 404]);
  const library = await service.manager<QZ_ImageManager>('QZ_ImageManager', mate).list('', 'target');
  expect(library?.map(({ id, type }) => `${id} ${type}`).sort()).toEqual(['brief.pdf pdf', 'logo image']);
  // One address for the logo and one for the PDF, both still served to the teammate after the
  // deletion.
  expect(await Promise.all(images.map(({ url }) => status(mate, url)))).toEqual([200, 200]);
});

// Each case departs from a valid save in one respect, so the message can only come from that.
test.each([
  ['a reviewer', reviewer, {}, 'Your role in this project does not allow this.'],
  ['no components', ada, { data: '<library></library>' }, 'A template needs components.'],
  ['no picture', ada, { picture: 'AAAA' }, 'The picture of the template cannot be read.'],
])('saving is refused for %s', async (_case, user, changes, error) => {
  expect(await post(user, 'save', { ...template, ...changes })).toEqual({ error });
  // A refused save must leave no row behind.
  expect(await list(ada)).toEqual([]);
});
