/*
 * Tries the frame templates from outside, with HTTP requests to one running service and two
 * signed-up users, one of them staff. Small helpers send the requests with the proof of a user,
 * and the managers are called directly just to make projects and list images. The tests share the
 * service and its data, and their order matters: the second submits and publishes the spring fair,
 * and the third goes on to move it and add a version.
 */
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { frameTemplateFolder, frameTemplatesPath, type StaffAction, type StaffFields } from '#contract/frame-templates.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../../startTestService.ts';

// Stands before the start of the service, so that the value is in place whenever the service reads
// it. It makes the second user staff.
vi.stubEnv('QZ_STORE_ADMINISTRATORS', 'staff@example.com');
const service = await startTestService();
afterAll(() => service.close());
const [ada, staff] = (await Promise.all(['ada', 'staff'].map((name) => service.signUp(`${name}@example.com`)))) as [UserRecord, UserRecord];

async function get(user: UserRecord, path: string) {
  // The address of the service ends with a slash, so a leading one is taken off the path; paths
  // with and without it both work.
  const response = await fetch(service.url + path.replace(/^\//, ''), { headers: proofOf(user) });
  // An answer that is not JSON gives an undefined body instead of an error, so its status can
  // still be checked.
  return { status: response.status, body: await response.json().catch(() => undefined) };
}

async function curate<Action extends StaffAction>(user: UserRecord, action: Action, fields: StaffFields<Action>) {
  const headers = { ...proofOf(user), 'Content-Type': 'application/json; charset=UTF-8' };
  // The action comes last, so no field can replace it.
  const body = JSON.stringify({ ...fields, action });
  const response = await fetch(`${service.url}${frameTemplatesPath.slice(1)}/staff`, { method: 'POST', headers, body });
  return response.json();
}

const list = async (user: UserRecord, query: string): Promise<string[]> =>
  (await get(user, `${frameTemplatesPath}?${query}`)).body.cards.map(({ slug }: { slug: string }) => slug);

const entry = { frame: 'design', name: 'Spring fair', category: 'posts', group: 'Square', tags: 'market' } as const;
/**
 * A red picture, 100 by 140, with a blue band over its upper 40 rows. The submission cuts off just
 * that band with cropTop 40.
 */
const picture = await sharp({ create: { width: 100, height: 140, channels: 3, background: 'red' } })
  .composite([{ input: { create: { width: 100, height: 40, channels: 3, background: 'blue' } }, left: 0, top: 0 }])
  .png()
  .toBuffer();
/**
 * The address names the project first and the picture photo, as they are made below, but on
 * another host than the service.
 */
const page = {
  w: 1080,
  h: 1080,
  els: [{ id: 'a', type: 'image', src: 'https://old.example/app/lattico/company/x/projects/first/images/photo' }],
};

test('templates are found by size, words and category, page by page', async () => {
  // 540 by 540 has the proportions of the square posts of 1080, and that is enough for fits to be
  // true.
  const categories = await get(ada, `${frameTemplatesPath}/categories?frame=design&w=540&h=540`);
  expect(categories.body).toMatchObject({ categories: [{ id: 'posts' }, { id: 'slides' }, { id: 'posters' }], fits: true, staff: false });
  // 1280 by 720 and the slides of 1920 by 1080 are both 16 to 9; the proportions count, not the
  // size.
  const fitting = await list(ada, 'frame=design&shape=fits&w=1280&h=720');
  expect(fitting).toEqual(['first-slide', 'three-numbers']);
  // Without the shape filter other designs may follow, but the fitting ones still come first.
  expect((await list(ada, 'frame=design&w=1280&h=720')).slice(0, 2)).toEqual(fitting);
  // The plus is a space. Both words must be found, in whatever case: the poster has them in its
  // name and tags.
  expect(await list(ada, 'frame=design&q=market+STREET')).toEqual(['flea-market']);
  const first = await get(ada, `${frameTemplatesPath}?frame=wireframe&limit=4`);
  // Four and two make the six starting wireframes, so adding one changes this count.
  const rest = await list(ada, `frame=wireframe&limit=4&cursor=${first.body.next}`);
  expect([first.body.cards.length, rest.length]).toEqual([4, 2]);
});

test('what staff submit is theirs alone until it is published, and brings its pictures into a project', async () => {
  // The project of the staff holds the picture that the template refers to; Ada's is the one that
  // receives it.
  for (const [user, id] of [
    [staff, 'first'],
    [ada, 'second'],
  ] as const) {
    const project = { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe', data: '' } as const;
    await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).create(user, project);
  }
  await service.upload(staff, 'upload', { project: 'first', uid: 'photo', filename: 'photo.png' }, picture);
  const submission = { ...entry, page, w: 1080, h: 1080, picture: picture.toString('base64'), cropTop: 40 };
  expect(await curate(ada, 'submit', submission)).toEqual({ error: 'Only the staff of the store may do this.' });
  // The slug is made from the name, Spring fair.
  expect(await curate(staff, 'submit', submission)).toEqual({ slug: 'spring-fair' });

  const document = `files/${frameTemplateFolder('design')}posts/spring-fair/v1/template.json`;
  // Before it is published, the template is missing from Ada's list and its document answers 404,
  // even at the right address.
  expect([await list(ada, 'frame=design&q=spring'), (await get(ada, document)).status]).toEqual([[], 404]);
  expect(await list(staff, 'frame=design&q=spring')).toEqual(['spring-fair']);
  await curate(staff, 'status', { frame: 'design', slug: 'spring-fair', status: 'published' });
  expect((await get(ada, document)).body.page.els).toEqual(page.els);
  const thumb = await fetch(`${service.url}files/${frameTemplateFolder('design')}posts/spring-fair/v1/thumb.webp`, {
    headers: proofOf(ada),
  });
  // 140 rows less the 40 cut off leave a square of 100.
  expect(await sharp(await thumb.arrayBuffer()).metadata()).toMatchObject({ width: 100, height: 100 });

  const fields = { project: 'second', frame: 'design', slug: 'spring-fair', v: '1' };
  await fetch(`${service.url}${frameTemplatesPath.slice(1)}/pictures`, {
    method: 'POST',
    headers: proofOf(ada),
    body: new URLSearchParams(fields),
  });
  const images = await service.manager<QZ_ImageManager>('QZ_ImageManager', ada).list(ada.company, 'second');
  expect(images?.map(({ id }) => id)).toEqual(['photo']);
});

test('staff give a template another place, and its next version keeps the first for who has it open', async () => {
  // No category fairs exists yet. The edit makes it from the id and categoryName, and it is then
  // the last in the list.
  const moved = { ...entry, slug: 'spring-fair', category: 'fairs', categoryName: 'Fairs', group: 'Big' };
  await curate(staff, 'edit', moved);
  expect(await curate(staff, 'get', { frame: 'design', slug: 'spring-fair' })).toMatchObject({
    template: { category: 'fairs', group: 'Big' },
  });
  const { categories } = await curate(staff, 'categories', { frame: 'design' });
  expect(categories.at(-1)).toEqual({ id: 'fairs', name: 'Fairs', groups: ['Big'] });
  // No slug is sent. The same name leads to the same slug, so this becomes version 2 and not a
  // second template.
  const next = { ...entry, category: 'fairs', page: { ...page, els: [] }, w: 1080, h: 1350, picture: picture.toString('base64') };
  expect(await curate(staff, 'submit', next)).toEqual({ slug: 'spring-fair' });
  // Ada sees version 2 without another change of status, so the template has stayed published.
  const [card] = (await get(ada, `${frameTemplatesPath}?frame=design&category=fairs`)).body.cards;
  expect(card).toMatchObject({ v: 2, size: [1080, 1350] });
  const read = async (place: string) =>
    (await get(ada, `files/${frameTemplateFolder('design')}${place}/template.json`)).body.page.els.length;
  // The first version still has its one element under the old category, and the second has none
  // under the new.
  expect([await read('posts/spring-fair/v1'), await read('fairs/spring-fair/v2')]).toEqual([1, 0]);
});
