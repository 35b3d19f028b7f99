/*
 * A design and a wireframe full of different elements are drawn in several surroundings, and each
 * drawing is compared with the one in the author's editor. The surroundings are a second
 * application, a public view, the PNG and PDF exports, and a project file opened while the service
 * cannot be reached. Screenshots come from look, exported pictures from exported, and difference
 * turns two of them into a percentage. The loop over zooms only draws, without comparing. A second
 * test checks the paper size and the selectable words of a PDF.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import pixelmatch from 'pixelmatch';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { ProjectFolder } from '#app/files/ProjectFolder.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject, pageXML } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { keepToLookAt } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

const link = 'https://quazel.example/boards/spring';
const data = [
  { label: 'Spring', value: 34 },
  { label: 'Summer', value: 58 },
  { label: 'Autumn', value: 41 },
];
/**
 * These chart kinds get two values for each label: Spring has 34 and 17.
 */
const series = data.map(({ label, value }) => ({ label, value: [value, value / 2] }));
/**
 * The fourteen kinds fill two rows of seven below the other elements. The ninth, grouped, has
 * index 8 and so stands at x 230 and y 920. The last chart ends at 1350 by 1030, still within the
 * page of 1400 by 1060.
 */
const kinds = 'bar column area pie donut ring progress waffle grouped stacked scatter heatmap treemap radar'.split(' ');

/** The picture was stored for another host, and for the project that this one is a copy of. */
const photo = 'https://old.example/app/lattico/company/acme/projects/before/images/photo';
/**
 * The ids "a" and "b" are there for the line, which names its two ends by them.
 */
const els = [
  {
    type: 'text',
    text: 'Make every day count',
    curve: 30,
    size: 70,
    weight: 800,
    x: 350,
    y: 20,
    w: 700,
    fill: { type: 'linear', angle: 90, stops: ['#f97316', '#8b5cf6'] },
  },
  {
    type: 'text',
    text: 'Plan the **week** on Monday\nWrite it *down*, with a ==reason==',
    list: 'bullet',
    accent: '#f97316',
    size: 26,
    x: 40,
    y: 240,
    w: 380,
  },
  { type: 'text', text: 'Loud and clear', font: 'Anton', size: 40, x: 40, y: 400, w: 380 },
  {
    type: 'image',
    src: photo,
    mask: 'hexagon',
    x: 480,
    y: 240,
    w: 260,
    h: 240,
    stroke: '#ffffff',
    sw: 8,
    shadow: { x: 0, y: 8, blur: 24, op: 0.4 },
  },
  { id: 'a', type: 'shape', x: 800, y: 250, w: 160, h: 80, radius: 14, fill: '#1c7ce2' },
  {
    id: 'b',
    type: 'shape',
    shape: 'ellipse',
    x: 1140,
    y: 380,
    w: 180,
    h: 90,
    fill: { type: 'pattern', kind: 'dots', color: '#f97316' },
    stroke: '#f97316',
  },
  { type: 'line', from: 'a', to: 'b', sw: 4, cap2: 'arrow', style: 'curve' },
  {
    type: 'map',
    focus: ['ES', 'PT'],
    regions: [
      { id: 'ES', value: 10 },
      { id: 'PT', value: 20 },
    ],
    x: 40,
    y: 500,
    w: 380,
    h: 260,
  },
  { type: 'qr', data: link, x: 460, y: 520, w: 240, h: 240 },
  { type: 'icon', icon: 'lightbulb', x: 740, y: 520, w: 80, h: 80, color: '#eab308' },
  {
    type: 'table',
    x: 860,
    y: 520,
    w: 480,
    h: 240,
    stroke: '#cbd5e1',
    rows: [
      ['Name', 'Team'],
      ['Ada', 'Design'],
      ['Grace', 'Engineering'],
    ],
  },
  ...kinds.map((kind, index) => ({
    type: 'chart',
    kind,
    size: 12,
    x: 40 + (index % 7) * 190,
    y: 790 + Math.floor(index / 7) * 130,
    w: 170,
    h: 110,
    data: /grouped|stacked|scatter|heatmap|radar/.test(kind) ? series : data,
  })),
];
const designData = encodeDocument({
  pages: [{ w: 1400, h: 1060, bg: { type: 'linear', angle: 160, stops: ['#fff7ed', '#e0f2fe'] }, els }],
});
/**
 * A width of 700 shows the page of 1400 at half size, so the drawing is 530 high. The component
 * has 28 more than that.
 */
const design = `<component type="QZ_Design_ID" eid="d" cid="d" x="20" y="20" w="700" h="558"><settings>
  <property name="designData" type="String">${designData}</property></settings></component>`;

/**
 * The toggle and the input both stand at 0, 0 and name the box "form" as their parent, so this
 * also covers the box's horizontal layout and a child with fillW.
 */
const nodes = [
  { id: 'bar', type: 'navbar', x: 0, y: 0, w: 700, h: 64, props: { brand: 'Marlow' } },
  { id: 'photo', type: 'image', x: 24, y: 88, w: 200, h: 140, props: { src: photo } },
  {
    id: 'words',
    type: 'text',
    x: 248,
    y: 88,
    w: 420,
    h: 80,
    props: { text: 'Make **every day** count, and write down *what* comes next.' },
  },
  { id: 'go', type: 'button', x: 248, y: 180, w: 160, h: 44, props: { text: 'Sign up', icon: 'plus' }, style: { accent: '#6d28d9' } },
  { id: 'table', type: 'table', x: 24, y: 250, w: 400, h: 160 },
  { id: 'chart', type: 'barchart', x: 444, y: 250, w: 232, h: 160 },
  { id: 'form', type: 'box', x: 24, y: 430, w: 652, h: 76, props: { layout: 'horizontal', align: 'center' } },
  { id: 'news', type: 'toggle', x: 0, y: 0, w: 180, h: 28, parent: 'form' },
  { id: 'mail', type: 'input', x: 0, y: 0, w: 300, h: 44, parent: 'form', fillW: true, props: { label: '' } },
];
const wireframe = `<component type="QZ_Wireframe_ID" eid="d" cid="d" x="20" y="20" w="700" h="558"><settings>
  <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'none' })}</property>
  <property name="device" type="String">none</property><property name="wireTheme" type="String">hifi</property>
  <property name="fontType" type="String">lato</property></settings></component>`;

const green = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#2f6b4f' } })
  .png()
  .toBuffer();

/** The drawing alone, at this zoom. */
async function look(window: Page, name: string, zoom = 1): Promise<Buffer> {
  // The zoom is handed over as an argument because the function runs in the window, where the
  // variables of this module do not exist.
  await window.evaluate((zoom) => {
    const { editorController: editor } = qz_main;
    editor?.zoomTo(zoom);
    editor?.showBox({ x: 0, y: 0, width: 740, height: 570 });
  }, zoom);
  // The component may not be there yet. The empty object then gives undefined and the wait goes
  // on, where reading from nothing would throw.
  await window.waitForFunction(() => Reflect.get(qz_main.editorController?.page?.getComponentByCID('d') ?? {}, 'embedLoaded'));
  const picture = await window.locator('#d .powerup-drawing').screenshot();
  await keepToLookAt(`${name}.png`, picture);
  return picture;
}

/** What the export makes of it, which has some room around. */
async function exported(window: Page, component: string, { id, company }: ProjectRecord, type: 'png' | 'pdf'): Promise<Buffer> {
  // This function is sent to the window as text, so everything it needs comes in through its one
  // argument.
  const draw = async ({ project, page, type }: { project: object; page: string; type: string }) => {
    const { bytes } = await Reflect.get(globalThis, 'shell').drawSheet(
      project,
      { layers: [page], background: '#ffffff' },
      { type, scale: 1 },
    );
    // As Base64 the bytes leave the window as a plain string, and Buffer turns them back outside.
    return bytes.toBase64();
  };
  const file = Buffer.from(
    await window.evaluate(draw, { project: { id, company, fonts: '' }, page: pageXML([component]), type }),
    'base64',
  );
  // At 96 dots per inch one CSS pixel becomes one pixel, which matches the PNG at scale 1. The
  // final hyphen makes pdftoppm read the PDF from its input. The raised maxBuffer allows 256 MiB
  // of output, where the default would make the call throw on a large picture.
  const picture = type === 'png' ? file : execFileSync('pdftoppm', ['-png', '-r', '96', '-'], { input: file, maxBuffer: 2 ** 28 });
  // Twelve pixels of the room at the left and top are cut away. What remains is 700 by 530, the
  // size of the drawing in the editor.
  return sharp(picture).extract({ left: 12, top: 12, width: 700, height: 530 }).png().toBuffer();
}

/** How many of a hundred pixels differ, apart from how letters are smoothed. */
async function difference(one: Buffer, other: Buffer): Promise<number> {
  // Half of 700 by 530. Both pictures are brought to this size because pixelmatch refuses buffers
  // of different sizes.
  const [width, height] = [350, 265];
  // The blur evens out the edges of letters, which screens and PDF tools smooth differently.
  // pixelmatch reads four bytes for each pixel, hence ensureAlpha and raw.
  const [ours, theirs] = await Promise.all(
    [one, other].map((each) => sharp(each).resize(width, height, { fit: 'fill' }).blur(1.5).ensureAlpha().raw().toBuffer()),
  );
  // The count of differing pixels is divided by 92750 pixels in all. The limit of 0.2 used below
  // therefore allows 185 of them.
  return (pixelmatch(ours as Buffer, theirs as Buffer, undefined, width, height, { threshold: 0.1 }) / (width * height)) * 100;
}

test.each([
  ['design', design],
  ['wireframe', wireframe],
])('a %s looks the same to a co-editor, a visitor, in pictures, and in a file without a network', async (kind, component) => {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const project = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  await projects.create(user, { id: 'spring', title: 'Spring', projectType: 'uidrawing', drawingType: 'wireframe', data: project });
  await projects.savePage(user, { projectid: 'spring', eid: 'first', name: 'First', data: pageXML([component]) });
  // The project is made public because the visitor further down opens it without signing up.
  await projects.updateProjectPublic(user, { id: 'spring', share: true }, null);
  const picture = { project: 'spring', uid: 'photo', filename: 'photo.png', mime: 'image/png' };
  // The uid "photo" is the last part of the old address in the component. That is the link between
  // the stored address and this upload.
  await service.upload(user, 'upload', picture, new Uint8Array(green));
  const info = await projects.getProjectInfoData(user.company, 'spring');
  const editor = await openEditor(app, user, info);
  // This drawing is the measure for the others, so a fault that shows everywhere alike would not
  // be found by the comparison.
  const first = await look(editor, 'editor');
  const others: Record<string, Buffer> = {};

  // Very small and very large drawings only have to finish loading. They are kept to look at but
  // do not enter the comparison.
  for (const zoom of [0.1, 4]) await look(editor, `editor-${zoom}`, zoom);
  // A second application with the address of the first one's service opens the same project, as a
  // colleague's machine would.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  others.colleague = await look(await openEditor(second, user, info), 'colleague');

  const stranger = await openStranger();
  await stranger.setViewportSize({ width: 1600, height: 1000 });
  await stranger.goto(`${await app.serviceUrl()}view/spring`);
  // The page may not have run its scripts yet. Asking through globalThis gives undefined then,
  // while the bare name would throw.
  await stranger.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  others.visitor = await look(stranger, 'visitor');

  for (const type of ['png', 'pdf'] as const) {
    // The export gets the XML of the component itself and does not photograph the open page. The
    // editor window only lends its shell.
    others[type] = await exported(editor, component, info, type);
    await keepToLookAt(`${type}.png`, others[type]);
  }

  const path = join(app.profileFolder, 'Spring.wire');
  // The project file is put together by hand with the same page and picture, so it needs nothing
  // from the service.
  const unpacked = await ProjectFolder.create(app.profileFolder);
  await unpacked.create('spring', project);
  await unpacked.write('pages/first.xml', pageXML([component]));
  await unpacked.write('images/photo', green);
  await unpacked.save(path);
  // With this editor closed, the editor asked for below is the one that opens the file.
  await editor.close();
  const [window] = app.pages as [Page];
  // The route belongs to the whole browser context, so it also holds for the window that opens
  // next. From here on requests to the service fail.
  await window.context().route(`${await app.serviceUrl()}**`, (route) => route.abort());
  // The answer is laid ready before the dialog is asked for, and the path is chosen through that
  // dialog before the editor opens it.
  await app.answer('showOpenDialog', [path]);
  await app.ask(window, 'showOpenDialog');
  await app.ask(window, 'openWindow', `editor.html?${new URLSearchParams({ file: path })}`);
  const file = await app.page('editor');
  await file.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  others.file = await look(file, 'file');

  const differences = await Promise.all(
    Object.entries(others).map(async ([name, other]) => [name, await difference(first, other)] as const),
  );
  // Filtering first makes a failure list the names and percentages of the drawings that went
  // astray.
  expect(differences.filter(([, share]) => share > 0.2)).toEqual([]);
  // The wireframe has no QR code, so its list is empty and the loop does nothing.
  for (const picture of kind === 'design' ? [first, others.png as Buffer] : []) {
    const file = join(app.profileFolder, 'picture.png');
    await writeFile(file, picture);
    // With --raw zbarimg prints the bare content, followed by a line break that trim removes. When
    // it finds no code it exits with an error and execFileSync throws, which fails the test too.
    const read = execFileSync('zbarimg', ['--raw', '-q', file]);
    expect(String(read).trim()).toBe(link);
  }
});

test('the PDF of a print format has its size on paper, and its words as text', async () => {
  // What is in more comes last and wins: the second text gets y 400 instead of 100, and a shadow.
  const words = (id: string, text: string, more = {}) => ({
    id,
    type: 'text',
    text,
    font: 'Anton',
    size: 90,
    x: 100,
    y: 100,
    w: 1000,
    ...more,
  });
  const shadow = { x: 6, y: 6, blur: 10, color: '#000000', op: 0.5 };
  // These are the pixels of an A4 sheet at 150 dots per inch. Counted as CSS pixels the page would
  // be 930 points wide, while A4 has 595, so the export must take the paper size into account.
  const page = { w: 1240, h: 1754, bg: '#fef3c7', els: [words('a', 'Flea market'), words('b', 'Sunday at ten', { y: 400, shadow })] };
  const data = encodeDocument({ preset: 'a4', pages: [page] });
  const flyer = `<component type="QZ_Design_ID" eid="d" cid="d" x="20" y="20" w="300" h="452"><settings>
    <property name="designData" type="String">${data}</property></settings></component>`;
  const app = await shareApplication();
  const { editor } = await openProject(app, [flyer]);
  // The flyer covers 20 to 320 by 20 to 472, so this click selects it for the export.
  await new Hand(editor).click([200, 300]);
  await editor.locator('.qz-btn').getByText('Export', { exact: true }).click();
  await editor.getByRole('menuitem', { name: 'Download…' }).click();
  const dialog = editor.getByRole('dialog', { name: 'Download design' });
  await dialog.getByRole('button', { name: 'PDF' }).click();
  await dialog.getByText('210 × 297 mm').waitFor();
  await dialog.getByRole('button', { name: 'Download' }).click();
  // This design has no text property, and its download is named after the format.
  const file = join(app.profileFolder, 'downloads', 'A4 page.pdf');
  await expect.poll(() => existsSync(file)).toBe(true);
  // The file can exist before it is complete. pdfinfo then fails, and the poll asks again.
  await expect.poll(() => execFileSync('pdfinfo', [file]).toString()).toMatch(/Page size: .*\(A4\)/);
  // The words are found only if they are text in the PDF and not shapes or pixels. The second one
  // has a shadow, so that must not turn it into a picture either.
  expect(execFileSync('pdftotext', [file, '-']).toString()).toMatch(/Flea market\s+Sunday at ten/);
});
