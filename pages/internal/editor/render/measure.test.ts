/*
 * Checks the way from the HTML of a page to components of the editor: `measureHTML` lists what the
 * page paints, and `componentsOf` turns that list into components. The first test goes on into the
 * editor and compares a screenshot of the page with one of its remake; the others feed in small
 * pages and compare kinds, words, places and colours. Several of them skip the first component,
 * which is the ground of the page.
 */
import '#styles/index.css';
import pixelmatch from 'pixelmatch';
import { expect, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import type { PaintObject } from '#contract/paint-object.ts';
import { editThings } from '../generating/edit-things.ts';
import { loadAITools } from '../generating/load-ai-tools.ts';
import { componentsOf } from '../generating/screens/components-of.ts';
import { keepPictures } from '../generating/screens/keep-pictures.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { measureHTML } from './measure.ts';

/**
 * Measuring and the holder of the screenshots share this width, so that lines wrap at the same
 * places.
 */
const width = 390;
const measure = async (html: string) => JSON.parse(await measureHTML(html, width)) as PaintObject[];

/**
 * The script at the end would remove the body if it ran, and there would be nothing left to
 * measure.
 */
const signIn = `<!doctype html><style>
  * { box-sizing: border-box; margin: 0 } body { padding: 24px; font: 16px/1.4 "Source Sans Pro", sans-serif; background: #eef3f1; color: oklch(0.3 0.02 160) }
  h1 { font-size: 28px } .card { margin-top: 16px; padding: 20px; background: #fff; border: 1px solid #ccd5d1; border-radius: 12px }
  input[type=text] { width: 100%; height: 40px; margin: 8px 0 16px; border: 1px solid #b8c1bd; border-radius: 6px }
  button { width: 100%; height: 44px; border: 0; border-radius: 6px; background: #00795a; color: #fff; font: bold 16px "Source Sans Pro" }
  </style><h1>Welcome back</h1><div class="card"><p>Your address, as you gave it when you signed up</p><input type="text"><button>Sign in</button></div>
  <script>document.body.remove()</script>`;

test('a measured page that is made anew of components looks like itself', async () => {
  const objects = await measure(signIn);
  const kinds = componentsOf(objects).map(({ t }) => t.replace('QZ_', ''));
  expect(kinds).toEqual(['Rectangle2', 'Text', 'Rectangle2', 'Text', 'TextInput2', 'Button2']);

  const { editor } = await openTestEditor({
    one: '<component type="Page" w="800" h="600"><settings></settings><children></children></component>',
  });
  const [ground] = await (await loadAITools(editor)).showResults({ aitype: 'genui', paintObjects: objects });
  expect(editor.page?.undo).toHaveLength(1);
  // The corner of the ground is later taken off the place of each component: one that lies 24 to
  // the right of it gets a left of 24px in the holder, wherever the results were put on the page.
  const { x = 0, y = 0, height = 0 } = ground ?? {};
  const holder = document.createElement('div');
  Object.assign(holder.style, {
    position: 'fixed',
    inset: '0 auto auto 0',
    width: `${width}px`,
    height: `${height}px`,
    overflow: 'hidden',
    zIndex: '99',
  });
  document.body.append(holder);
  // This frame has no sandbox, so the script that empties the page is cut out first.
  const frame = Object.assign(document.createElement('iframe'), { srcdoc: signIn.replace(/<script.*/, '') });
  Object.assign(frame.style, { border: '0', width: '100%', height: '100%' });
  holder.append(frame);
  await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  const asked = await pictureOf(holder);
  // The frame goes before the copies come, or the second picture would show the page itself
  // beneath them.
  frame.remove();
  for (const component of editor.page?.childComponents.data ?? []) {
    component.renderNow();
    const copy = component.element.cloneNode(true) as HTMLElement;
    Object.assign(copy.style, { left: `${component.x - x}px`, top: `${component.y - y}px` });
    holder.append(copy);
  }
  const made = await pictureOf(holder);
  // `pixelmatch` returns how many pixels differ by more than the threshold. Divided by the area
  // that is a share: 3000 of 100000 pixels would already fail. Both pictures must have the same
  // size, which the holder sees to.
  const share = pixelmatch(asked.data, made.data, undefined, asked.width, asked.height, { threshold: 0.2 }) / (asked.width * asked.height);
  expect(share).toBeLessThan(0.03);

  // A line with other words covers nothing below it.
  const page = editor.page ?? expect.fail('No page');
  const heading =
    page.childComponents.data.find((component) => component.height > 30 && 'wordsWidth' in component) ?? expect.fail('No heading');
  // The edit changes this same component, so its old height has to be read first.
  const { height: before } = heading;
  await editThings(editor, page, { do: 'edit', c: [{ id: heading.cid, text: 'Welcome back to us' }], removed: [], isFree: false });
  // A second line of this 28px heading would add far more than 8 pixels.
  expect(heading.height).toBeLessThan(before + 8);
});

async function pictureOf(element: HTMLElement): Promise<ImageData> {
  const base64 = await screen.screenshot({ element, save: false });
  const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
  await picture.decode();
  // The size is that of the decoded screenshot, whose pixels can be denser than those of CSS.
  const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  canvas.drawImage(picture, 0, 0);
  return canvas.getImageData(0, 0, picture.width, picture.height);
}

test('ticks take their words along, charts their data, and what nobody sees is left out', async () => {
  // Commas part the cells in the text of a chart, so the one in the first label has to come out
  // escaped.
  const values = JSON.stringify({ labels: ['Oslo, north', 'Bergen'], datasets: [{ data: [3, 4] }, { data: [5, 6] }] });
  const objects =
    await measure(`<label><input type="checkbox" checked>Stay</label><select><option>A</option><option selected>B</option></select>
    <div data-chart="line" data-values='${values}' style="height:90px"></div><div data-chart="gauge" style="height:9px"></div>
    <p style="display:none">gone</p><p style="opacity:0">gone</p><img alt="Logo" width="140" height="140" src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=" style="border-radius: 50%">`);
  const [, ...made] = componentsOf(objects);
  // The gauge and both invisible paragraphs must leave no trace here. Data without a name is
  // numbered as a series.
  expect(made.map(({ t, text }) => [t, text])).toEqual([
    ['QZ_CheckBox2', 'Stay'],
    ['QZ_Dropdown2', 'A\nB'],
    ['QZ_HorizontalLineChart', 'Legends,Oslo&#44; north,Bergen\nSeries 1,3,4\nSeries 2,5,6'],
    ['QZ_ImageComp', 'Logo'],
  ]);
  // A radius of 50% on a picture 140 wide makes 70 pixels.
  expect(made.at(-1)?.br).toBe(70);
  expect(componentsOf(objects, { isSketchy: true }).map(({ t }) => t)).toEqual([
    'QZ_SketchRectangle',
    'QZ_SketchCheckBox',
    'QZ_SketchDropdown',
    'QZ_SketchHorizontalLineChart',
    'QZ_ImageComp',
  ]);
});

test('the words of a field leave room for the icon before them', async () => {
  const field = (await measure('<input type="search" placeholder="Search" style="padding-left: 38px">')).at(-1) as PaintObject;
  expect(componentsOf([field]).at(-1)).toMatchObject({ t: 'QZ_TextInput2', tp: 38 });
});

test('pages of the web are read as one sees them, with their components and frames, and not by our marks', async () => {
  const objects =
    await measure(`<style>body { margin: 0 } * { font: 16px/20px "Source Sans Pro" } button { border: 0; background: #123456 }</style>
    <div><template shadowrootmode="open"><p>Own words</p><slot></slot><slot name="none">Nothing given</slot></template>Given words</div>
    <iframe srcdoc="<style>body { margin: 0; background: #fed }</style><p style='margin: 10px 0'>Framed" style="position: absolute; left: 50px; top: 200px; border: 5px solid"></iframe>
    <button><span>Sign</span> <b>in</b><i style="position: absolute; width: 1px; height: 1px; overflow: hidden">to Moss</i></button>
    <button><svg data-icon="cart" width="16" height="16"><path d="M0 0h9v9z"/></svg><span>Buy</span></button>
    <a style="position: absolute; width: 1px; height: 1px; overflow: hidden">Skip to content</a>
    <section data-chart="sales" data-values="[none"><p data-icon="leaf">Ivy</p></section>`);
  const [, ...made] = componentsOf(objects);
  // A button "Sign in" of the type QZ_Button2 reads "Button Sign in"; a box without words is just
  // "Rectangle".
  const shown = made.map(({ t, text }) => `${t.replace(/QZ_|2$/g, '')} ${text}`.trim());
  // Words given to a slot show, and so does the fallback of a slot that got none. What is clipped
  // to one pixel is gone, even from within the button. The section whose chart data cannot be
  // parsed shows its own words instead.
  expect(shown).toEqual([
    'Text Own words',
    'Text Given words',
    'Text Nothing given',
    'Rectangle',
    'Rectangle',
    'Text Framed',
    'Button Sign in',
    'Rectangle',
    'Text Buy',
    'Text Ivy',
  ]);
  expect(objects.find(({ svg }) => svg)).toMatchObject({ container: { bounds: { width: 16 } } });
  const framed = made.find(({ text }) => text === 'Framed');
  // A left of 50 and a border of 5 make 55; a top of 200, the border and a margin of 10 make 215.
  // The precision of -1 lets the height differ by less than 5.
  expect([framed?.x, framed?.y]).toEqual([55, expect.closeTo(215, -1)]);
  const frame = objects.filter(({ container }) => container.bounds.left === 55).map(({ container }) => container.bounds);
  // 300 by 150 is what browsers give an iframe without a size of its own.
  expect(frame[0]).toEqual({ left: 55, top: 205, width: 300, height: 150 });
});

test('what fills the whole screen is its ground, and data that cannot be read holds up nothing', async () => {
  const filled = (style: string, inside = '') =>
    measure(`<style>body { margin: 0 } div { height: 300px; background: ${style} }</style><div>${inside}</div>`).then((objects) =>
      componentsOf(objects).map(({ t, fc }) => [t, fc]),
    );
  expect(await filled('#123456')).toEqual([['QZ_Rectangle2', ['#123456']]]);
  expect(await filled('linear-gradient(red, blue)')).toEqual([['QZ_Rectangle2', ['#ff0000', '#0000ff']]]);
  // With words in it the box is not taken for the ground: a white one comes first, and the box
  // stays a rectangle of its own.
  expect(await filled('#123456', 'Words')).toMatchObject([
    ['QZ_Rectangle2', ['#ffffff']],
    ['QZ_Rectangle2', ['#123456']],
    ['QZ_Text', undefined],
  ]);
  const chart = await measure(`<p data-chart="pie" data-values='{"labels":5,"datasets":[{"data":[1]}]}' style="height:90px"></p>`);
  // Labels that are a number instead of a list leave the chart without data, and nothing is
  // thrown.
  expect(componentsOf(chart).at(-1)).toMatchObject({ t: 'QZ_PieChart2', text: '' });
});

test('gradients fill boxes or letters, and a drawing in the page joins the library as a file', async () => {
  const objects = await measure(`<style>h1 { background: linear-gradient(to right, red, blue) text; color: transparent }</style>
    <div style="background: linear-gradient(0deg, #102030, #a0b0c0); height: 40px"></div><h1>Hello</h1>
    <svg width="20" height="10" style="color: green"><path d="M0 0h20v10z" fill="currentColor"/></svg>`);
  const [, box, title] = componentsOf(objects);
  // 0deg runs upwards, so from the top the second colour comes first. Letters get one colour, the
  // first of their gradient.
  expect([box, title]).toMatchObject([
    { t: 'QZ_Rectangle2', fc: ['#a0b0c0', '#102030'], ft: 'linear-vertical' },
    { t: 'QZ_Text', text: 'Hello', fontColor: '#ff0000' },
  ]);
  const { editor } = await openTestEditor({
    one: '<component type="Page" w="800" h="600"><settings></settings><children></children></component>',
  });
  const files: File[] = [];
  // `push` returns the new length, which is never zero here, so the expression yields the promise.
  const library = { addFiles: ([file]: [File]) => [files.push(file) && Promise.resolve({ image: { id: 'drawing.svg' } })] };
  // Bound before it is replaced, the real method still answers for every other name.
  const use = editor.use.bind(editor);
  Object.assign(editor, { use: (name: never) => (name === 'imageController' ? library : use(name)) });
  const kept = await keepPictures(editor, objects);
  const drawing = componentsOf(kept).at(-1);
  expect([drawing?.t, drawing?.iid, drawing?.w, drawing?.h]).toEqual(['QZ_ImageComp', 'drawing.svg', 20, 10]);
  // A file of its own cannot inherit from the page, so the green that `currentColor` stands for
  // has to be written into it.
  expect([files.length, await files[0]?.text()]).toEqual([1, expect.stringContaining('color:rgb(0, 128, 0)')]);
});
