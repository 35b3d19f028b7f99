/*
 * Follows pictures, fonts, recordings and click tracks as components are copied between projects
 * and local files, started from a template or imported. `decorate` and `write` fill a page,
 * `copyAll` and `paste` carry it over as a string, and `shown` or `kept` reads what arrived. The
 * string only names its files, so the tests wait until the application has read their contents
 * before they close the source. Results are polled, because files arrive after the components that
 * show them.
 */
import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { writeProperty } from '#contract/saved-property.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import { glimpse } from './harness/glimpse.ts';
import { openFile, openNewFile } from './harness/open-file.ts';
import { openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * Serves as the path to upload from and as the name that the text refers to, so both have to stay
 * the same.
 */
const font = 'lora-latin-400-normal.woff2';
const text = `<latticocopy><component type="QZ_Text" eid="t" cid="t" x="20" y="20" w="90" h="30"><settings><property name="fontType" type="String">${font}</property></settings></component></latticocopy>`;

/** Puts a picture, alone and on the marker of a map, and a text in an uploaded font on the open page. */
async function decorate(editor: Page): Promise<void> {
  // An input of the page is the way to hand it real files from disk, since `evaluate` passes only
  // values that can be serialised.
  await editor.evaluate(() =>
    document.body.append(Object.assign(document.createElement('input'), { type: 'file', multiple: true, id: 'given' })),
  );
  // The order counts: the picture comes first and the font second, as they are taken apart below.
  await editor
    .locator('#given')
    .setInputFiles(['service/managers/frame-templates/content/pictures/landing-page.webp', `node_modules/@fontsource/lora/files/${font}`]);
  await editor.evaluate(async (text) => {
    const [picture, face] = document.querySelector<HTMLInputElement>('#given')?.files ?? [];
    const { editorController: editor } = qz_main;
    // The font is uploaded before the text that names it is added.
    await (await editor?.use('fontController'))?.upload(face as File);
    // The result holds one entry for each file given; its first is awaited to learn the id under
    // which the picture is stored.
    const stored = await (await editor?.use('imageController'))?.addFiles([picture as File])[0];
    const image = `<component type="QZ_ImageComp" eid="i" cid="i" x="20" y="80" w="320" h="200"><settings><property name="imageID" type="String">${stored?.image.id}</property></settings></component>`;
    // The marker uses the id of the same picture, so one stored file is drawn in two places. That
    // is where `stored: 1` beside two widths of 480 comes from.
    const plan = JSON.stringify({ shapes: [{ id: 'a', type: 'marker', coordinates: [4, 52], icon: stored?.image.id, iconType: 'image' }] });
    const map = `<component type="QZ_StrategyMap_ID" eid="m" cid="m" x="20" y="300" w="320" h="200"><settings><property name="strategyData" type="String">${plan}</property></settings></component>`;
    // In the replacement `$&` stands for the closing tag that was matched, so the picture and the
    // map land just before it and all three components are added in one go.
    await editor?.addDBComponent(text.replace('</latticocopy>', `${image}${map}$&`), 20, 20);
    await editor?.saveProject();
  }, text);
}

/** Leaves a document and a markdown on the page, which show the picture of its library. */
const write = (editor: Page) =>
  editor.evaluate(async () => {
    const { editorController: editor } = qz_main;
    // Takes the first file of the library, so `decorate` must have run on this page before.
    const id = (await editor?.store?.files.list())?.[0]?.id;
    const written = (name: string, property: string, text: string, y: number) =>
      `<component type="${name}" eid="${property}" cid="${property}" x="20" y="${y}" w="320" h="200"><settings><property name="${property}" type="String">${text}</property></settings></component>`;
    // A document holds its text as a Quill delta in JSON, in which the picture is an insert that
    // names the library id.
    const ops = JSON.stringify({ ops: [{ insert: { image: { url: id } } }, { insert: '\n' }] });
    // The delta is a string inside another JSON, and its quotes are escaped as entities for the
    // property in the XML.
    const document = JSON.stringify({ blocks: [{ quilljs_editor: ops }] }).replaceAll('"', '&quot;');
    // Markdown names the same id as the address of its picture. Each of the two components thus
    // shows the picture once.
    const texts = written('QZ_Document_ID', 'doctext', document, 20) + written('QZ_Markdown2_ID', 'markdowntext', `![A bill](${id})`, 300);
    // The list is spread into a new array first, so removing components cannot upset the loop over
    // them. The library keeps its picture although nothing on the page shows it for a moment.
    for (const { eid } of [...(editor?.page?.childComponents.data ?? [])]) editor?.page?.removeComponent(eid);
    await editor?.addDBComponent(`<latticocopy>${texts}</latticocopy>`, 20, 20);
  });

/**
 * Selects what lies directly on the page, copies it and returns the text of the copy, or an empty
 * string if there is none.
 */
const copyAll = (editor: Page) =>
  editor.evaluate(() => {
    const { editorController: editor } = qz_main;
    editor?.selectItems([...(editor.page?.childComponents.data ?? [])]);
    editor?.editManager.copyComponent();
    return editor?.editManager.copied ?? '';
  });

const paste = (editor: Page, copy: string) =>
  editor.evaluate((copy) => qz_main.editorController?.editManager.pasteComponent(false, copy), copy);

/** The widths of the pictures on the page, how many the library has, and whether the font is drawn. */
const shown = (editor: Page) =>
  editor.evaluate(async () => ({
    widths: Array.from(document.querySelectorAll<HTMLImageElement>('.qzWFCompCls img'), ({ naturalWidth }) => naturalWidth),
    stored: (await qz_main.editorController?.store?.files.list())?.length,
    hasFont: [...document.fonts].some(({ family, status }) => family.includes('lora-latin') && status === 'loaded'),
  }));

test('a picture and a font are copied from a local file that is then closed into a project, and on into another file', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app);
  const source = await openNewFile(app, join(app.profileFolder, 'source.wire'));
  await decorate(source);
  const copy = await copyAll(source);
  // Two files are the picture, which counts once although two components use it, and the font. The
  // source may close only when both have been read, for afterwards nothing can be fetched from it.
  await expect.poll(() => app.ask(editor, 'readCopiedFiles')).toHaveLength(2);
  await source.close();
  await paste(editor, copy);
  await paste(editor, copy);
  // Two pastes with a picture and a marker each make four images, yet the library must hold the
  // file once rather than once for each paste.
  await expect.poll(() => shown(editor)).toEqual({ widths: [480, 480, 480, 480], stored: 1, hasFont: true });

  await editor.evaluate(() => qz_main.editorController?.saveProject());
  const target = await openNewFile(app, join(app.profileFolder, 'target.wire'));
  // The project now has four images on its page, so a single paste brings all four into the
  // target.
  await paste(target, await copyAll(editor));
  await expect.poll(() => shown(target)).toEqual({ widths: [480, 480, 480, 480], stored: 1, hasFont: true });
});

test('a document and a markdown take their pictures out of a local file', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app);
  const source = await openNewFile(app, join(app.profileFolder, 'source.wire'));
  await decorate(source);
  await write(source);
  // One picture in the document and one in the markdown. The font is left out of the comparison,
  // because `write` has removed the text that used it.
  await expect.poll(() => shown(source)).toMatchObject({ widths: [480, 480] });
  const copy = await copyAll(source);
  // Only the picture is left to travel, as the text with the font is gone from the page.
  await expect.poll(() => app.ask(editor, 'readCopiedFiles')).toHaveLength(1);
  await source.close();
  await paste(editor, copy);
  await expect.poll(() => shown(editor)).toMatchObject({ widths: [480, 480], stored: 1 });
});

test('a project that starts from a template has its picture and its font', async () => {
  const app = await shareApplication();
  const { editor, user } = await openProject(app);
  await decorate(editor);
  // A template is stored as a library rather than as a copy. The opening tag is matched with a
  // pattern because a copy can carry attributes there.
  const data = (await copyAll(editor)).replace(/<latticocopy[^>]*>/, '<library version="1.0">').replace('</latticocopy>', '</library>');
  const store = (await app.service()).manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager', user);
  const id = await store.addTemplate(user, { name: 'Letter', type: 'other', description: '', modeType: '' }, data);
  const [dashboard] = app.pages as [Page];
  // Closed before the new project is made, so that the editor asked for below is the new one.
  await editor.close();
  await dashboard.goto(new URL('dashboard.html', dashboard.url()).href);
  // The navigation shows that the dashboard has been built, before its controller is used.
  await dashboard.getByRole('navigation', { name: 'Spaces' }).waitFor();
  await dashboard.evaluate(async (id) => {
    const creator = await qz_main.dashboardController?.projectController.creator();
    // With `isTemplate` the id is that of the template added above, not that of a project.
    await creator?.create({ id, name: 'Letter', kind: 'wire', type: [], detail: '', isTemplate: true }, '');
  }, id);
  const made = await app.page('editor');
  await made.waitForFunction(() => qz_main.editorController?.pageloaded);
  await expect.poll(() => shown(made)).toEqual({ widths: [480, 480], stored: 1, hasFont: true });
});

test('an imported file brings its trash, its revisions and its font', async () => {
  const app = await shareApplication({ signedIn: true });
  const dashboard = await app.page('dashboard');
  const path = join(app.profileFolder, 'plan.wire');
  const file = await openNewFile(app, path);
  await decorate(file);
  await file.evaluate(async () => {
    const { editorController: editor } = qz_main;
    // The ampersand has to survive being written into the file and read again; the last line of
    // the test looks for the very same name.
    await (await editor?.use('revisionController'))?.addRevision('First & best');
    const [first, pages] = [editor?.page, await editor?.use('pageController')];
    await pages?.openAddPageDialog();
    // Renamed so that it can be found in the trash later. The deletion is not awaited, because it
    // asks first and the answer is the click below.
    if (first) void pages?.deletePage(Object.assign(first, { pageName: 'Cart' }));
  });
  // The click is passed along instead of made beforehand, so that a notice which soon goes by
  // itself is not missed.
  await glimpse(file, 'is in the trash', () => file.getByRole('button', { name: 'Delete', exact: true }).click());
  // The import reads the file from disk, so everything has to be saved before the window closes.
  await file.evaluate(() => qz_main.editorController?.saveProject());
  await file.close();

  // The promise is discarded with `void`, so the test goes on while the dialog stays open for the
  // clicks below.
  await dashboard.evaluate(async () => void (await qz_main.dashboardController?.projectController.creator())?.openCreateDialog());
  // The answer to the system's file dialog is laid ready before the button that opens it is
  // pressed.
  await app.answer('showOpenDialog', [path]);
  await dashboard.getByRole('button', { name: 'Import .wire' }).click();
  await dashboard.getByRole('alertdialog', { name: 'Import completed.' }).getByRole('button').click();
  // The card bears the name of the file without its ending: `plan.wire` becomes `plan`.
  await dashboard.locator('.qz-card', { hasText: 'plan' }).first().click();
  const editor = await app.page('editor');
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await editor.evaluate(() => qz_main.editorController?.openNavBarContent('qzNavPagesBtn'));
  // Opens the trash, picks the page and restores it, in this order. The pictures checked next are
  // on that restored page.
  for (const name of ['Trash', /^Cart/, 'Restore']) await editor.getByRole('button', { name }).first().click();
  await expect.poll(() => shown(editor)).toEqual({ widths: [480, 480], stored: 1, hasFont: true });
  await editor.getByRole('button', { name: 'Revisions' }).click();
  await editor.getByRole('button', { name: 'First & best' }).first().waitFor();
});

/** Runs in a window: what a local file has of the recording in its video. */
const kept = async () => {
  const [video] = (qz_main.editorController?.page?.childComponents.data ?? []) as unknown as QZ_VideoMaker_ID[];
  const clip = video?.document?.pages[0]?.els.find((element) => element.type === 'clip');
  // Keeps the last part of an address, so `a/b/film.png` gives `film.png`. Without an address it
  // gives an empty name.
  const nameOf = (address = '') => address.split('/').at(-1);
  const read = async (name: string) => (await fetch(`${qz_main.fileProjDir}/images/${name}`)).text().catch(() => '');
  const [thumbnail, track] = await Promise.all([read(`thumbnails/${nameOf(clip?.poster)}`), read(`${nameOf(clip?.events)}`)]);
  // Looks into the contents, since some text alone would not prove that the right file is there: a
  // PNG carries its name in its first bytes, and the track must have the surface written below.
  return { hasThumbnail: thumbnail.includes('PNG'), hasTrack: track.includes('"surface":"browser"') };
};

test('a recording takes its thumbnail and its click track along into a local file, and the track on into the next', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, [
    '<component type="QZ_VideoMaker_ID" eid="v" cid="v" x="20" y="20" w="640" h="388"><settings></settings></component>',
  ]);
  await editor.evaluate(async () => {
    const { editorController } = qz_main;
    const image = { id: `${crypto.randomUUID()}.mp4`, name: 'Order.mp4', type: 'video' };
    // The first bytes of a file say that it is a video.
    const film = new File(['\0\0\0\x18ftypisom\0\0\x02\0isomiso2'], image.name, { type: 'video/mp4' });
    // A tiny drawn picture is enough; `convertToBlob` makes a PNG unless told otherwise, which is
    // what `kept` looks for.
    const canvas = new OffscreenCanvas(64, 36);
    canvas.getContext('2d')?.fillRect(0, 0, 64, 36);
    const thumbnail = await canvas.convertToBlob();
    const { files } = editorController?.store ?? {};
    await files?.add(image as never, { file: film, thumbnail });
    // The track is filed under the id of the film, so the film is added first.
    await files?.addTrack(image.id, new Blob([JSON.stringify({ surface: 'browser', w: 640, h: 360, samples: [], clicks: [] })]));
    const [video] = (editorController?.page?.childComponents.data ?? []) as unknown as QZ_VideoMaker_ID[];
    // Puts the film into the video as a clip, which `kept` later finds on its first page.
    await video?.recordings.add(image);
    await editorController?.saveProject();
  });
  const first = await openNewFile(app, join(app.profileFolder, 'first.wire'));
  await paste(first, await copyAll(editor));
  await expect.poll(() => first.evaluate(kept)).toEqual({ hasThumbnail: true, hasTrack: true });

  const copy = await copyAll(first);
  await expect.poll(() => app.ask(first, 'readCopiedFiles')).toHaveLength(2);
  await first.close();
  const second = await openNewFile(app, join(app.profileFolder, 'second.wire'));
  await paste(second, copy);
  // Only the track is required here; whether the thumbnail came along to the second file is left
  // open.
  await expect.poll(() => second.evaluate(kept)).toMatchObject({ hasTrack: true });
});

test('a recorded comment is heard in the local file that it was cut into, and in the project of somebody else that it goes on to', async () => {
  const app = await shareApplication();
  // The ids `pin` and `spoken` must match those of the upload below, as they tie the sound to its
  // comment.
  const said = { cid: 'pin', comments: [{ id: 'spoken', message: '', duration: 2, createDate: new Date().toISOString() }] };
  const property = writeProperty('commentJson', JSON.stringify(said));
  const pin = `<component type="QZ_AudioCommentComp" eid="pin" cid="pin" x="20" y="20" w="40" h="40"><settings>${property}</settings></component>`;
  const { editor, user, project } = await openProject(app, [pin], 'mindcove');
  // The beginning of a WAV file, with one byte for each character thanks to `latin1`.
  const sound = Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1');
  const recording = { projectid: project.id, pageid: 'first', cid: 'pin', commentid: 'spoken', type: 'audio' };
  // Sent straight to the service, so no microphone is needed.
  await (await app.service()).upload(user, 'media-upload', recording, sound);
  const cut = await editor.evaluate(() => {
    const { editorController: editor } = qz_main;
    editor?.selectItems([...(editor.page?.childComponents.data ?? [])]);
    editor?.editManager.cutComponent();
    return editor?.editManager.copied ?? '';
  });
  // Asks for the address as a player would and fetches it with cookies. Without an address it
  // returns that empty value, so a strict `false` means that there was an address but its answer
  // was not good.
  const heard = (page: Page) =>
    page.evaluate(async () => {
      const address = await (await qz_main.editorController?.use('pinController'))?.getSignedUrl('audio', 'spoken');
      return address && (await fetch(address, { credentials: 'include' })).ok;
    });
  const file = await openNewFile(app, join(app.profileFolder, 'said.board'), 'mindcove-editorview');
  // The service is out of reach for a moment, and nobody pastes again.
  const isForService = ({ port }: URL) => port !== new URL(file.url()).port;
  // Stops whatever goes to another port than the window's own, so the local file keeps working
  // while the service is out of reach.
  await file.route(isForService, (route) => route.abort());
  await paste(file, cut);
  await file.getByText('The recordings and other files of the copy could not be fetched').waitFor();
  expect(await heard(file)).toBe(false);
  // Saved while the sound is still missing, so the duplicate made next lacks it too.
  await file.evaluate(() => qz_main.editorController?.saveProject());
  const later = join(app.profileFolder, 'later.board');
  await copyFile(join(app.profileFolder, 'said.board'), later);
  // Takes the same function as `route` did, or the block would stay.
  await file.unroute(isForService);
  // Both must fetch the sound by themselves: the open window once the service is back, and the
  // duplicate when it is opened.
  for (const opened of [file, await openFile(app, later, 'mindcove-editorview')]) await expect.poll(() => heard(opened)).toBe(true);

  const copy = await copyAll(file);
  await expect.poll(() => app.ask(file, 'readCopiedFiles')).toHaveLength(1);
  await file.close();
  // The last project is a new one and has the sound only if the paste brings it.
  await editor.close();
  const { editor: next } = await openProject(app, [], 'mindcove');
  await paste(next, copy);
  await expect.poll(() => heard(next)).toBe(true);
});
