/*
 * Drives the editor in browser windows and checks what a prototype does from its making by AI to
 * the deletion of its project. The model behind the AI is scripted: startModel answers each kind
 * of request with fixed screens, so titles, buttons and links are known beforehand and the tests
 * can compare them with what the frames show. Its result is handed over as settings when a test
 * opens its application. The tests share the component with cid a and the readers that look into
 * its frame, but each sets up its own project. Within a test the steps build on each other, so
 * their order matters.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_PrototypeLite_ID } from '#editor/powerups/prototype/QZ_PrototypeLite_ID.ts';
import type { QZ_Wireframe_ID } from '#editor/powerups/wireframe/QZ_Wireframe_ID.ts';
import { insideArtifact, whenShown } from './harness/inside-artifact.ts';
import { openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Gives one screen in the form in which the model answers. The title goes into a text such as
 * "This is Start", which is what the tests later read from the visible h1, and the button's text
 * is what they press.
 */
const screen = (title: string, button: string) => ({
  title,
  device: 'mobile',
  menu: [],
  sections: [
    {
      rows: [
        [{ widget: 'title', text: `This is ${title}`, items: [] }],
        [{ widget: 'picture', text: 'A mat', items: [] }],
        [{ widget: 'button', text: button, items: [] }],
      ],
    },
  ],
});

/** An application that shows a prototype of the board in itself, and says what that tells it. */
const helper = `<!doctype html><html><head><title>Tour</title><meta name="size" content="420x500"></head><body><button id="go">Tour</button><button id="film">Film</button><p></p><script>
film.onclick = () => quazel.board.video({ cid: 'a', taps: [{ x: 195, y: 309, w: 300 }], quality: 480, device: { device: 'phone' } })
  .then((answer) => 'Filmed ' + answer.ok, (error) => error.message).then((text) => { document.querySelector('p').textContent = text; });
go.onclick = () => quazel.embed({ op: 'show', cid: 'a', rect: { x: 0, y: 60, w: 390, h: 400 }, interactive: true });
quazel.on('embed', ({ ev, data }) => { if (ev === 'message' && data.cmd === 'screens') document.querySelector('p').textContent = data.screen; });
</script></body></html>`;

/** Answers what each step of a prototype asks. */
export async function startModel(): Promise<Record<string, string>> {
  // The callback runs for each request to the model. It keeps no state between requests and tells
  // them apart by phrases in the first message, so a prompt that loses its phrase falls through to
  // the empty answer at the end.
  const model = await shareModel(({ messages }) => {
    // Content is turned into JSON text before it is searched, so a plain string and a list of
    // parts can be treated alike. A message that is not there becomes a pair of quotes, in which
    // nothing is found.
    const [instructions, wish] = [messages.at(0), messages.at(-1)].map((message) => JSON.stringify(message?.content ?? ''));
    if (instructions?.includes('You design a prototype')) {
      // As many screens as the last message names wireframes, and three when it names none. Two
      // ticked wireframes give two matches, so slice(0, 2) leaves Start and Classes.
      const titles = ['Start', 'Classes', 'Booked'].slice(0, wish?.match(/Wireframe /g)?.length ?? 3);
      const buttons = ['See all', 'Book', 'Back'];
      const screens = titles.map((title, index) => {
        // Each button opens the following screen, and the last one leads back to the first. With
        // three screens Back has index 2 and opens (2 + 1) % 3 = 0, Start; with two it is Book
        // that opens Start.
        const [press = '', opens = ''] = [buttons[index], titles[(index + 1) % titles.length]];
        return { ...screen(title, press), links: [{ press, opens }] };
      });
      // The title depends on the number of screens. Two screens are called Start, and the test
      // that exports code looks for Start.zip because of it.
      return JSON.stringify({ title: titles.length > 2 ? 'Yoga' : 'Start', device: 'mobile', screens });
    }
    if (instructions?.includes('You change a prototype')) {
      // The number of the picked element is read out of the instructions, as the answer has to
      // name the same element for the change to land on it.
      const [, element] = /picked the element (\d+)/.exec(instructions) ?? [];
      // The new button has another text and keeps a way to the second screen, so a test can
      // recognise the change by "Join now" alone.
      const write = [{ element: Number(element), html: '<button class="changed" data-nav="classes">Join now</button>' }];
      return JSON.stringify({ colours: null, write, remove: [], screens: [], refuse: null });
    }
    if (instructions?.includes('small applications')) return helper;
    return '';
  });
  // The address of the model is passed on as a setting, so it has to be there before the
  // application starts.
  return { QZ_AI: model.url };
}

const tile = '<component type="QZ_PrototypeLite_ID" eid="a" cid="a" x="40" y="40" w="390" h="560"><settings></settings></component>';
/**
 * Locators do not reach into frames by themselves, so everything within the prototype is looked up
 * through its iframe.
 */
const inside = (window: Page) => window.frameLocator('#a iframe');
/**
 * Other screens may be in the frame as well, so hidden headings are left out. A list with one
 * entry therefore also says that a single screen shows.
 */
const shown = (window: Page) => inside(window).locator('h1:visible').allTextContents();

test('a prototype is made by AI and clicked through, and a change of one element reaches everybody and can be undone', async () => {
  const { ada, grace } = await openTogether('Editor', [tile], await startModel());
  await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).click();
  await typeInField(ada, 'book a yoga class');
  await ada.keyboard.press('Enter');
  // Ada asked for the prototype, but both windows must come to show it, Grace's through the shared
  // project.
  for (const window of [ada, grace]) await expect.poll(() => shown(window)).toEqual(['This is Start']);
  await ada.locator('#a').dblclick();
  await inside(ada).getByRole('button', { name: 'See all' }).click();
  await inside(ada).getByRole('button', { name: 'Book' }).click();
  await expect.poll(() => shown(ada)).toEqual(['This is Booked']);
  // Booked is the last of three screens, so the next one is Start again.
  await ada.getByRole('toolbar', { name: 'Prototype' }).getByRole('button', { name: 'Next screen' }).click();
  await expect.poll(() => shown(ada)).toEqual(['This is Start']);

  await ada.getByRole('button', { name: 'Select to edit' }).last().click();
  // With selecting switched on, a press on the button picks it instead of opening Classes; the
  // edit that follows is for this element.
  await inside(ada).getByRole('button', { name: 'See all' }).click();
  await inside(ada).getByRole('button', { name: 'Edit with AI' }).click();
  await ada.getByRole('textbox', { name: 'What shall change?' }).fill('call it Join now');
  await ada.getByRole('button', { name: 'Change this element' }).click();
  for (const window of [ada, grace]) await whenShown(inside(window).getByRole('button', { name: 'Join now' }));
  // The heading is outside the iframe. Pressing it takes the focus out of the frame, so that the
  // keys of the undo go to the editor and not to the prototype.
  await ada.locator('#a h2').click();
  await ada.keyboard.press('Control+z');
  for (const window of [ada, grace]) await whenShown(inside(window).getByRole('button', { name: 'See all' }));

  // Another device is one step, too.
  const deviceOf = (window: Page) =>
    window.evaluate(() => {
      // Collects the device and the size in one object, so that one comparison covers all that a
      // change of device touches.
      const prototype = qz_main.editorController?.getComponentByCId('a') as QZ_PrototypeLite_ID | undefined;
      return { device: prototype?.device, deviceType: prototype?.deviceType, ...prototype?.esize };
    });
  // Read in Grace's window before Ada changes anything, and later expected in both windows, so
  // undo has to bring back the exact state.
  const before = await deviceOf(grace);
  await ada.evaluate(() => (qz_main.editorController?.getComponentByCId('a') as QZ_PrototypeLite_ID | undefined)?.setDevice('tablet'));
  await expect.poll(() => deviceOf(grace)).toEqual({ device: 'tablet', deviceType: 'tablet', width: 834, height: 1140 });
  // One undo must restore device, device type, width and height together. If they were separate
  // steps, the comparison with the state before would fail on what is left over.
  await ada.keyboard.press('Control+z');
  for (const window of [ada, grace]) await expect.poll(() => deviceOf(window)).toEqual(before);
});

test('an artifact plays a prototype of its board, hears which screen shows, and has a video of it', async () => {
  const app = await shareApplication({ settings: await startModel() });
  // The artifact's links name cid a, the component that the script of the helper addresses. The
  // quotes of the JSON are escaped because the text is put into XML.
  const links = JSON.stringify([{ cid: 'a', edit: false, own: false, by: '', at: 1 }]).replaceAll('"', '&quot;');
  const artifact = `<component type="QZ_Artifact_ID" eid="b" cid="b" x="460" y="40" w="420" h="530"><settings><property name="artifactLinks" type="String">${links}</property></settings></component>`;
  const { editor: ada } = await openProject(app, [tile, artifact], 'mindcove');
  const inArtifact = insideArtifact(ada, '#b');
  // Both components are made in the same way and with the same wish; the model tells them apart by
  // their instructions. Waiting for a button of each result makes sure that one is finished before
  // the next is begun.
  for (const [id, ready] of [
    ['a', inside(ada).getByRole('button', { name: 'See all' })],
    ['b', inArtifact.getByRole('button', { name: 'Tour' })],
  ] as const) {
    await ada.locator(`#${id}`).getByRole('button', { name: 'Make one with AI' }).click();
    await typeInField(ada, 'a tour');
    await ada.keyboard.press('Enter');
    await whenShown(ready);
  }
  await ada.locator('#b').dblclick({ position: { x: 200, y: 300 } });
  await inArtifact.getByRole('button', { name: 'Tour' }).click();
  // The text comes from the message that the prototype sends about its screen, passed on by the
  // artifact's listener. It holds the screen's name in lower case, not its heading.
  await expect.poll(() => inArtifact.locator('p').textContent()).toBe('start');
  // This is the prototype that plays over the artifact, in a frame other than that of component a
  // on the board.
  const played = ada.frameLocator('#b .artifact-layer iframe');
  // The event is sent to the button itself, without a mouse position and without Playwright's
  // check of what lies on top there.
  await played.getByRole('button', { name: 'See all' }).dispatchEvent('click');
  await expect.poll(() => inArtifact.locator('p').textContent()).toBe('classes');

  // The video has both screens.
  await inArtifact.getByRole('button', { name: 'Film' }).click();
  // The script's promise stays open until the request is allowed, so the answer can be expected
  // only after this press.
  await ada.getByRole('button', { name: 'Allow' }).click();
  await expect.poll(() => inArtifact.locator('p').textContent()).toBe('Filmed true');
  const film = await ada.evaluate(async () => {
    // The finished video arrives as a component of its own on the page. Its address is taken from
    // the first element of the first page in its document.
    const made = qz_main.editorController?.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_VideoMaker_ID');
    const { pages } = Reflect.get(made ?? {}, 'document') as { pages: { els: { src: string }[] }[] };
    // Pixels of a video from another origin can be read from a canvas only if it was loaded with
    // CORS; otherwise getImageData throws. With use-credentials the cookies go along with the
    // request.
    const video = Object.assign(document.createElement('video'), {
      crossOrigin: 'use-credentials',
      muted: true,
      src: pages[0]?.els[0]?.src ?? '',
    });
    // Width, height and duration are known once the first data has loaded. A video that cannot be
    // decoded rejects with its message instead of leaving the test to wait.
    await new Promise((resolve, reject) => Object.assign(video, { onloadeddata: resolve, onerror: () => reject(video.error?.message) }));
    const { videoWidth: width, videoHeight: height, duration } = video;
    // The canvas is read back again and again while a frame is awaited, and the option tells the
    // browser to prepare for that.
    const paper = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    /** A frame shows some time after the video has been sought. */
    const pictureAt = async (time: number, isThere: (pixels: Uint8ClampedArray) => boolean) => {
      await new Promise((resolve) => Object.assign(video, { onseeked: resolve, currentTime: time }));
      for (let tries = 0; ; tries++) {
        paper?.drawImage(video, 0, 0);
        const pixels = paper?.getImageData(0, 0, width, height).data ?? new Uint8ClampedArray();
        // After 100 pauses of 100 ms, about ten seconds, the last picture is returned even if it
        // does not fit. The expectations at the end then fail with a number, and the loop cannot
        // run for ever.
        if (isThere(pixels) || tries === 100) return pixels;
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
    };
    // The fourth value is the alpha of the first pixel. An untouched canvas is transparent, so 255
    // says that a frame has been drawn.
    const first = await pictureAt(0.3, ([, , , alpha]) => alpha === 255);
    // The same picture differs a little, too, as it is encoded.
    const changedIn = (pixels: Uint8ClampedArray) => pixels.filter((value, index) => Math.abs(value - Number(first[index])) > 60).length;
    // Shortly before the end the second screen must show. What is counted are colour values and
    // not pixels: a change from 200 to 130 counts, one from 200 to 150 does not, and one pixel can
    // count three times.
    const changed = changedIn(await pictureAt(duration - 0.2, (pixels) => changedIn(pixels) > 500));
    return { width, height, duration, changed };
  });
  // The script of the artifact asked for quality 480, which is the height of the film.
  expect(film.height).toBe(480);
  expect(film.duration).toBeGreaterThan(2);
  expect(film.changed).toBeGreaterThan(500);
});

test('a Reviewer and a visitor click through a prototype, and are never asked to make one', async () => {
  const { app, ada, grace, project, projects, user } = await openTogether('Reviewer', [tile], await startModel());
  // Ada's button is awaited first, which shows that the empty prototype does offer it, and that
  // its absence for Grace is due to her role.
  await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).waitFor();
  await expect.poll(() => grace.locator('#a').getByRole('button', { name: 'Make one with AI' }).count()).toBe(0);
  await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).click();
  await typeInField(ada, 'book a yoga class');
  await ada.keyboard.press('Enter');
  await expect.poll(() => shown(grace)).toEqual(['This is Start']);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  // The stranger opens the project from what is stored, so it is saved before she comes.
  await ada.evaluate(() => qz_main.editorController?.saveProject());
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  for (const window of [grace, stranger]) {
    // Unlike Ada in the first test, neither of them double-clicks the component before pressing a
    // button within it.
    await inside(window).getByRole('button', { name: 'See all' }).click();
    await expect.poll(() => shown(window)).toEqual(['This is Classes']);
    await expect.poll(() => window.getByRole('button', { name: 'Select to edit' }).count()).toBe(0);
    // And so do those who press keys: Enter leads inside, and Tab to what can be pressed there.
    await window.locator('.editor-link-stops > button').focus();
    for (const key of ['Enter', 'Tab', 'Enter']) await window.keyboard.press(key);
    // The keys start on Classes, and the button reached by Tab is Book, which leads to Booked.
    await expect.poll(() => shown(window)).toEqual(['This is Booked']);
  }

  // The addresses that they had are of no use to them afterwards.
  const addresses = await Promise.all([grace, stranger].map((window) => window.locator('#a iframe').getAttribute('src')));
  const statuses = async () => {
    const found: (number | undefined)[] = [];
    // One after the other, as a page can hold one navigation at a time. Both addresses are opened
    // in the stranger's window, so Grace's signed-in session plays no part in the answer.
    for (const address of addresses) found.push((await stranger.goto(address ?? ''))?.status());
    return found;
  };
  // Checked while both still have access; without this, the 404 below could also come from
  // addresses that never worked.
  expect(await statuses()).toEqual([200, 200]);
  // Each of the two loses access in her own way: the visitor when sharing ends, Grace when she is
  // removed from the project.
  await projects.updateProjectPublic(user, { id: project.id, share: false }, null);
  await projects.removeCollaborator(user, project.id, 'grace@example.com');
  expect(await statuses()).toEqual([404, 404]);
});

/**
 * Writes a wireframe as the XML of the board, with a button and a picture as its nodes. Title and
 * button match what the model answers for two screens, and the picture's path ends in the uid of
 * the photo that the test uploads.
 */
const wireframe = (id: string, title: string, button: string, x: number) => {
  const nodes = [
    { id: 'b', type: 'button', x: 20, y: 60, w: 160, h: 44, props: { text: button } },
    { id: 'p', type: 'image', x: 20, y: 120, w: 300, h: 200, props: { src: '/files/app/lattico/company/c/projects/p/images/mat' } },
  ];
  return `<component type="QZ_Wireframe_ID" eid="${id}" cid="${id}" x="${x}" y="40" w="390" h="872"><settings>
  <property name="text" type="String">${title}</property>
  <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'phone' })}</property></settings></component>`;
};

test('ticked wireframes become one prototype, which runs in another project when the first is gone, and leaves as code', async () => {
  const app = await shareApplication({ settings: await startModel() });
  const screens = [wireframe('one', 'Start', 'See all', 40), wireframe('two', 'Classes', 'Book', 500)];
  const { editor: ada, user, project } = await openProject(app, screens, 'mindcove');
  const service = await app.service();
  // The photo is 30 pixels wide, a width that the test looks for again in the finished prototype
  // to know that this picture has been loaded.
  const photo = await sharp({ create: { width: 30, height: 20, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  await service.upload(user, 'upload', { project: project.id, uid: 'mat', filename: 'mat.png', mime: 'image/png' }, new Uint8Array(photo));
  await ada.evaluate(() => {
    const editor = qz_main.editorController;
    const frames = ['one', 'two'].map((cid) => editor?.getComponentByCId(cid) as QZ_Wireframe_ID);
    // The result is not waited for, since the next step has to press Convert before the action can
    // go on.
    void frames[0]?.getPaletteConfig().multiFrameAction?.run(frames);
  });
  await ada.getByRole('button', { name: 'Convert', exact: true }).click();
  // The new component has an id that the test does not know, so its frame is found by its label.
  const frame = ada.frameLocator('iframe[aria-label=Prototype]');
  await expect.poll(() => frame.locator('h1:visible').allTextContents()).toEqual(['This is Start']);
  const widthOf = (picture: HTMLImageElement) => picture.naturalWidth;
  await expect.poll(() => frame.locator('img:visible').evaluate(widthOf as (picture: Element) => number)).toBe(30);
  const made = await ada.evaluate(() => {
    // The conversion leaves the new prototype selected. The later steps that export it and read
    // its data rely on this selection too.
    const prototype = qz_main.editorController?.selectedItems[0] as QZ_PrototypeLite_ID;
    const { x, y, device, record } = prototype;
    return { x, y, device, frames: record.frameRefs, url: prototype.getPrototypeURL(), info: prototype.getPlayInfo({ test: true }) };
  });
  // The prototype stands beside its sources: the right wireframe ends at 500 + 390 = 890, and x is
  // 80 further, at the same height as both. The frames keep the order in which they were ticked.
  expect(made).toMatchObject({
    x: 970,
    y: 40,
    device: 'mobile',
    frames: ['one', 'two'],
    info: { width: 390, height: 844, device: 'mobile' },
  });
  expect(made.info?.url).toBe(`${made.url}&qztest=1`);

  await ada.evaluate(() => (qz_main.editorController?.selectedItems[0] as QZ_PrototypeLite_ID | undefined)?.exportToCode());
  // Until the download is there, reading fails and gives undefined. The empty array put in its
  // place is no archive, so the poll tries again until the file can be unpacked and holds the
  // second screen.
  const code = () => readFile(join(app.profileFolder, 'downloads', 'Start.zip')).catch(() => undefined);
  await expect.poll(async () => Object.keys(unzipSync((await code()) ?? new Uint8Array()))).toContain('classes.html');

  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const store = service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager', user);
  const other = crypto.randomUUID();
  await projects.create(user, { id: other, title: 'Other', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
  const record = await ada.evaluate(() => (qz_main.editorController?.selectedItems[0] as QZ_PrototypeLite_ID | undefined)?.prototypeData);
  const copied = `<library version="1.0"><component type="QZ_PrototypeLite_ID"><settings><property name="prototypeData" type="String">${record}</property></settings></component></library>`;
  // The prototype's data goes into the other project while the first still exists; the deletion
  // comes afterwards, so that the copy is what can keep it running.
  await store.loadCopiedComponents(user, copied, { id: other });
  await projects.moveToTrashCan(user, user.company, project.id);
  await projects.deleteProject(user, user.company, project.id, '');
  // The address is the one taken from the first project. Redirects are not followed, so that the
  // 302 itself can be seen and not the status of the page behind it.
  expect((await fetch(String(made.url), { redirect: 'manual' })).status).toBe(302);
});
