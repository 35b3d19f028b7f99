/*
 * Runs exports against a started service over its calls and addresses, then unpacks the archives
 * to see what is in them. All tests share one service, two users and the projects `p1` and `p2`,
 * and they depend on their order: the first expects the page `kept` as it was saved here, and the
 * last changes it and opens a public link to `p1`.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ExportManager } from '#contract/managers/QZ_ExportManager.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { teamPackEnding } from '#contract/store.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
const [ada, eve] = [await service.signUp('ada@example.com'), await service.signUp('eve@example.com')];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
await projects.create(ada, { id: 'p1', title: 'Shop', projectType: 'uidrawing', drawingType: 'wireframe' });
await projects.create(ada, { id: 'p2', title: 'Other', projectType: 'uidrawing', drawingType: 'wireframe' });
// Both pages are saved and one is deleted afterwards, so the archive has something to leave out.
for (const eid of ['kept', 'gone'])
  await projects.savePage(ada, { projectid: 'p1', eid, name: eid, data: `<component>${eid}</component>` });
await projects.deletePage(ada, { projectid: 'p1', eid: 'gone', name: 'gone' });

/**
 * A key is accepted once, so each export that should succeed needs a new one.
 */
const newKey = () => `app/lattico/fileexport/q${crypto.randomUUID()}.wire`;
/**
 * Without a user the manager calls as a visitor; the empty record only fills the place of the
 * argument.
 */
const exportAs = (user: UserRecord | undefined, key: string, id = 'p1') =>
  service.manager<QZ_ExportManager>('QZ_ExportManager', user).exportAsWire('Shop', key, 'File', { id }, user ?? ({} as UserRecord));
const read = (user: UserRecord | undefined, key: string) => fetch(`${service.url}files/${key}`, { headers: proofOf(user) });

afterAll(() => service.close());

test('a project file has the pages that are not deleted, and is only for who asked for it', async () => {
  const key = newKey();
  expect(await exportAs(ada, key)).toBe('success');
  // The same key with another project is refused, and the pages read below show that the archive
  // of `p1` is still the one stored.
  expect(await exportAs(ada, key, 'p2')).toBe('fail');
  // Neither the stored archive nor the refused one may leave its received file behind.
  expect(readdirSync(join(service.data, 'files', '.incoming'))).toEqual([]);
  const files = unzipSync(new Uint8Array(await (await read(ada, key)).arrayBuffer()));
  expect(Object.keys(files)).toEqual(['p1/project.xml', 'p1/category.xml', 'p1/images.xml', 'p1/pages/kept.xml']);
  expect(strFromU8(files['p1/pages/kept.xml'] as Uint8Array)).toBe('<component>kept</component>');
  // Another user and a visitor both get 404, not a refusal that would tell them the file exists.
  expect([(await read(eve, key)).status, (await read(undefined, key)).status]).toEqual([404, 404]);
});

test('a project file has the recordings of the comments on its pages, which a link may keep back', async () => {
  const id = 'said';
  await projects.create(ada, { id, title: 'Said', projectType: 'uidrawing', drawingType: 'mindcove' });
  const sound = Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1');
  // Two recordings are uploaded, but the comment on the page names only `shown`. The archive must
  // therefore leave out `gone`.
  for (const commentid of ['shown', 'gone'])
    await service.upload(ada, 'media-upload', { projectid: id, pageid: 'b', cid: commentid, commentid, type: 'audio' }, sound);
  const property = writeProperty('commentJson', JSON.stringify({ cid: 'p', comments: [{ id: 'shown', duration: 2 }] }));
  const pin = `<component type="QZ_AudioCommentComp" eid="p" cid="p"><settings>${property}</settings></component>`;
  const data = `<component type="Page"><settings></settings><children>${pin}</children></component>`;
  await projects.savePage(ada, { projectid: id, eid: 'b', name: 'b', data });
  // Takes a new key on each call and returns only the names under `images/`, so the other files of
  // the archive do not matter to the comparisons.
  const recordingsFor = async (user?: UserRecord) => {
    const key = newKey();
    await exportAs(user, key, id);
    const files = unzipSync(new Uint8Array(await (await read(user, key)).arrayBuffer()));
    return Object.keys(files).filter((name) => name.includes('/images/'));
  };
  expect(await recordingsFor(ada)).toEqual([`${id}/images/shown-audio.webm`]);
  const link = { slug: 'said-here', urlview: 'page', key: '', enableExport: true, enableComments: false, enableDocs: true } as const;
  await projects.savePublicLink(ada, id, link);
  // The link allows exports but not comments, so the visitor's archive is made without the
  // recording.
  expect(await recordingsFor()).toEqual([]);
  // Pretends that the pages take 2 ** 40 bytes, far more than an eighth of the heap, which is the
  // limit for visitors. Ada's export still succeeds below because members are not measured.
  const size = vi.spyOn(service.inside.pages, 'sizeOfShown').mockReturnValue(2 ** 40);
  // Restores the real method even when an expectation fails, so later exports by visitors are
  // measured properly.
  onTestFinished(() => size.mockRestore());
  await expect(recordingsFor()).rejects.toThrow('This project is too large to be exported by visitors.');
  expect(await recordingsFor(ada)).toHaveLength(1);
});

test('a visitor gets the pictures that show, and neither the rest of the library nor the assistants of the team', async () => {
  const id = 'library';
  const persona =
    '<sidebar-conceptbuilders><cb cid="p" systemprompt="Be strict" owneruserid="ada@example.com"></cb></sidebar-conceptbuilders>';
  const data = `<qzproject><page eid="a" pageName="A"></page>${persona}</qzproject>`;
  await projects.create(ada, { id, title: 'Library', projectType: 'uidrawing', drawingType: 'wireframe', data });
  const picture = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=', 'base64');
  // Three of the four pictures are used, each in another way: `placed` as an image property,
  // `framed` inside encoded design data and `written` in the document. Nothing refers to
  // `salaries`.
  for (const uid of ['placed', 'framed', 'written', 'salaries'])
    await service.upload(ada, 'upload', { project: id, uid, filename: `${uid}.gif` }, picture);
  const page = `<component><settings><property name="imageID">placed</property><property name="designData">%7B%22image%22%3A%22framed%22%7D</property></settings></component>`;
  await projects.savePage(ada, { projectid: id, eid: 'a', name: 'A', data: page });
  await projects.saveDocs(ada, id, { compressedData: gzipSync('<img src="images/written">').toString('base64') });
  const link = { slug: 'our-library', urlview: 'page', key: '', enableExport: true, enableComments: false, enableDocs: true } as const;
  await projects.savePublicLink(ada, id, link);
  const filesFor = async (user?: UserRecord) => {
    const key = newKey();
    await exportAs(user, key, id);
    const files = unzipSync(new Uint8Array(await (await read(user, key)).arrayBuffer()));
    const textOf = (name: string) => strFromU8(files[`${id}/${name}`] as Uint8Array);
    // Names that are no picture give an empty list, which `flatMap` drops. Both lists are sorted
    // because the order in the archive is not what is tested.
    const pictures = Object.keys(files).flatMap((name) => /\/images\/(\w+)$/.exec(name)?.[1] ?? []);
    return {
      pictures: pictures.sort(),
      names: textOf('images.xml')
        .match(/\w+\.gif/g)
        ?.sort(),
      data: textOf('project.xml'),
    };
  };
  const shown = ['framed', 'placed', 'written'];
  // The visitor's data must be Ada's without this one element, so the test also notices when
  // anything else is lost.
  const withoutPersona = data.replace(persona, '');
  expect(await filesFor()).toEqual({ pictures: shown, names: shown.map((name) => `${name}.gif`), data: withoutPersona });
  // Ada gets the unused picture and the assistants too. Her `names` are not compared.
  expect(await filesFor(ada)).toMatchObject({ pictures: ['framed', 'placed', 'salaries', 'written'], data });
  const visitor = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  // The assistants must be missing when a visitor opens the project too, not only from an archive.
  expect((await visitor.getProjectInfoData('', id)).data).toBe(withoutPersona);
});

test('a Reviewer copies the project or takes its pages, reads revisions and the activity only once the owner allows it', async () => {
  const id = 'p2';
  await projects.addCollaborator(ada, id, eve.username, 'Reviewer');
  const hers = service.manager<QZ_ProjectManager>('QZ_ProjectManager', eve);
  const newPack = () => ({ id: `${crypto.randomUUID()}${teamPackEnding}`, name: 'Mine', clientid: eve.company });
  // Functions rather than promises, because each attempt runs twice: first it must be refused,
  // then it must succeed. Keys and pack ids are made inside them, so the second run does not meet
  // those of the first.
  const attempts = [
    () => exportAs(eve, newKey(), id),
    () => hers.duplicate(eve, eve.company, { id }, crypto.randomUUID()),
    () => hers.duplicateSharedProject(eve, ada.company, { id }, eve.username),
    () => service.manager<QZ_PackManager>('QZ_PackManager', eve).cloneUIPack(eve, { id }, newPack()),
    () => hers.getPageData(eve, id, '', 'p', false, 'revision'),
    () => hers.listProjectActivity(eve, '', id, 10, 0, '', 'all'),
    () => hers.getProjectCollaborators(eve, { id }),
  ];
  for (const attempt of attempts) await expect(attempt()).rejects.toThrow('You may not');
  const all = { canExportData: true, canPreviewRevision: true, canViewLog: true, canViewMembers: true };
  // The role stays Reviewer and only the rights change, so the second run shows that these rights
  // alone make the difference.
  await projects.updateCollaborator(ada, id, eve.username, 'Reviewer', all);
  for (const attempt of attempts) await attempt();
  // The call passes no rights this time: an Editor may export without them.
  await projects.updateCollaborator(ada, id, eve.username, 'Editor');
  expect(await exportAs(eve, newKey(), id)).toBe('success');
  // Takes eve out again, so that `p2` is left without the collaborator this test added.
  await projects.removeCollaborator(ada, id, eve.username);
});

// The first key is in the right folder but has another kind of name, the second points into the
// images of a project. Both are refused although Ada may export `p1`.
test.each(['app/lattico/fileexport/first_2x.png', `app/lattico/company/c/projects/p2/images/${crypto.randomUUID()}.png`])(
  'no job writes to %s',
  (key) => expect(exportAs(ada, key)).rejects.toThrow('cannot understand'),
);

test('what a visitor has exported is there as long as the link allows exports', async () => {
  const link = { slug: 'open-shop', urlview: 'page', key: '', enableExport: true, enableComments: true, enableDocs: true } as const;
  const key = newKey();
  await projects.savePublicLink(ada, 'p1', link);
  await exportAs(undefined, key);
  expect((await read(undefined, key)).status).toBe(200);
  // However often it is asked for, it lies on the disk once, until the project changes.
  const contents = () => readdirSync(join(service.data, 'files/contents')).length;
  // Counted after the first export, so its archive is already included. Ten more under new keys,
  // asked for at once, must then add no content at all.
  const before = contents();
  await Promise.all(Array.from({ length: 10 }, () => exportAs(undefined, newKey())));
  expect(contents()).toBe(before);
  // A changed page gives the entries another digest, so the next visitor gets a new archive
  // instead of a copy of the old one.
  await projects.savePage(ada, { projectid: 'p1', eid: 'kept', name: 'kept', data: '<component>changed</component>' });
  const changed = newKey();
  await exportAs(undefined, changed);
  const files = unzipSync(new Uint8Array(await (await read(undefined, changed)).arrayBuffer()));
  expect(strFromU8(files['p1/pages/kept.xml'] as Uint8Array)).toBe('<component>changed</component>');
  await projects.savePublicLink(ada, 'p1', { ...link, enableExport: false });
  // The link is looked up at each download, so turning exports off also closes the archive that
  // was made while they were allowed.
  expect((await read(undefined, key)).status).toBe(404);
  await expect(exportAs(undefined, newKey())).rejects.toThrow('does not allow');
});
