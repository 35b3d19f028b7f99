/*
 * Follows a recorded browser tab from the clip library onto a video, as two people see it. Ada's
 * window does the work, while Grace's, in a second application on the same service, is asked for
 * the scenes, so those checks also show that the change has reached her. ffmpeg makes the
 * recording, and a made-up event log says where it was clicked. The drops and undos build on each
 * other, so each result is awaited before the next step.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import type { QZ_ClipManager } from '#contract/managers/QZ_ClipManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import { giveClip } from './harness/give-clip.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

const text = { id: 't', type: 'text', text: 'How to order', x: 60, y: 40, w: 700, size: 60 };
const videoData = encodeDocument({ pages: [{ id: 'first', w: 1280, h: 720, dur: 3, els: [text] }] });
const video = `<component type="QZ_VideoMaker_ID" eid="v" cid="v" x="20" y="20" w="640" h="388"><settings>
  <property name="videoData" type="String">${videoData}</property></settings></component>`;

/** Six seconds of a tab, clicked in the second and fourth. This process goes on meanwhile, so it hears of connections that the service closes. */
async function recording(): Promise<Buffer<ArrayBuffer>> {
  const source = ['-f', 'lavfi', '-i', 'testsrc=size=640x360:rate=10:duration=6'];
  const options = ['-v', 'error', ...source, '-c:v', 'libvpx', '-f', 'webm', '-'];
  // The film comes through stdout and has to stay bytes, as decoding it to text would spoil it.
  // Node stops a child that writes more than maxBuffer, which is 1 MiB unless raised; here there
  // is room for 64 MiB.
  const { stdout } = await promisify(execFile)('ffmpeg', options, { encoding: 'buffer', maxBuffer: 2 ** 26 });
  return Buffer.from(stdout);
}
/**
 * Each is a time in milliseconds, then x and y in pixels of the 640 by 360 picture: a quarter and
 * three quarters of the way across and down.
 */
const clicks = [
  [1500, 160, 90],
  [4500, 480, 270],
];
const events = JSON.stringify({ surface: 'browser', w: 640, h: 360, samples: clicks, clicks });

/** Runs in a window: of each scene its length, and of its recording how long it is and when it comes nearer. */
const scenes = () => {
  // Until the component is there the empty object makes the result undefined, and the poll asks
  // again.
  const { document } = (qz_main.editorController?.page?.getComponentByCID('v') ?? {}) as Partial<QZ_VideoMaker_ID>;
  return document?.pages.map(({ dur, els }) => {
    const clip = els.find((element) => element.type === 'clip');
    // A click at 1.5 s gives 1-2.9 and one at 4.5 s gives 4-5.9: from half a second before it to
    // 1.4 s after.
    return [dur, clip && Math.round(clip.vdur ?? 0), clip?.zooms?.map(({ t0, t1 }) => `${t0}-${t1}`).join()];
  });
};

test('a recording on a video comes nearer to what was clicked; a second one gets its own scene, which others see and one undo takes back', async () => {
  const app = await shareApplication();
  const { editor: ada, user, project } = await openProject(app, [video], 'mindcove');
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, member.username, 'Editor');
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const grace = await openEditor(second, { ...member, firstName: 'Grace' }, project, 'mindcove-editorview');

  // From the browser it comes into the library, and from there onto the video.
  const key = await service.manager<QZ_ClipManager>('QZ_ClipManager', user).connectBrowser(user);
  await giveClip(key, 'Order', 'clip:video', { video: await recording(), events });
  await ada.getByRole('button', { name: '1 clip', exact: true }).click();
  await ada.getByRole('checkbox', { name: 'Import Order' }).check();
  await ada.getByRole('button', { name: 'Import 1 clip into this board' }).click();
  // The import itself puts something on the board beside the video. Waiting for it keeps it ahead
  // of the drops, so the two undos at the end meet the drops alone.
  const things = () => ada.evaluate(() => qz_main.editorController?.page?.childComponents.data.length);
  await expect.poll(things).toBe(2);
  const drop = () =>
    ada.evaluate(async () => {
      const library = await qz_main.editorController?.use('imageController');
      await library?.listImages();
      const [entry] = library?.imageCollection ?? [];
      const target = qz_main.editorController?.page?.getComponentByCID('v') ?? null;
      await library?.dropEntry(`qzImgItem${entry?.id}`, { x: 340, y: 240 }, target);
    });
  await drop();
  await expect.poll(() => grace.evaluate(scenes)).toEqual([[3, 6, '1-2.9,4-5.9']]);

  // The first scene already has a recording and keeps its 3 seconds. The same entry dropped again
  // makes a scene as long as the recording, 6.
  await drop();
  await expect
    .poll(() => grace.evaluate(scenes))
    .toEqual([
      [3, 6, '1-2.9,4-5.9'],
      [6, 6, '1-2.9,4-5.9'],
    ]);
  await ada.keyboard.press('Control+z');
  await expect.poll(() => grace.evaluate(scenes)).toEqual([[3, 6, '1-2.9,4-5.9']]);
  await ada.keyboard.press('Control+z');
  await expect.poll(() => grace.evaluate(scenes)).toEqual([[3, undefined, undefined]]);
});
