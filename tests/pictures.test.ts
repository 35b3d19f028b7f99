import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '../contract/managers/QZ_ProjectManager.ts';
import { proofOf } from '../contract/remote-call.ts';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

const wall = '<component type="QZ_Rectangle2" eid="wall" cid="wall" x="0" y="0" w="1100" h="700"><settings></settings></component>';

/** The colour in the middle of a picture. */
async function middleOf({ address, headers }: { address: string; headers: HeadersInit }): Promise<number[]> {
  const picture = await createImageBitmap(await (await fetch(address, { headers })).blob());
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  return [...context.getImageData(picture.width / 2, picture.height / 2, 1, 1).data];
}

async function paint(editor: Page, colour: string): Promise<void> {
  const fill = (colour: string) => qz_main.editorController?.getComponentById('wall')?.e2xml.addPropArray('fillColors', [colour, colour]);
  await editor.evaluate(fill, colour);
  await editor.evaluate(() => qz_main.editorController?.saveProject());
}

test('a project shows what was saved last, also when the application ends at once', async () => {
  const app = await startApplication();
  const { editor, user, project } = await openProject(app, [wall]);
  const picture = async () => {
    const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
    return (await projects.getProjectInfoData(project.company, project.id)).thumbnailURL;
  };
  const colour = async () => {
    const address = await picture();
    return address && (await app.page('signin')).evaluate(middleOf, { address, headers: proofOf(user) });
  };
  for (const colour of ['#ff0000', '#00ff00', '#0000ff']) await paint(editor, colour);
  await expect.poll(colour, { timeout: 20_000 }).toEqual([0, 0, 255, 255]);
  expect(app.pages.filter((page) => page.url().includes('render.html'))).toHaveLength(1);

  await paint(editor, '#ff0000');
  await app.restart();
  expect(await colour()).toEqual([255, 0, 0, 255]);
});
