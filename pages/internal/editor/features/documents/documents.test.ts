/*
 * Checks the project document from its stored ops to the open editor: the round trip through the
 * schema, merging, saving, templates and reading. The first tests are pure conversions. The later
 * ones open a test editor through openDocs, with the service replaced by fakeService, whose
 * handlers supply the answers and whose returned list records the calls. Several handlers hand out
 * prepared answers with shift(), so the number and order of requests matter: one more request
 * would get undefined.
 */
import '../../components/base/kinds.ts';
import { getSchema } from '@tiptap/core';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { shell } from '#common/shell.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { mergeOps } from '#common/utils/merge-ops.ts';
import { FileController } from '#subjects/files/FileController.ts';
import { FileStore } from '#subjects/files/FileStore.ts';
import { richTextFormats } from '../../powerups/writing/rich-text/formats.ts';
import { toOps, toTree } from '../../powerups/writing/rich-text/ops.ts';
import type { ProjectStore } from '../../store/ProjectStore.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { DocsController } from './DocsController.ts';
import { compress, decompressedText, type Op, readRichText, writeDocument } from './stored-form.ts';

// Only the shell object is replaced; the module's other exports stay real. Reading yields
// undefined, as if nothing were stored, and the write mock keeps its arguments for the test of a
// project file.
vi.mock('#common/shell.ts', async (original) => ({
  ...(await original<object>()),
  shell: { readProjectText: vi.fn(async () => undefined), writeProjectText: vi.fn(async () => {}) },
}));

/**
 * A line's format sits on its newline, not on its text: line('b', { list: 'ordered', indent: 1 })
 * gives { insert: 'b' } and then a '\n' with both attributes.
 */
const line = (insert: string, attributes: Op['attributes']): Op[] => [{ insert }, { insert: '\n', attributes }];
/**
 * Passing through a real schema node, not just from toTree to toOps, shows what the editor's own
 * formats keep or change.
 */
const throughEditor = (ops: Op[]) => toOps(getSchema(richTextFormats).nodeFromJSON(toTree(ops)).toJSON());

/**
 * The controller is also put on qz_main, because the feature's hooks look for it there. A partial
 * store replaces parts of the project store, as the file test does with its document.
 */
async function openDocs(store?: Partial<ProjectStore>) {
  const { editor } = await openTestEditor({ first: '' }, undefined, undefined, store);
  const docs = new DocsController(editor);
  qz_main.docsController = docs;
  return docs;
}

// The last case holds a colour, a video and an alignment, which must survive although the toolbar
// offers none of them. A heading's attribute is a JSON string and has to come back character for
// character.
test.each<[string, Op[]]>([
  ['a heading', line('Title', { header: '{"id":"top","num":"2"}' })],
  ['lists in lists', [...line('a', { list: 'bullet' }), ...line('b', { list: 'ordered', indent: 1 }), ...line('c', { list: 'bullet' })]],
  [
    'a quote and code',
    [...line('said', { blockquote: true }), ...line('if', { 'code-block': true }), ...line('else', { 'code-block': true })],
  ],
  ['marks', [{ insert: 'go', attributes: { bold: true, link: '@design/Group/g/p' } }, { insert: '\n\n' }]],
  [
    'a picture',
    [{ insert: { image: { url: 'a.png', alt: 'A', annotated: null, shadow: 'yes', border: 'no', width: '50%' } } }, { insert: '\n' }],
  ],
  [
    'what only others know',
    [{ insert: 'red', attributes: { color: 'red' } }, { insert: { video: 'v' } }, { insert: '\n', attributes: { align: 'center' } }],
  ],
])('%s is written back as it was stored', (_name, ops) => {
  expect(throughEditor(ops)).toEqual(ops);
});

test('headings get ids of their own', () => {
  const twin = line('Twin', { header: '{"id":"same","num":"1"}' });
  // Ops without a header give an empty array, which flatMap drops, so three headings leave exactly
  // three entries.
  const headers = throughEditor([...twin, ...twin, ...line('Plain', { header: 3 })]).flatMap(({ attributes }) => attributes?.header ?? []);
  const read = headers.map((header) => JSON.parse(String(header)));
  // The first heading keeps the id 'same'. The second is matched by its number only, since its
  // repeated id must be replaced, and the plain level 3 turns into num '3' with an id added.
  expect(read).toMatchObject([{ id: 'same', num: '1' }, { num: '1' }, { num: '3' }]);
  expect(new Set(read.map(({ id }) => id)).size).toBe(3);
});

// The columns are base, mine, theirs and result. Where both sides replace the same word, both
// words stay, mine first: 'in red' with 'blue' and 'green' gives 'in blue green'. An edit also
// outweighs the other side's deletion of that line.
test.each([
  ['other lines', 'one\ntwo\nthree\n', 'ONE\ntwo\nthree\n', 'one\ntwo\n', 'ONE\ntwo\n'],
  ['other words of a line', 'a quick fox runs\n', 'the quick fox runs\n', 'a quick fox sleeps\n', 'the quick fox sleeps\n'],
  ['the same word', 'in red\n', 'in blue\n', 'in green\n', 'in blue green\n'],
  ['the same change', 'a\n', 'a b\n', 'a b\n', 'a b\n'],
  ['a line amid others that the other has deleted', 'a\nb\nc\n', 'a\nbetter\nc\n', 'a\nc\n', 'a\nbetter\nc\n'],
  ['a line that the other has deleted', 'a\nb\n', 'a\nbetter\n', 'a\n', 'a\nbetter\n'],
])('merging: %s', (_name, base, mine, theirs, merged) => {
  // A single op is expected, so merged pieces with equal attributes must be joined again.
  expect(mergeOps([{ insert: base }], [{ insert: mine }], [{ insert: theirs }])).toEqual([{ insert: merged }]);
});

test('a burst of typing is saved once, compressed; what a co-editor saved before it stays', async () => {
  const record = async (text: string, version: number) => ({
    version,
    compressedData: await compress(writeDocument({}, [{ insert: text }], '')),
  });
  // The first save is answered with a newer record, version 2, in place of an acceptance; the
  // second is accepted as version 3.
  const answers = [{ newer: await record('Start\nmiddle\ntheirs\n', 2) }, { version: 3 }];
  const calls = fakeService({ getDocs: () => record('Start\nmiddle\n', 1), saveDocs: () => answers.shift() });
  const docs = await openDocs();
  await docs.openDocHandler();
  // 'Start' is a node of size 7, its 5 letters and 2 borders, so 7 - 6 = 1 is the position before
  // the S. Each letter makes the node one larger, so the next one lands behind it.
  for (const letter of [...'Ünï ']) docs.text.commands.insertContentAt(docs.text.state.doc.child(0).nodeSize - 6, letter);
  expect(docs.editor.isUnsaved).toBe(true);
  await expect.poll(() => docs.document.isUnsaved).toBe(false);
  const saves = calls.filter(([name]) => name === 'saveDocs').map((call) => call[3] as { version: number; compressedData: string });
  // The lengths must match too, so exactly two saves are allowed for four letters. The second
  // names version 2, taken from the newer record, and the empty data shows that the text travels
  // compressed.
  expect(saves).toMatchObject([{ version: 1, data: '' }, { version: 2 }]);
  expect(readRichText(await decompressedText(saves[1] ?? {})).ops).toEqual([{ insert: 'Ünï Start\nmiddle\ntheirs\n' }]);
});

test('a template that comes to nothing leaves the preview of the one that shows by then', async () => {
  let fail = (_reason: Error) => {};
  // Brief's template stays pending until the test calls fail, so Minutes can be chosen and shown
  // in between.
  const damaged = new Promise((_, reject) => {
    fail = reject;
  });
  const minutes = { data: writeDocument({}, [{ insert: 'Who was there\n' }], '') };
  fakeService({
    listAllDocTemplates: () => ['Brief', 'Minutes'].map((title) => ({ id: title, title, tags: '' })),
    getDocTemplate: ({ id }: { id: string }) => (id === 'Brief' ? damaged : minutes),
  });
  const docs = await openDocs();
  void docs.templates.open('Brief');
  await page.getByRole('button', { name: 'Minutes' }).click();
  const preview = page.getByRole('document', { name: 'Preview' });
  await expect.element(preview).toHaveTextContent('Who was there');
  fail(new Error('Gone'));
  // Nothing should change here, so there is nothing to poll for; the pause gives the late
  // rejection time to do harm.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await expect.element(preview).toHaveTextContent('Who was there');
  await page.getByRole('button', { name: 'Brief' }).click();
  await expect.element(preview).toHaveTextContent('The service did not answer.');
});

test('a stored link or picture runs nothing, and a document that cannot be read cannot be written over', async () => {
  const ops = [
    { insert: 'x', attributes: { link: 'javascript:alert(1)' } },
    { insert: { image: { url: 'a', width: '1%; position: fixed' } } },
  ];
  // The first opening gets text that is not JSON and must leave the editor locked; the second gets
  // a readable document.
  const texts = ['not JSON', writeDocument({}, ops, '<script></script>')];
  fakeService({ getDocs: () => ({ data: texts.shift() }) });
  const docs = await openDocs();
  await docs.openDocHandler();
  expect(docs.text.isEditable).toBe(false);
  await docs.openDocHandler();
  expect(docs.text.getText()).toBe('x');
  // 'script' also matches inside 'javascript:', so one pattern covers the link and the stored
  // HTML, while 'fixed' covers the style smuggled in with the width.
  expect(docs.element.innerHTML).not.toMatch(/script|fixed/);
});

test('in a file it is written uncompressed, then the file is saved, and the service hears nothing', async () => {
  const calls = fakeService({});
  const files = new FileController(async () => {});
  const saveProject = vi.spyOn(files, 'saveProject').mockResolvedValue(true);
  const { document } = new FileStore({ id: 'p', projectXml: '', address: '' }, 'Plan', files);
  const docs = await openDocs({ document });
  await docs.openDocHandler();
  docs.text.commands.insertContent('Local');
  // flush() writes at once, so the test need not wait for the delayed save.
  await docs.document.flush();
  const [name, text = ''] = vi.mocked(shell.writeProjectText).mock.lastCall ?? [];
  expect([name, readRichText(JSON.parse(text).data).ops]).toEqual(['docs/main.json', [{ insert: 'Local\n' }]]);
  // One save of the project file, and an empty list of service calls.
  expect([saveProject.mock.calls.length, calls]).toEqual([1, []]);
});

// A reserved device name gets an underscore only when it stands alone: COM1 changes, CON.txt does
// not. A blank name takes the fallback, and 300 characters are cut to 255.
test.each([
  ['a/b:c', 'a_b_c'],
  ['..hidden', 'hidden'],
  ['COM1', '_COM1'],
  ['CON.txt', 'CON.txt'],
  ['  ', 'fallback'],
  ['x'.repeat(300), 'x'.repeat(255)],
])('the file name %s', (given, name) => {
  expect(sanitizeFilename(given, 'fallback')).toBe(name);
});
