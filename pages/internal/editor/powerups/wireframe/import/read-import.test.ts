/*
 * Checks parse from pasted text to finished page: the forms it accepts, the notes it gives, the
 * texts it refuses and the limit on widgets. The first table compares parts of a page but whole
 * lists of notes, so an unexpected note fails a case.
 */
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { paint } from '../export/paint.ts';
import { parse } from './read-import.ts';

/**
 * It has a place, so a screen with it keeps its coordinates instead of being laid out in a flow.
 */
const button = { type: 'button', x: 16, y: 20, w: 140, h: 40 };

// Each row holds a name, the text, the expected part of the page and the exact notes.
test.each<[string, string, object, string[]]>([
  [
    'a stored screen',
    encodeDocument({ version: 1, nodes: [{ id: 'a', ...button }], device: 'phone' }),
    { device: 'phone', w: 390, h: 844 },
    [],
  ],
  ['a list in a fence', `Sure!\n\`\`\`json\n${JSON.stringify([button])}\n\`\`\``, { device: 'none', nodes: [button] }, []],
  [
    'names as people write them',
    JSON.stringify({ device: 'Phone', nodes: [{ type: 'Text input', left: 16, top: '20', width: 300, label: 'Name' }] }),
    { device: 'phone', nodes: [{ type: 'input', x: 16, y: 20, w: 300, h: 64, props: { label: 'Name' } }] },
    [],
  ],
  [
    'widgets without places',
    JSON.stringify({
      nodes: [
        { type: 'heading', text: 'Hello' },
        { type: 'button', text: 'Go' },
      ],
    }),
    { nodes: [{ type: 'heading' }, { type: 'button' }] },
    ['The widgets have no places, so they stand one below the other.'],
  ],
  [
    'an unknown device and a widget that is none',
    JSON.stringify({ device: '!', nodes: [button, { type: '<script>' }] }),
    { device: 'none', nodes: [button] },
    ['Left out, as there are no such widgets: <script>.', 'There is no device "!", so the screen has none around it.'],
  ],
  [
    'a screen that was copied for a project',
    paint({ nodes: [{ id: 'a', ...button, props: { text: 'Pay' } }] }, { device: 'none', w: 400, h: 300, title: ' Join ' }),
    { title: 'Join', nodes: expect.arrayContaining([expect.objectContaining({ type: 'button' })]) },
    [],
  ],
  [
    'places beyond all measure, and a widget in itself',
    JSON.stringify({ device: 'phone', nodes: [{ ...button, id: 'a', parent: 'a', x: 1e12 }] }),
    { nodes: [{ x: 100_000 }] },
    [],
  ],
])('%s', async (_, text, page, notes) => {
  // No width is given, as these texts are JSON or painted objects and not web pages.
  const read = await parse(text);
  expect(read.page).toMatchObject(page);
  expect(read.notes).toEqual(notes);
});

// The first two fail before any screen is read. The others are valid JSON, but no widget is left
// at the end.
test.each([
  ['', /Paste a wireframe first/],
  ['Hello', /This is no wireframe/],
  ['{"nodes": []}', /no widgets/],
  ['{"nodes": "many"}', /no widgets/],
  ['[[1]]', /no widgets/],
])('%j is refused', (text, message) => expect(parse(text)).rejects.toThrow(message));

// With 5003 widgets the first 5000 stay and the note counts the other 3.
test('a screen has as many widgets as can be drawn', async () => {
  const { page, notes } = await parse(JSON.stringify({ nodes: Array(5003).fill(button) }));
  expect([page.nodes.length, notes]).toEqual([5000, ['A screen holds 5,000 widgets. The other 3 are left out.']]);
});
