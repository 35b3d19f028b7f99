/*
 * Opens each player power-up in a real browser and checks what a user, a picture of the board or
 * an answer of the AI does to it. Most tests store one power-up with `storedPowerUp`, open it with
 * `openPowerUp`, act on it by controls, events or methods, and then read its fields or what it
 * shows. Loading takes its time, so such results are polled, while what a method changes at once
 * is read directly. Where a test alters something that the page shares, such as timers or
 * `FILEMODE`, it puts that back for the tests after it.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { detectAspectRatio } from './aspect-ratio.ts';
import type { FilePlayer } from './FilePlayer.ts';
import { ModelView } from './ModelView.ts';
import type { QZ_3DModelViewer_ID } from './QZ_3DModelViewer_ID.ts';
import type { QZ_PDFViewer_ID } from './QZ_PDFViewer_ID.ts';
import type { QZ_VideoPlayer_ID } from './QZ_VideoPlayer_ID.ts';

/**
 * The ratio need not be exact: 1000 × 770 is about 1.30 and still passes for 4:3 (1.33), while
 * 1000 × 600 is about 1.67 and too far from 16:9 (1.78). A width of 0 has to give an answer too.
 */
const sizes = [
  [1920, 1080, '16:9'],
  [1000, 770, '4:3'],
  [1000, 600, 'custom'],
  [1080, 1920, '9:16'],
  [0, 100, 'custom'],
] as const;

test.each(sizes)('%i × %i is %s', (width, height, ratio) => {
  expect(detectAspectRatio(width, height)).toBe(ratio);
});

/**
 * Each row has the type, the noun in its labels, the field that tells where the file comes from, a
 * link taken at once, a link that is asked about, and words of that question. The sure links have
 * capitals in their endings and a query behind them, so neither may hinder the recognition.
 */
const links = [
  ['QZ_VideoPlayer_ID', 'video', 'videotype', 'films.example/A.MP4?t=5', 'https://films.example/film.mov', 'valid video file'],
  ['QZ_AudioPlayer_ID', 'sound', 'audiotype', 'https://songs.example/a.Mp3?x=1', 'https://songs.example/a.wav', 'valid audio file'],
  ['QZ_3DModelViewer_ID', '3D model', 'modeltype', 'HTTPS://models.example/a.GLB?v=2', 'https://models.example/a.gltf', 'Only GLB format'],
] as const;

test.each(links)(
  '%s takes a link as one step, and asks about one that may lead elsewhere',
  async (type, noun, source, sure, unsure, question) => {
    // It starts with a stored file, so that the undo at the end has something to bring back.
    const { editor, powerUp: player } = await openPowerUp<FilePlayer>(storedPowerUp(type, 'fileID', 'stored.bin'));
    editor.selectItems([player]);
    const field = page.getByRole('textbox', { name: `Address of the ${noun}` });
    const link = async (address: string) => {
      await page.getByRole('button', { name: 'File', exact: true }).click();
      await page.getByRole('menuitem', { name: `Link to a ${noun}` }).click();
      await field.fill(address);
      await userEvent.keyboard('{Enter}');
    };
    await page.getByRole('button', { name: 'File', exact: true }).click();
    await page.getByRole('menuitem', { name: `Link to a ${noun}` }).click();
    // The field starts empty although a file is stored, and Enter on the empty field is answered
    // with a message instead of a change.
    await expect.element(field).toHaveValue('');
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByText('Enter a valid URL')).toBeInTheDocument();
    await userEvent.keyboard('{Escape}');

    await link(sure);
    const address = /^http/i.test(sure) ? sure : `https://${sure}`;
    await expect.poll(() => [player.fileID, Reflect.get(player, source)]).toEqual([address, 'linked']);
    // A linked file is listed for a prototype under its own address, but is no file of the
    // project.
    expect(player.getPrototypeAssets()).toEqual([{ id: address, url: address }]);
    expect(player.getFileAssets()).toEqual([]);

    await link(unsure);
    await expect.element(page.getByRole('alertdialog')).toHaveTextContent(question);
    await page.getByRole('button', { name: 'Cancel' }).last().click();
    // Cancel leads back to the field with the address still in it, and the player keeps the link
    // it had.
    await expect.element(field).toHaveValue(unsure);
    expect(player.fileID).toBe(address);
    // One undo brings back the file and its source together. It also shows that the cancelled link
    // left no step of its own, for then this undo would have stopped at the first link.
    QZ_ChangeManager.execUndo();
    expect([player.fileID, Reflect.get(player, source)]).toEqual(['stored.bin', 'upload']);
  },
);

test('what the AI has made is one step with its title, and an answer without a file changes nothing', async () => {
  const { powerUp: player } = await openPowerUp<FilePlayer>(storedPowerUp('QZ_AudioPlayer_ID', 'text', 'Before'));
  // A title alone is not taken, as it would then name a sound that does not exist.
  player.sendGenText({ data: { generatedtitle: 'Nothing' } });
  expect([player.fileID, player.text]).toEqual(['', 'Before']);
  player.sendGenText({ data: { generatedaudioid: 'song', generatedtitle: '  A song ' } });
  // The id gets its ending here, and the title loses the spaces around it.
  expect([player.fileID, player.text]).toEqual(['song.mp3', 'A song']);
  QZ_ChangeManager.execUndo();
  expect([player.fileID, player.text]).toEqual(['', 'Before']);
  // A title of spaces is empty once trimmed, so the text from before stays.
  player.sendGenText({ data: { generatedaudioid: 'song', generatedtitle: ' ' } });
  expect(player.text).toBe('Before');
});

test('a picture waits for the first frame of a film that turns out to have no poster', async () => {
  const { editor, powerUp: player, all } = await openPowerUp<QZ_VideoPlayer_ID>(storedPowerUp('QZ_VideoPlayer_ID', 'fileID', ''));
  Object.assign(editor, { RENDER: true });
  // As one that was just made, it waits for its font and its pictures.
  Object.assign(player, { fileID: 'film.webm', loadedFamily: '' });
  player.redrawNow();
  expect(player.embedLoaded).toBe(false);
  // This must resolve even though the film fails to load; otherwise one missing film would hold up
  // the whole picture.
  await editor.whenLoaded();
  // There is no such film either, which is known by now.
  expect(all('video').map((film) => (film as HTMLVideoElement).error !== null)).toEqual([true]);
});

test('a picture waits for a film that is slow to come as long as for anything else', async () => {
  const { editor, powerUp: player } = await openPowerUp<QZ_VideoPlayer_ID>(storedPowerUp('QZ_VideoPlayer_ID', 'fileID', ''));
  Object.assign(editor, { RENDER: true });
  // With a setter that does nothing, the film neither loads nor fails, so the test alone decides
  // when it has come.
  const source = vi.spyOn(HTMLMediaElement.prototype, 'src', 'set').mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Runs even when an expectation fails. The setter belongs to the prototype of all media
  // elements, so later tests would otherwise get films without a source.
  onTestFinished(() => {
    vi.useRealTimers();
    source.mockRestore();
  });
  player.fileID = 'https://films.invalid/a.webm';
  player.redrawNow();
  // Half a minute without a word from the film does not make it count as loaded.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(player.embedLoaded).toBe(false);
  // The event is sent by hand, since an element without a source will not send it. The second that
  // follows lets timers run that were set in answer to it.
  player.playback.element.dispatchEvent(new Event('loadeddata'));
  await vi.advanceTimersByTimeAsync(1000);
  await expect.poll(() => player.embedLoaded).toBe(true);
});

test('a picture of the page has the model drawn once, and says why one is missing', async () => {
  const { editor, powerUp: viewer, inside } = await openPowerUp<QZ_3DModelViewer_ID>(storedPowerUp('QZ_3DModelViewer_ID', 'fileID', ''));
  Object.assign(editor, { RENDER: true });
  let drawings = 0;
  // Counts the `model-viewer` elements put directly into the body. Without `subtree` the observer
  // does not see those deeper in the page.
  const count = new MutationObserver((changes) => {
    for (const { addedNodes } of changes)
      for (const { localName } of addedNodes as NodeListOf<Element>) if (localName === 'model-viewer') drawings++;
  });
  count.observe(document.body, { childList: true });
  viewer.fileID = 'cube.glb';
  viewer.redrawNow();
  await expect.poll(() => drawings).toBe(1);
  // The element used for the drawing has to be taken away again.
  await expect.poll(() => document.querySelector('body > model-viewer')).toBe(null);
  // One that it began anew would have come by now.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(drawings).toBe(1);
  // There is no such file.
  await expect.element(inside).toHaveTextContent('Failed to load model.');
  count.disconnect();
});

test('a PDF that another host keeps for itself is opened there', async () => {
  const { powerUp: viewer } = await openPowerUp<QZ_PDFViewer_ID>(storedPowerUp('QZ_PDFViewer_ID', 'fileID', 'https://files.invalid/a.pdf'));
  const openURL = vi.fn();
  Object.assign(qz_main, { openURL });
  await page.elementLocator(viewer.ground).getByRole('button', { name: 'Open in the browser' }).click();
  expect(openURL.mock.calls).toEqual([['https://files.invalid/a.pdf', true]]);
});

test('two fingers zoom the model for whoever is inside it, and else the page', async () => {
  const { editor, powerUp: viewer } = await openPowerUp<QZ_3DModelViewer_ID>(storedPowerUp('QZ_3DModelViewer_ID', 'fileID', 'cube.glb'));
  // Starts a touch with two fingers 100 pixels apart on the model and tells whether the editor
  // took it as its own pinch. It ends that pinch at once, so the next call starts without one.
  const pinches = () => {
    const target = viewer.ground.querySelector('.player-model') as Element;
    const touches = [200, 300].map((clientX, identifier) => new Touch({ identifier, target, clientX, clientY: 100 }));
    target.dispatchEvent(new TouchEvent('touchstart', { touches, bubbles: true, cancelable: true }));
    const isPinched = editor.touchPinch !== null;
    editor.endTouchPinch();
    return isPinched;
  };
  expect(pinches()).toBe(true);
  // Once the user is inside the model, the same touch has to be left to it.
  viewer.openEditor();
  expect(pinches()).toBe(false);
});

test('Space on a control of a film does not scroll the board', async () => {
  const { powerUp: player, all } = await openPowerUp<QZ_VideoPlayer_ID>(storedPowerUp('QZ_VideoPlayer_ID', 'fileID', 'film.mp4'));
  player.openEditor();
  player.play();
  await expect.poll(() => all('media-play-button').length).toBe(1);
  // `composed` lets the key press leave a shadow root, and without `cancelable` the property
  // `defaultPrevented` would stay false whatever a listener does.
  const press = new KeyboardEvent('keydown', { key: ' ', bubbles: true, composed: true, cancelable: true });
  all('media-play-button')[0]?.dispatchEvent(press);
  expect(press.defaultPrevented).toBe(true);
});

test('a film ends with focus mode', async () => {
  const { powerUp: player } = await openPowerUp<QZ_VideoPlayer_ID>(storedPowerUp('QZ_VideoPlayer_ID', 'fileID', 'film.mp4'));
  player.startFocusMode();
  // The spy still calls the real `pause`, so the player stops as usual while the calls are
  // counted.
  const pause = vi.spyOn(player.playback, 'pause');
  player.stopFocusMode();
  expect([pause.mock.calls.length, player.presence.isInUse]).toEqual([1, false]);
});

/**
 * Each row has the stored name, then the files listed with the service, then those listed in file
 * mode. The service knows `plan.PDF` as `plan`, without its ending, while file mode keeps the full
 * name. A path with folders and an empty name give no file in either.
 */
const stored = [
  ['plan.PDF', ['plan'], ['plan.PDF']],
  ['lattico/store/plan.pdf', [], []],
  ['', [], []],
] as const;

test.each(stored)('the file "%s" of a PDF belongs to the project, or does not', async (fileID, ofService, ofFile) => {
  const { powerUp: viewer } = await openPowerUp<QZ_PDFViewer_ID>(storedPowerUp('QZ_PDFViewer_ID', 'text', 'A plan'));
  viewer.e2xml.setProperty('fileID', fileID);
  expect(viewer.getFileAssets()).toEqual(ofService);
  qz_main.FILEMODE = true;
  expect(viewer.getFileAssets()).toEqual(ofFile);
  qz_main.FILEMODE = false;
});

test('a new sound says within its bar what to do first', async () => {
  const { powerUp, inside } = await openPowerUp<FilePlayer>(storedPowerUp('QZ_AudioPlayer_ID', 'text', '', { w: 360, h: 72 }));
  const { top, bottom } = powerUp.element.getBoundingClientRect();
  // Both the words and the button must lie within the 72 pixels of the bar's height; touching its
  // edge already fails.
  for (const part of [inside.getByText('No sound yet'), inside.getByRole('button', { name: 'Upload' })]) {
    const box = part.element().getBoundingClientRect();
    expect([box.top > top, box.bottom < bottom]).toEqual([true, true]);
  }
});

test('a picture that a model has from elsewhere comes through the service', async () => {
  // The port marks the request: its digits stay readable even where this address is encoded within
  // another.
  const outside = 'https://127.0.0.1:40009/look.png';
  // Three corners of three numbers each, at 4 bytes a number, make the 36 bytes that the buffer
  // below declares.
  const corners = btoa(String.fromCharCode(...new Uint8Array(new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]).buffer)));
  const model = {
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    textures: [{ source: 0 }],
    images: [{ uri: outside }],
    accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] }],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    buffers: [{ byteLength: 36, uri: `data:application/octet-stream;base64,${corners}` }],
  };
  // Forgets what earlier tests loaded, so that `asked` sees the requests of this model alone.
  performance.clearResourceTimings();
  const view = new ModelView(() => {});
  document.body.append(view.element);
  const address = URL.createObjectURL(new Blob([JSON.stringify(model)]));
  view.show({ address, viewType: 'front', wireframe: false, interactionPrompt: false });
  const asked = () => performance.getEntriesByType('resource').flatMap(({ name }) => (/40009/.test(name) ? name : []));
  // The list must hold exactly this one address. A request that went straight to the other host
  // would stand in it as well and fail the test. The browser records full addresses, hence the
  // `URL` around the expected one.
  await expect.poll(asked).toEqual([new URL(seenThroughService(outside), location.href).href]);
  view.element.remove();
});
