/*
 * Checks how `FileController` saves projects, image lists and the palette's category, with the
 * main process replaced by functions in memory. What is saved lands in `saved` in the order of the
 * calls, and project texts live in the `texts` map, so tests compare those two and the mocks.
 * `beforeEach` builds a new controller and empties both, which lets each test start from a project
 * with a path.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { shell } from '#common/shell.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import type { FileOperations } from '#contract/main/files.ts';
import { FileController } from './FileController.ts';

let files: FileController;
const texts = new Map<string, string>();
/** The paths that were saved; a path with "full" fails. */
let saved: string[];
/**
 * Each test queues the answers of the user; undefined stands for a dialog that was closed without
 * a choice.
 */
const showSaveDialog = vi.fn<() => Promise<string | undefined>>();

const mainProcess: Partial<FileOperations> = {
  createProject: async (id, { 'project.xml': projectXml }) => ({ id, projectXml, address: '/folders/x' }),
  readProjectText: async (name) => texts.get(name),
  writeProjectText: async (name, text) => void texts.set(name, text),
  saveProjectFile: async (path) => {
    // Throws before the path is noted, so a failed save leaves nothing in `saved`.
    if (path.includes('full')) throw new Error('The disk is full.');
    saved.push(path);
    return true;
  },
};

beforeEach(() => {
  Object.assign(shell, { ...mainProcess, showSaveDialog });
  // `push` returns the new length, so this notes the call and answers true, which counts as a tree
  // that was saved.
  globalThis.qz_main = { editorController: { saveTree: async () => saved.push('tree') > 0 } } as never;
  files = new FileController(async () => {});
  files.setFilePath('/home/ada/Plan.wire');
  saved = [];
  texts.clear();
});

/**
 * Waits for all the saves, also after one has failed, and keeps only whether each was fulfilled or
 * rejected.
 */
const outcomes = async (saves: Promise<boolean>[]) => (await Promise.allSettled(saves)).map(({ status }) => status);

test('saves that are asked for during another follow it in their order, each with its own wishes', async () => {
  const path = '/home/ada/Plan.wire';
  await Promise.all([files.saveProject(), files.saveProject(true), files.saveProject(), files.saveProject(true)]);
  // Four saves give six entries: those called with true save the tree just before their file, the
  // others only the file. Requests are neither merged nor reordered.
  expect(saved).toEqual([path, 'tree', path, path, 'tree', path]);
  await files.saveProject();
  expect({ count: saved.length, isSaving: qz_main.saveProgress }).toEqual({ count: 7, isSaving: false });
});

test('with the first save fail those that wait; after a later failure the rest waits for the next run', async () => {
  files.setFilePath('/full/Plan.wire');
  expect(await outcomes([files.saveProject(), files.saveProject()])).toEqual(['rejected', 'rejected']);

  files.setFilePath('/home/ada/Plan.wire');
  // A tree that answers false makes a save with true fail, while a plain save does not ask for it.
  const saveTree = vi.fn(async () => false);
  Object.assign(qz_main.editorController ?? {}, { saveTree });
  const saves = [files.saveProject(), files.saveProject(true)];
  // Asked for behind the save that will fail. It is not awaited yet, because it settles only with
  // the next run.
  const waiting = files.saveProject();
  expect(await outcomes(saves)).toEqual(['fulfilled', 'rejected']);
  expect(saved).toHaveLength(1);
  await files.saveProject();
  expect(await waiting).toBe(true);
  // One from before the failure, one for the save that waited and one for the save that set it
  // going again.
  expect(saved).toHaveLength(3);
  closeDialogs();
});

test('a project without a file asks for one of its kind, and again when the extension is missing', async () => {
  await files.newProjectHandler('flow');
  showSaveDialog.mockResolvedValueOnce(undefined);
  expect(await files.saveProject()).toBe(false);
  // The first answer lacks the extension, so a second dialog must follow; its arguments are the
  // ones checked below.
  showSaveDialog.mockResolvedValueOnce('/home/ada/Way').mockResolvedValueOnce('/home/ada/Way.flow');
  expect(await files.saveProject()).toBe(true);
  expect(showSaveDialog.mock.lastCall).toMatchObject([
    { defaultPath: '/home/ada/Way.flow', message: 'Enter file name with .flow extension' },
  ]);
  expect({ saved, name: qz_main.fileProjName, isUnsaved: files.isUnsavedProject }).toEqual({
    saved: ['/home/ada/Way.flow'],
    name: '/home/ada/Way',
    isUnsaved: false,
  });
});

test('the image list keeps every name exactly, however often it is saved', async () => {
  // The name holds quotes, tags and text that already looks like an escaped ampersand, so one
  // escape too few or too many would change it.
  const image = Object.assign(new QZ_Image(), { id: 'a.png', name: `"R&D" <b>'&amp;`, width: 30, height: 20, type: 'image' });
  await files.saveImageListing([image]);
  const first = texts.get('images.xml');
  const [read] = await files.loadImageListing();
  expect(read).toMatchObject({ id: 'a.png', name: image.name, width: 30, height: 20, type: 'image', clientid: 'offlinedesktop' });
  await files.saveImageListing(await files.loadImageListing());
  // Saving what was just loaded must give the same text; otherwise the escapes would grow with
  // each round.
  expect(texts.get('images.xml')).toBe(first);
  await files.saveImageListing([Object.assign(image, { name: 'A & B' })]);
  // Fixes the stored form to the letter: the ampersand of the name is escaped twice in the file.
  expect(texts.get('images.xml')).toBe('<images><file id="a.png" name="A &amp;amp; B" w="30" h="20" type="image"  ></file></images>');
});

// With a stored text the part before the separator chooses the pack, and the whole text goes to
// `loadSortPacks`. Without one the palette falls back to featured and no order is loaded.
test.each([
  { text: 'web--||--web:1,icons:2', shown: 'store-web', order: ['web--||--web:1,icons:2'] },
  { text: undefined, shown: 'featured', order: [] },
])('the palette of $text shows $shown', async ({ text, shown, order }) => {
  if (text) texts.set('category.xml', `<category>${text}</category>`);
  const palette = { loadSortPacks: vi.fn(), switch2TradeloftPack: (category: string) => `store-${category}`, addComponents: vi.fn() };
  qz_main.componentList = palette as never;
  await files.loadCategory();
  expect(palette.addComponents).toHaveBeenCalledExactlyOnceWith(shown);
  expect(palette.loadSortPacks.mock.calls.flat()).toEqual(order);
});
