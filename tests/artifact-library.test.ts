import type { Page } from 'playwright';
import sharp, { type Sharp } from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_ProjectManager } from '../contract/managers/QZ_ProjectManager.ts';
import { startTestModel } from '../service/ai/startTestModel.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

const page = `<!doctype html><html><head><title>Lunch vote</title><meta name="size" content="360x280"></head>
<body><button id="vote">Vote</button><p></p><script>
shared.onState((state) => { document.querySelector('p').textContent = 'Votes: ' + (state.votes || 0); });
vote.onclick = () => shared.set({ votes: (shared.state.votes || 0) + 1 });
</script></body></html>`;

const tile = (id: string, x: number) =>
  `<component type="QZ_Artifact_ID" eid="${id}" cid="${id}" x="${x}" y="40" w="400" h="300"><settings></settings></component>`;

/** Ada's board, which Grace edits too. */
async function openBoards(components: readonly string[], settings: Record<string, string> = {}) {
  const app = await startApplication({ settings });
  const { editor: ada, user, project } = await openProject(app, components, 'mindcove');
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, member.username, 'Editor');
  const second = await startApplication({ serviceUrl: await app.serviceUrl() });
  await second.page('signin');
  const grace = await openEditor(second, { ...member, firstName: 'Grace' }, project, 'mindcove-editorview');
  return { app, ada, grace, user, project };
}

const shot = (window: Page, name: string) => process.env.SHOTS && window.screenshot({ path: `${process.env.SHOTS}/${name}.png` });

test('an artifact is published, found and put into another tile, and one undo brings the old one back with its votes', async () => {
  const model = await startTestModel(({ messages }) =>
    /card of a small application/.test(JSON.stringify(messages[0])) ? '{"description":"All pick a place.","tags":["lunch","vote"]}' : page,
  );
  onTestFinished(() => model.close());
  const { ada, grace } = await openBoards([tile('a', 40), tile('b', 500)], { QZ_AI: model.url });
  const inside = (window: Page, id: string) => window.frameLocator(`#${id} iframe`);
  await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).click();
  await ada.keyboard.type('a lunch vote');
  await ada.keyboard.press('Enter');
  await inside(ada, 'a').getByText('Votes: 0').waitFor();
  await ada.evaluate(async () => {
    const library = await qz_main.editorController?.use('artifactLibrary');
    void library?.openPublish(qz_main.editorController?.getComponentByCId('a') as never);
  });
  await ada.getByRole('button', { name: 'Fill with AI' }).click();
  await expect.poll(() => ada.getByRole('textbox', { name: 'Description' }).inputValue()).toBe('All pick a place.');
  await ada.getByRole('button', { name: 'Everybody' }).click();
  await shot(ada, 'publish');
  await ada.getByRole('button', { name: 'Publish', exact: true }).click();
  await ada.getByText("'Lunch vote' is in the library").waitFor();

  await grace.locator('#qzAddAnythingBtn').click();
  await grace.getByRole('button', { name: 'Artifacts' }).click();
  await shot(grace, 'library');
  await grace.getByRole('searchbox', { name: 'Search artifacts' }).fill('lunch');
  await grace.getByRole('button', { name: 'Add Lunch vote' }).click();
  const added = grace.frameLocator('.qzWFCompCls:not(#a, #b) iframe');
  await added.getByText('Votes: 0').waitFor();

  // Into the tile that holds one.
  await ada.locator('#a').dblclick();
  await inside(ada, 'a').getByRole('button', { name: 'Vote' }).click();
  await inside(grace, 'a').getByText('Votes: 1').waitFor();
  await ada.evaluate(async () => {
    const library = await qz_main.editorController?.use('artifactLibrary');
    library?.pickFor(qz_main.editorController?.getComponentByCId('a') as never);
  });
  await ada.getByRole('button', { name: 'Add Crewdeck' }).click();
  await ada.getByRole('button', { name: 'Load', exact: true }).click();
  for (const window of [ada, grace]) await inside(window, 'a').getByText('Watch a video together').waitFor();
  await ada.keyboard.press('Escape');
  await ada.keyboard.press('Control+z');
  for (const window of [ada, grace]) await inside(window, 'a').getByText('Votes: 1').waitFor();
});

test('a picture is edited over the board: cropped, turned over and grey as any program would, for everybody, and back by one undo', async () => {
  const { app, ada, grace, user, project } = await openBoards([]);
  const colours = Buffer.from(Array.from({ length: 200 * 100 * 3 }, (_, index) => (index * 7 + Math.floor(index / 600) * 3) % 256));
  const original = await sharp(colours, { raw: { width: 200, height: 100, channels: 3 } })
    .png()
    .toBuffer();
  await ada.evaluate(async (base64) => {
    const library = await qz_main.editorController?.use('imageController');
    const bytes = Uint8Array.fromBase64(base64);
    const [stored] = await Promise.all(library?.addFiles([new File([bytes], 'Beach.png', { type: 'image/png' })]) ?? []);
    const values = { imageID: stored?.image.id, esize: { width: 200, height: 100 }, originalEsize: { width: 200, height: 100 } };
    await qz_main.editorController?.invokeComponent('QZ_ImageComp', 'new', 40, 40, { values });
  }, original.toString('base64'));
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
  const overlay = ada.frameLocator('.artifact-overlay iframe');
  await overlay.getByRole('button', { name: 'Crop' }).click();
  await shot(ada, 'overlay');
  await overlay.getByRole('button', { name: 'Apply crop' }).click();
  await overlay.getByRole('button', { name: 'Flip across' }).click();
  await overlay.getByRole('button', { name: 'Grey scale' }).click();
  await overlay.getByRole('button', { name: 'Update on board' }).click();
  await expect.poll(() => idIn(grace)).not.toBe(before);
  await ada.locator('.artifact-overlay').waitFor({ state: 'detached' });
  const address = `${await app.serviceUrl()}files/app/lattico/company/${user.company}/projects/${project.id}/images/${await idIn(ada)}`;
  const stored = await ada.evaluate(
    async (url) => new Uint8Array(await (await fetch(url, { credentials: 'include' })).arrayBuffer()).toBase64(),
    address,
  );
  const pixels = (picture: Sharp) => picture.removeAlpha().toColourspace('srgb').raw().toBuffer();
  const made = await pixels(sharp(Buffer.from(stored, 'base64')));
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
  expect(made.length).toBe(expected.length);
  expect(Math.max(...made.map((value, index) => Math.abs(value - (expected[index] ?? 0))))).toBeLessThanOrEqual(1);
  await ada.keyboard.press('Control+z');
  await expect.poll(() => idIn(grace)).toBe(before);
});
