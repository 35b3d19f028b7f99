/*
 * Two browser tests. The first drives the AI tool panels from one end to the other: a scripted
 * model answers for colours and for the review, and a small local server supplies both the
 * generated picture and a shop page. Results are read back from the components of the board, and
 * at the end from the text of an exported PDF. Its steps build on each other, since later checks
 * index components by the order in which they were placed. The second test renders a mobile screen
 * to HTML and measures that nothing reaches past the right edge.
 */
import { execFileSync } from 'node:child_process';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { ScreenWidget } from '#contract/ai/screen.ts';
import { htmlOfScreen } from '#service/ai/layouts/screen-html.ts';
import { startTestModel } from '#service/ai/model/startTestModel.ts';
import { glimpse } from './harness/glimpse.ts';
import { openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { startApplication } from './harness/start-application.ts';

/**
 * One id serves as eid, cid and visible text, so a test can fetch the component by that id and
 * also recognise it on the board.
 */
const component = (type: string, id: string, x: number) =>
  `<component type="${type}" eid="${id}" cid="${id}" x="${x}" y="60" w="160" h="40"><settings><property name="text" type="String">${id}</property></settings></component>`;

/**
 * Made once while the module loads. The same bytes are the answer of the picture generator and the
 * image embedded in the shop page.
 */
const picture = await sharp({ create: { width: 300, height: 200, channels: 3, background: 'teal' } })
  .png()
  .toBuffer();

/**
 * The script would empty the body if it ran, so a heading that still reaches the board shows the
 * elements were not lost to it. The stylesheet address is relative: seen from /shop it resolves to
 * /look/shop.css, which must stay a key of the answers below.
 */
const page = `<title>Shop</title><link rel="stylesheet" href="look/shop.css"><script>document.body.remove()</script>
  <h1>Bike shop</h1><img src="data:image/png;base64,${picture.toString('base64')}"><p>Open today</p>`;

/** Draws pictures, and has a page of the web. */
async function startWeb(): Promise<string> {
  // Looked up by the exact request URL, query included. Anything else gets an empty plain text
  // with status 200, not a 404.
  const answers: Record<string, [type: string, body: string]> = {
    '/v1/models': ['application/json', '{"data":[{"id":"brush"}]}'],
    '/v1/images/generations': ['application/json', JSON.stringify({ created: 1, data: [{ b64_json: picture.toString('base64') }] })],
    '/shop': ['text/html', page],
    '/look/shop.css': ['text/css', 'h1 { color: #cc0000 }'],
  };
  const server = createServer((request, response) => {
    const [type, body] = answers[request.url ?? ''] ?? ['text/plain', ''];
    response.setHeader('content-type', type).end(body);
  });
  // Port 0 lets the system choose a free port. The number exists only once the server listens, so
  // the address may be read only after this wait.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Binds the server to the running test, so startWeb has to be called from inside one.
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * Sent as the model's answer and later looked for in the PDF. The score is on a scale of ten here
 * and appears there as 65 of 100.
 */
const review = {
  summary: 'A short page.',
  strengths: ['One sees everything at once.'],
  improvements: [{ title: 'Ōrder', problem: 'Nothing leads the eye.', advice: 'Make the heading larger.' }],
  overallscore: 6.5,
};

/** What stands on the page: the kind of each component, with its text and colours. */
const drawn = (editor: Page) =>
  editor.evaluate(() =>
    (qz_main.editorController?.page?.childComponents.data ?? []).map((each) => {
      // The result of evaluate is serialised on its way out of the browser, so plain fields are
      // picked instead of returning the live components.
      const { NAME, text, fontColor, fillColors, imageID } = each as typeof each & Record<string, string>;
      return { NAME, text, fontColor, fillColors, imageID };
    }),
  );

test('the panels of the AI tools bring pictures, colours and pages of the web, and a review that can be kept', async () => {
  // Read anew at each request, so setting it halfway through the test turns the refusal of
  // pictures into a review without a restart.
  let sees = false;
  const model = await startTestModel(({ messages }) => {
    // Colour requests are recognised by the wording of their first message. Changing that prompt
    // means changing this pattern, or the request falls through to the review answers.
    if (/You choose colours/.test(JSON.stringify(messages[0]))) return JSON.stringify({ colors: ['#112233', '#AABBCC', '#FF8800'] });
    return sees ? JSON.stringify(review) : { status: 400, error: 'image input is not supported' };
  });
  onTestFinished(() => model.close());
  const web = await startWeb();
  const app = await startApplication({ settings: { QZ_AI: model.url, QZ_AI_PICTURES: `${web}/v1`, QZ_FETCH_PRIVATE: 'true' } });
  const { editor } = await openProject(app, [
    component('QZ_Text', 'Words', 60),
    component('QZ_Rectangle2', 'Box', 260),
    component('QZ_ImageComp', 'Frame', 460),
  ]);
  const panel = editor.locator('.ai-tool');
  const press = (name: string) => panel.getByRole('button', { name, exact: true }).first().click();
  const open = (tool: string) => editor.locator(`[data-id=${tool}]`).click();
  const goBack = () => panel.locator('.ai-tool-back').click();

  await editor.keyboard.press('/');
  await open('generate_image');
  // Pressed while the prompt is still empty, to bring up the warning, which is closed before the
  // field is filled.
  await press('Draw');
  await editor.getByRole('alertdialog', { name: 'Prompt cannot be empty.' }).getByRole('button').click();
  await panel.getByLabel('What it should show').fill('A lighthouse');
  // Veka comes, and goes again, also while one writes.
  for (const state of ['visible', 'hidden'] as const) {
    await editor.keyboard.press('Control+j');
    await editor.locator('#qzHalvoroInput').waitFor({ state });
  }
  await press('Draw');
  // Frame is selected first because the picture is expected to land in it: it was placed third,
  // hence index 2 below.
  await editor.evaluate(() => qz_main.editorController?.selectItems([qz_main.editorController.getComponentById('Frame') as never]));
  await press('Add to images');
  await editor.locator('.images-library').getByRole('button', { name: 'aiimage.png', exact: true }).waitFor();
  await expect.poll(async () => (await drawn(editor))[2]?.imageID).toMatch(/./);

  await editor.getByRole('button', { name: 'AI tools' }).click();
  await goBack();
  await open('generate_colors');
  await panel.getByLabel('What they are for').fill('A bank');
  await press('Find colours');
  await editor.evaluate(() => qz_main.editorController?.selectAll());
  await press('Give #FF8800 to the selection');
  // An array must match in length too, so the board holds exactly three components here. The empty
  // object accepts whatever the image component has.
  await expect.poll(() => drawn(editor)).toMatchObject([{ fontColor: '#FF8800' }, { fillColors: ['#FF8800', '#FF8800'] }, {}]);

  // The panel refuses addresses of this machine.
  const read = (includeImages: boolean) =>
    editor.evaluate(
      async ({ prompt, includeImages }) => void (await qz_main.rtc?.aiToolSync({ prompt, includeImages } as never, 'genui4url')),
      { prompt: `${web}/shop`, includeImages },
    );
  await read(true);
  // The colour stands only in the stylesheet, so matching it proves that the linked file was
  // fetched and applied.
  const shop = [{ text: 'Bike shop', fontColor: '#cc0000' }, { imageID: expect.stringMatching(/./) }, { text: 'Open today' }];
  await expect.poll(async () => (await drawn(editor)).slice(-3)).toMatchObject(shop);
  // The same texts are already there from the first reading. The differing imageID is what lets
  // the poll tell the new components from the old.
  await read(false);
  await expect
    .poll(async () => (await drawn(editor)).slice(-3))
    .toMatchObject([{ text: 'Bike shop' }, { imageID: '' }, { text: 'Open today' }]);

  await goBack();
  await open('generate_review');
  await press('Review the page');
  await editor.getByText('This model cannot see pictures.').first().waitFor();
  sees = true;
  await press('Review the page');
  const file = join(app.profileFolder, 'review.pdf');
  await app.answer('showSaveDialog', file);
  await glimpse(editor, 'PDF exported', () => press('Save as PDF'));
  // Text from a PDF is broken where its lines wrap. Collapsing white space lets a sentence match
  // wherever it was broken.
  const report = execFileSync('pdftotext', [file, '-']).toString().replaceAll(/\s+/g, ' ');
  for (const words of ['First', '65 of 100', 'One sees everything at once.', 'Ōrder', 'Nothing leads the eye.', 'Make the heading larger.'])
    expect(report).toContain(words);
});

test('what has no room beside each other on a phone goes below, within the screen', async () => {
  const page = await openStranger();
  await page.setViewportSize({ width: 390, height: 844 });
  const row = (...widgets: [ScreenWidget, string][]) => widgets.map(([widget, text]) => ({ widget, text, items: ['Milk', 'Bread'] }));
  const rows = [
    row(['title', 'General settings'], ['checkbox', 'Enable notifications'], ['checkbox', 'Enable privacy']),
    row(['text field', 'Email'], ['text field', 'Password'], ['button', 'Save all of it']),
    row(['title', 'Orders'], ['list', 'Items']),
  ];
  const menu = ['Home', 'Settings', 'Add a new item', 'View the whole list', 'Delete the list'];
  await page.setContent(htmlOfScreen({ title: 'Settings', device: 'mobile', menu, sections: [{ rows }] }));
  // Takes the right edge of each element in the body. A button that stayed beside its neighbours
  // and ended at 412 would exceed 390 and fail.
  const ends = await page.locator('body *').evaluateAll((all) => all.map((each) => each.getBoundingClientRect().right));
  expect(Math.max(...ends)).toBeLessThanOrEqual(390);
});
