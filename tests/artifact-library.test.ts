/*
 * Four tests of artifacts and pictures on a board that Ada and Grace have open at once: publishing
 * and reusing an artifact, editing a picture, watching a video together, and splitting a picture
 * into layers. Most steps are done in Ada's window and checked in Grace's, so they prove the
 * synchronisation along with the feature. Three of the tests go on to undo with a single Control+z
 * and expect the earlier state back. Models, painter and video player are scripted, which makes
 * exact results comparable. The helpers at the top open the pair of windows and put a photo in the
 * project's library.
 */
import type { Page } from 'playwright';
import sharp, { type Sharp } from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import type { QZ_Design_ID } from '#editor/powerups/design/QZ_Design_ID.ts';
import { insideArtifact, whenShown } from './harness/inside-artifact.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { startPainter } from './harness/start-painter.ts';
import { typeInField } from './harness/type-in-field.ts';

const page = `<!doctype html><html><head><title>Lunch vote</title><meta name="size" content="360x280"></head>
<body><button id="vote">Vote</button><button id="see">See</button><p></p><img><script>
see.onclick = async () => { document.querySelector('img').src = (await shared.board.selection()).items[0].image; };
shared.onState((state) => { document.querySelector('p').textContent = 'Votes: ' + (state.votes || 0); });
vote.onclick = () => shared.set({ votes: (shared.state.votes || 0) + 1 });
</script></body></html>`;

const tile = (id: string, x: number) =>
  `<component type="QZ_Artifact_ID" eid="${id}" cid="${id}" x="${x}" y="40" w="400" h="300"><settings></settings></component>`;

/** Ada's board, which Grace edits too. */
async function openBoards(components: readonly string[], settings: Record<string, string> = {}) {
  // The order is fixed: the project must exist before Grace can be added to it, and she must be
  // added before her editor opens it. Her application uses the service of the first one, which is
  // how the two share a board.
  const app = await shareApplication({ settings });
  const { editor: ada, user, project } = await openProject(app, components, 'mindcove');
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, member.username, 'Editor');
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const grace = await openEditor(second, { ...member, firstName: 'Grace' }, project, 'mindcove-editorview');
  return { app, ada, grace, user, project };
}

/**
 * The imageID is the uid under which addPhoto uploads the file, so both must change together. The
 * box keeps the proportions of the file: 600 by 400 at a width of 400 gives about 267.
 */
const photo = `<component type="QZ_ImageComp" eid="p" cid="p" x="40" y="120" w="400" h="267"><settings>
  <property name="imageID" type="String">photo</property></settings></component>`;

/** Puts its file into the library of the project. */
async function addPhoto({ app, user, project }: Pick<Awaited<ReturnType<typeof openBoards>>, 'app' | 'user' | 'project'>): Promise<void> {
  const picture = await sharp({ create: { width: 600, height: 400, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  const entry = { project: project.id, uid: 'photo', filename: 'Beach.png', mime: 'image/png' };
  await (await app.service()).upload(user, 'upload', entry, new Uint8Array(picture));
}

test('an artifact is published, found and put into another tile, and one undo brings the old one back with its votes', async () => {
  // The model reads this variable at each request, so a later call of say decides what the next
  // generation returns. Requests for the library card are told apart by their prompt and do not
  // touch it.
  let written = page;
  const server = await shareModel(({ messages }) =>
    /card of a small application/.test(JSON.stringify(messages[0]))
      ? '{"description":"All pick a place.","tags":["lunch","vote"]}'
      : written,
  );
  const say = (next: string) => {
    written = next;
  };
  const model = { ...server, say };
  // Moves the photo from 120 to 400, below the tiles, which end at 40 + 300 = 340.
  const boards = await openBoards([tile('a', 40), tile('b', 500), photo.replace('y="120"', 'y="400"')], { QZ_AI: model.url });
  const { ada, grace } = boards;
  await addPhoto(boards);
  const inside = (window: Page, id: string) => insideArtifact(window, `#${id}`);
  await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).click();
  await typeInField(ada, 'a lunch vote');
  await ada.keyboard.press('Enter');
  await whenShown(inside(ada, 'a').getByText('Votes: 0'));
  // The void keeps the promise of the dialog out of the result. Evaluate would otherwise wait for
  // it, while the dialog needs the clicks that follow.
  await ada.evaluate(async () => {
    const library = await qz_main.editorController?.use('artifactLibrary');
    void library?.openPublish(qz_main.editorController?.getComponentByCId('a') as never);
  });
  await ada.getByRole('button', { name: 'Fill with AI' }).click();
  await expect.poll(() => ada.getByRole('textbox', { name: 'Description' }).inputValue()).toBe('All pick a place.');
  await ada.getByRole('button', { name: 'Everybody' }).click();
  await photograph(ada, 'publish');
  await ada.getByRole('button', { name: 'Publish', exact: true }).click();
  await ada.getByText("'Lunch vote' is in the library").waitFor();

  await grace.locator('#qzAddAnythingBtn').click();
  await grace.getByRole('button', { name: 'Artifacts' }).click();
  await photograph(grace, 'library');
  await grace.getByRole('searchbox', { name: 'Search artifacts' }).fill('lunch');
  await grace.getByRole('button', { name: 'Add Lunch vote' }).click();
  // The id of the new tile is not known, so it is found as the component that is none of the three
  // placed at the start.
  const added = insideArtifact(grace, '.qzWFCompCls:not(#a, #b, #p)');
  // Ada's artifact and this copy have separate votes. The copy begins at 0.
  await whenShown(added.getByText('Votes: 0'));

  // The artifact shows pictures of the board, though it reaches no project.
  await grace.evaluate(() => {
    // The picture is selected through the controller, because the artifact will ask for the
    // selection. The new tile is then scrolled into view so that the double click can reach it.
    const { editorController: editor } = qz_main;
    const items = editor?.page?.childComponents.data ?? [];
    editor?.selectItems(items.filter(({ cid }) => cid === 'p'));
    const tile = items.find(({ cid, NAME }) => NAME === 'QZ_Artifact_ID' && cid !== 'a' && cid !== 'b');
    if (tile) editor?.scrollToComponent(tile);
  });
  await grace.locator('.qzWFCompCls:not(#a, #b, #p)').dblclick({ position: { x: 200, y: 200 } });
  await added.getByRole('button', { name: 'See' }).click();
  await grace.getByRole('button', { name: 'Allow' }).click();
  // The natural width stays 0 until an image has loaded. Reaching 600 means that the file itself
  // arrived inside the artifact, at its full width.
  await expect.poll(() => added.locator('img').evaluate((picture: HTMLImageElement) => picture.naturalWidth)).toBe(600);
  await grace.keyboard.press('Escape');

  // Changed by AI it is the board's own, and remembers where it came from.
  await whenShown(added.getByText('Votes: 0'));
  const text = page.split('\n')[3]?.replace("'Votes: '", "'Yes: '");
  model.say(JSON.stringify({ title: null, changes: [{ do: 'write', line: 4, text }] }));
  const changed = await grace.evaluate(async () => {
    const { editorController: editor, rtc } = qz_main;
    const tile = editor?.page?.childComponents.data.find(({ cid }) => !['a', 'b', 'p'].includes(cid)) as QZ_Artifact_ID;
    const request = { ...tile.getModifyPrompt('say yes'), modify: true };
    await rtc?.generateAIComp(request, tile.eid, tile.NAME);
    return tile.getDataObj().pointer;
  });
  // The changed tile has a first revision of its own and keeps the id of its origin in forkedFrom.
  // It no longer carries a source.
  expect(changed).toMatchObject({ rev: 1, forkedFrom: expect.stringMatching(/^art_/) });
  expect(changed).not.toHaveProperty('source');
  await whenShown(added.getByText('Yes: 0'));

  // Into the tile that holds one.
  await ada.locator('#a').dblclick();
  // Gives the old artifact a state that differs from a fresh one. Without this vote, the end of
  // the test could not tell restored votes from a new start at 0.
  await inside(ada, 'a').getByRole('button', { name: 'Vote' }).click();
  await whenShown(inside(grace, 'a').getByText('Votes: 1'));
  await ada.evaluate(async () => {
    const library = await qz_main.editorController?.use('artifactLibrary');
    library?.pickFor(qz_main.editorController?.getComponentByCId('a') as never);
  });
  await ada.getByRole('button', { name: 'Add Crewdeck' }).click();
  await ada.getByRole('button', { name: 'Load', exact: true }).click();
  for (const window of [ada, grace]) await whenShown(inside(window, 'a').getByText('Watch a video together'));
  await ada.keyboard.press('Escape');
  await ada.keyboard.press('Control+z');
  // Showing 1 and not 0 proves that the undo returned the shared state together with the page.
  for (const window of [ada, grace]) await whenShown(inside(window, 'a').getByText('Votes: 1'));
});

test('a picture is edited over the board: cropped, turned over and grey as any program would, for everybody, and back by one undo', async () => {
  const { app, ada, grace, user, project } = await openBoards([]);
  // A row is 200 × 3 = 600 bytes, and the values shift with column, channel and row: the first
  // pixel is 0, 7, 14 and the one below it 107, 114, 121. A wrong crop or a missing flip therefore
  // shows up in the bytes, which a plain colour would hide.
  const colours = Buffer.from(Array.from({ length: 200 * 100 * 3 }, (_, index) => (index * 7 + Math.floor(index / 600) * 3) % 256));
  const original = await sharp(colours, { raw: { width: 200, height: 100, channels: 3 } })
    .png()
    .toBuffer();
  // The file travels into the page as base64 and becomes bytes again there. The upload is awaited
  // before the component is made, because the component needs the id of the stored image.
  await ada.evaluate(async (base64) => {
    const library = await qz_main.editorController?.use('imageController');
    const bytes = Uint8Array.fromBase64(base64);
    const [stored] = await Promise.all(library?.addFiles([new File([bytes], 'Beach.png', { type: 'image/png' })]) ?? []);
    const values = { imageID: stored?.image.id, esize: { width: 200, height: 100 }, originalEsize: { width: 200, height: 100 } };
    await qz_main.editorController?.invokeComponent('QZ_ImageComp', 'new', 40, 40, { values });
  }, original.toString('base64'));
  // Gives undefined while the board is still empty, so polling it waits until the component has
  // reached that window.
  const idIn = (window: Page) =>
    window.evaluate(() => (qz_main.editorController?.page?.childComponents.data[0] as { imageID?: string } | undefined)?.imageID);
  await expect.poll(() => idIn(grace)).toBeTruthy();
  const before = await idIn(ada);
  await ada.evaluate(async () => {
    const [picture] = qz_main.editorController?.page?.childComponents.data ?? [];
    await (await qz_main.editorController?.use('imageController'))?.openImageEditor(
      String(Reflect.get(picture ?? {}, 'imageID')),
      picture as never,
    );
  });
  const overlay = insideArtifact(ada, '.artifact-overlay');
  await overlay.getByRole('button', { name: 'Crop' }).click();
  await photograph(ada, 'overlay');
  await overlay.getByRole('button', { name: 'Apply crop' }).click();
  await overlay.getByRole('button', { name: 'Flip across' }).click();
  await overlay.getByRole('button', { name: 'Grey scale' }).click();
  await overlay.getByRole('button', { name: 'Update on board' }).click();
  // Saving gives the component another image id instead of keeping the old one, which is why the
  // undo can be checked by comparing ids.
  await expect.poll(() => idIn(grace)).not.toBe(before);
  await ada.locator('.artifact-overlay').waitFor({ state: 'detached' });
  const address = `${await app.serviceUrl()}files/app/lattico/company/${user.company}/projects/${project.id}/images/${await idIn(ada)}`;
  // Fetched from within Ada's page so that her session cookies go along. The bytes come back as
  // base64 and are decoded outside.
  const stored = await ada.evaluate(
    async (url) => new Uint8Array(await (await fetch(url, { credentials: 'include' })).arrayBuffer()).toBase64(),
    address,
  );
  // Brings both pictures to three plain sRGB channels. With an alpha channel left in one of them,
  // the bytes would no longer line up.
  const pixels = (picture: Sharp) => picture.removeAlpha().toColourspace('srgb').raw().toBuffer();
  const made = await pixels(sharp(Buffer.from(stored, 'base64')));
  // The same edits made with sharp: the left square, mirrored, then weighted to grey. The weights
  // add up to 1, so brightness is kept. The first pixel comes from column 99, whose 31, 38, 45
  // become 0.2126 × 31 + 0.7152 × 38 + 0.0722 × 45, about 37 in all three channels.
  const expected = await pixels(
    sharp(original)
      .extract({ left: 0, top: 0, width: 100, height: 100 })
      .flop()
      .recomb([
        [0.2126, 0.7152, 0.0722],
        [0.2126, 0.7152, 0.0722],
        [0.2126, 0.7152, 0.0722],
      ]),
  );
  // Compared first, because the loop below runs over the made bytes alone and would not notice if
  // some were absent at the end.
  expect(made.length).toBe(expected.length);
  // Two programs may round the same grey differently, so each byte may be off by one.
  expect(Math.max(...made.map((value, index) => Math.abs(value - (expected[index] ?? 0))))).toBeLessThanOrEqual(1);
  await ada.keyboard.press('Control+z');
  await expect.poll(() => idIn(grace)).toBe(before);
});

/** Stands in for the player of the video site. */
const player = `<!doctype html><script>
let [pos, since, rate, isPlaying] = [0, performance.now(), 1, false];
const now = () => pos + (isPlaying ? ((performance.now() - since) / 1000) * rate : 0);
const set = (change) => { pos = now(); since = performance.now(); change(); };
const say = (event, info) => parent.postMessage(JSON.stringify({ event, info }), '*');
const commands = {
  playVideo: () => set(() => { isPlaying = true; }),
  pauseVideo: () => set(() => { isPlaying = false; }),
  seekTo: ([to]) => set(() => { pos = to; }),
  setPlaybackRate: ([next]) => set(() => { rate = next; }),
};
addEventListener('message', ({ data }) => {
  const { event, func, args } = JSON.parse(data);
  if (event === 'listening') say('onReady');
  else commands[func]?.(args);
});
setInterval(() => say('infoDelivery', { currentTime: now(), playerState: isPlaying ? 1 : 2, duration: 600 }), 250);
globalThis.told = () => ({ isPlaying, at: now() - (isPlaying ? (performance.timeOrigin + performance.now()) / 1000 : 0) });
</script>`;

test('an embedded video becomes a player in which all see the same moment, also where a clock is two minutes off', async () => {
  const embed = `<component type="QZ_Embed" eid="e" cid="e" x="40" y="40" w="480" h="306"><settings>
    <property name="embedURL" type="String">https://www.youtube.com/watch?v=aqz-KE-bpKQ&amp;t=42</property></settings></component>`;
  const { ada, grace } = await openBoards([embed]);
  // Each window has its own browser context, so the route to the local player is set in both.
  for (const window of [ada, grace])
    await window.context().route('https://www.youtube.com/**', (route) => route.fulfill({ contentType: 'text/html', body: player }));
  // Runs at the start of each document loaded from now on, hence the reload below. Only Date.now
  // moves, by 120,000 ms. The player's report uses performance.timeOrigin and stays on the true
  // clock, so it can still judge whether the windows agree.
  await grace.addInitScript(() => {
    const { now } = Date;
    Date.now = () => now() + 120_000;
  });
  await grace.reload();
  await grace.waitForFunction(() => qz_main.editorController?.pageloaded);
  await ada.locator('#e').click();
  await ada.getByRole('button', { name: 'Watch together' }).click();
  await ada.locator('#e').waitFor({ state: 'detached' });
  await ada.keyboard.press('Control+z');
  await grace.locator('#e').waitFor();
  await ada.keyboard.press('Control+Shift+z');
  // Expects a single component at 40, 40: the player has taken the place of the embed instead of
  // standing next to it.
  const place = () => ada.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ x, y }) => [x, y]));
  await expect.poll(place).toEqual([[40, 40]]);
  // While playing, at is the position minus the clock in seconds, which stays constant at normal
  // speed. Position 50 at clock 1000 gives -950, and so does 53 at 1003, so the two windows need
  // not be read at the same instant. While paused it is the position itself. The result is
  // undefined until the player's frame exists.
  const told = async (window: Page) => {
    const frame = window.frames().find((each) => each.url().includes('/embed/aqz-KE-bpKQ?enablejsapi'));
    return frame?.evaluate(() => (globalThis as unknown as { told(): { isPlaying: boolean; at: number } }).told());
  };
  // The player starts at 0, so 42 can only come from a seek to the start time in the embedded
  // address.
  for (const window of [ada, grace]) await expect.poll(() => told(window)).toMatchObject({ isPlaying: false, at: 42 });
  const deck = insideArtifact(ada, '.artifact');
  // Both must be playing, and their offsets may differ by less than 0.2 seconds. Two paused
  // players do not count as together.
  const isTogether = async () => {
    const [one, other] = await Promise.all([told(ada), told(grace)]);
    return one?.isPlaying === true && other?.isPlaying === true && Math.abs(one.at - other.at) < 0.2;
  };
  await ada.locator('.qzWFCompCls').first().dblclick();
  await deck.getByRole('button', { name: 'Play' }).click();
  await expect.poll(isTogether).toBe(true);
  await photograph(ada, 'crewdeck');
  await deck.getByRole('button', { name: 'Pause' }).click();
  for (const window of [ada, grace]) await expect.poll(async () => (await told(window))?.isPlaying).toBe(false);
  await deck.getByRole('button', { name: 'Play' }).click();
  await deck.getByRole('slider', { name: 'Place in the video' }).fill('300');
  await expect.poll(isTogether).toBe(true);
  await expect.poll(() => insideArtifact(grace, '.artifact').getByText('Take the lead').count()).toBe(1);
});

test('a picture of a board is split into layers, which come beside it as a design for everybody, and go with one undo', async () => {
  // The painter has to run before the boards open, because its address is part of the settings the
  // application starts with.
  const settings = { QZ_AI_PICTURES: await startPainter() };
  const boards = await openBoards([photo], settings);
  const { ada, grace } = boards;
  await addPhoto(boards);
  await ada.locator('#p').click();
  await ada.getByRole('button', { name: 'Split into layers' }).click();
  await ada.getByRole('menuitem', { name: 'Into a design' }).click();
  await ada.getByText('Splitting the picture into layers. This takes about two minutes.').waitFor();
  // Undefined as long as the board has no design, which serves both for waiting until it appears
  // and for proving that it is gone. Lengths are rounded to tens, so a layer found at 198 still
  // counts as 200.
  const made = (window: Page) =>
    window.evaluate(() => {
      const design = qz_main.editorController?.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_Design_ID') as
        | QZ_Design_ID
        | undefined;
      const boxes = design?.page?.els.map(({ name, x, y, w, h }) => [name, ...[x, y, w, h].map((length) => Math.round(length / 10) * 10)]);
      return design && { at: [design.x, design.y, design.width], boxes };
    });
  const middle = [200, 100, 200, 200];
  // Layers are measured in the pixels of the file, 600 by 400, not in the size the photo has on
  // the board.
  const boxes = [
    ['Background', 0, 0, 600, 400],
    ['Things', ...middle],
    ['Subject', ...middle],
    ['Letters', ...middle],
  ];
  // The design stands 80 to the right of the photo, 40 + 400 + 80 = 520, with the same top and the
  // same width.
  for (const window of [ada, grace]) await expect.poll(() => made(window)).toEqual({ at: [520, 120, 400], boxes });
  await ada.keyboard.press('Control+z');
  for (const window of [ada, grace]) await expect.poll(() => made(window)).toBeUndefined();
});
