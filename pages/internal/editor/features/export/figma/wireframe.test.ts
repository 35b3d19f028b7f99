/*
 * Tests the way from wireframe to Figma nodes, from single paints and texts up to a converted
 * component. Paints and texts are compared with fixed values, and whole trees are checked by the
 * TypeScript compiler against Figma's own typings. As the tests run in a browser, the compiler is
 * reached through a command that starts Node. Other tests cover pictures that cannot be loaded and
 * a wireframe placed on an exported page.
 */
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { look } from '#editor/powerups/wireframe/drawing/looks/themes.ts';
import { WIDGETS } from '#editor/powerups/wireframe/drawing/registry.ts';
import { layers } from '#editor/powerups/wireframe/export/layers.ts';
import type { TextNote } from '#editor/powerups/wireframe/export/words.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { convert } from './converters.ts';
import { embedImages } from './embed-images.ts';
import { figmaTree, figPaint, figText } from './wireframe.ts';

const red = { r: 1, g: 0, b: 0 };
const black = { r: 0, g: 0, b: 0 };
/**
 * A data address, so this picture needs no network.
 */
const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';

// The alpha 80 is 128 of 255, which is 0.502 in three decimals. A full opacity is expected to be
// left out.
test.each<[string, unknown, unknown]>([
  ['a see-through red', figPaint('#ff000080'), [{ type: 'SOLID', color: red, opacity: 0.502 }]],
  ['half a black', figPaint('#000000', 0.5), [{ type: 'SOLID', color: black, opacity: 0.5 }]],
  ['a whole black', figPaint('#000000'), [{ type: 'SOLID', color: black }]],
  ['no colour', figPaint('none'), []],
  [
    'gradients by their angle',
    [90, 180].map((angle) => {
      const [paint] = figPaint(`linear-gradient(${angle}deg, #ff0000, #000000)`);
      const rows = paint?.gradientTransform as number[][];
      // Rounding removes the tiny remainders that sines and cosines leave.
      return rows.map((row) => row.map((value) => Math.round(value) + 0).join(' ')).join();
    }),
    ['1 0 0,0 1 0', '0 1 0,-1 0 1'],
  ],
])('%s', (_, made, expected) => expect(made).toEqual(expected));

test('a line keeps room for wider letters, and a long one has a short name', () => {
  const write = (text: string, anchor: 'start' | 'middle' | 'end') => {
    const note = {
      k: 'text',
      text,
      words: text,
      x: 200,
      y: 50,
      size: 14,
      weight: 700,
      color: '#000',
      anchor,
      italic: true,
      underline: false,
      spacing: 0,
      upper: false,
      w: 100,
    };
    return figText(note as TextNote, { ...look(), noMetrics: true });
  };
  // Letters of 7 pixels: 98 of them, and one blank.
  const [centred, left] = [write('aaaaaaaaaaaaaa', 'middle'), write('a'.repeat(45), 'start')];
  // The wider box keeps its middle on the anchor: 130 + 140 / 2 = 200, and 40 + 20 / 2 = 50.
  expect(centred).toMatchObject({ width: 140, x: 130, y: 40, height: 20, lineHeight: { value: 20 }, fontName: { style: 'Bold Italic' } });
  expect(centred).not.toHaveProperty('textAutoResize');
  // The name has 40 characters, 39 letters and the ellipsis. Text from the start keeps its x and
  // may grow to the right.
  expect([left.name, left.textAutoResize, left.x]).toEqual([`${'a'.repeat(39)}…`, 'WIDTH_AND_HEIGHT', 200]);
});

/** Every kind of widget, one below the other. */
const all = [...WIDGETS].map(([type, { w, h, props }], index) => ({
  id: type,
  type,
  x: 0,
  y: 20 * index,
  w,
  h,
  ...(props.src && { props: { src: picture, crop: [0.1, 0, 0, 0] } }),
}));

test('Figma knows every node and field', async () => {
  const roots = ['outline', 'glass', 'poster'].map((theme) => figmaTree(layers({ nodes: all }, { theme, device: 'phone' })));
  // Fills in the picture data within the same trees, so it has to finish before they are written
  // out as source.
  await Promise.all(roots.map(embedImages));
  const types = ['Frame', 'Rectangle', 'Ellipse', 'Text', 'Line', 'Vector'].map(
    (name) => `(Own & { type: '${name.toUpperCase()}' } & Fields<${name}Node>)`,
  );
  // The nodes are written as a literal because TypeScript rejects unknown fields in literals.
  // `Own` lists the fields that are allowed although Figma's nodes lack them. A new extra field
  // has to be added there, or the test fails.
  const source = `/// <reference types="@figma/plugin-typings" />
    type Own = { children?: Exported[]; noClip?: true; imageData?: string };
    type Fields<Node> = { -readonly [Key in Exclude<keyof Node, 'children' | 'type'>]?: Node[Key] };
    type Exported = ${types.join(' | ')};
    export const nodes: Exported[] = ${JSON.stringify(roots)};`;
  // The compiler reports errors on its standard output, so an empty output counts as 'fine', and
  // otherwise the first 3000 characters appear in the failed test. The file lies in
  // `node_modules`, where the typings are found, and the process number keeps runs at the same
  // time apart.
  const check = `const { spawnSync } = require('child_process'), { writeFileSync, rmSync, readFileSync } = require('fs');
    const file = 'node_modules/.figma-nodes-' + process.pid + '.ts';
    writeFileSync(file, readFileSync(0));
    const { stdout } = spawnSync('node_modules/.bin/tsc', ['--noEmit', '--strict', '--ignoreConfig', '--types', '', '--lib', 'es2022', file]);
    rmSync(file);
    process.stdout.write(stdout.toString().slice(0, 3000) || 'fine');`;
  const bytes = new TextEncoder().encode(source);
  const { filter } = commands as unknown as { filter(program: string, options: string[], file: string): Promise<string> };
  // The command takes its input and returns its output in base64.
  expect(atob(await filter('node', ['-e', check], bytes.toBase64()))).toBe('fine');
});

test('a picture that does not come leaves its place, and is counted', async () => {
  const image = (id: string, src: string) => ({ id, type: 'image', x: 0, y: 0, w: 40, h: 40, props: { src } });
  const root = figmaTree(
    layers(
      { nodes: [image('a', picture), image('b', 'http://127.0.0.1:1/none.png'), image('c', 'http://127.0.0.1:1/none.png')] },
      { device: 'none' },
    ),
  );
  // Two nodes share the missing address, but it counts once.
  expect(await embedImages(root)).toBe(1);
  const nodes = (root.children ?? []).flatMap(({ children = [] }) => children);
  // The address is gone from all three nodes, whether the picture came or not.
  expect(nodes.map(({ imageUrl, imageData }) => [imageUrl, imageData])).toEqual([
    [undefined, picture],
    [undefined, undefined],
    [undefined, undefined],
  ]);
});

test('on an exported page a wireframe has its words and boxes, below its title', async () => {
  const data = encodeDocument({ version: 1, nodes: [{ id: 'a', type: 'button', x: 16, y: 20, w: 140, h: 40 }], device: 'phone' });
  const { powerUp } = await openPowerUp<QZ_Component>(storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data, { w: 390, h: 872 }));
  const node = convert(powerUp);
  expect(node).toMatchObject({ type: 'FRAME', x: 20, y: 88, width: 390 });
  const widget = node.children?.find(({ name }) => name === 'Button');
  // A list in `toMatchObject` must have the same length, so the button has exactly a box and its
  // words.
  expect(widget?.children).toMatchObject([{ type: 'RECTANGLE' }, { type: 'TEXT', characters: 'Button' }]);
});
