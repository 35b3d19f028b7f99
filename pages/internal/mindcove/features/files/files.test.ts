/*
 * Checks in a real browser how files come into a board: the kind and ending each gets, which are
 * refused, and where and as what component a dropped one appears. Apart from the table of names,
 * the tests start with `openFiles`, which opens a board holding one note and replaces the store's
 * file functions. The note is therefore the first of the page's components, and what a test adds
 * follows from index 1.
 */
import { BufferTarget, CanvasSource, MovOutputFormat, Output } from 'mediabunny';
import { expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { endingOf, fileKindOf, mediaRefusal } from '#common/media/media-file.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import type { ProjectFiles } from '#editor/store/ProjectFiles.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';

/**
 * `own` is spread last, so a test replaces just the functions it is about; the others succeed at
 * once and keep nothing.
 */
async function openFiles(own: Partial<ProjectFiles> = {}) {
  const opened = await openTestBoard(storedNote('note', 100, 200));
  const library = (await opened.editor.use('imageController')) as NonNullable<QZ_Main['imageController']>;
  const nothing = async () => {};
  const files = { list: async () => [], add: nothing, rename: nothing, delete: nothing, ...own };
  Object.assign(opened.editor.store as object, { files });
  return { ...opened, library };
}

const picture = new File(['<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>'], 'a.svg', { type: 'image/svg+xml' });

// The type wins over the name, so "a.m4v" as video/mp4 is stored as .mp4. Without a type the
// ending decides, in either case of letters. What follows the last dot of "a./../b" is "/b", which
// is no ending, hence .bin.
test.each([
  ['model.GLB', '', 'model', '.glb'],
  ['a.m4v', 'video/mp4', 'video', '.mp4'],
  ['a', 'audio/mpeg', 'audio', '.mp3'],
  ['a.WAV', 'audio/wav', 'file', '.wav'],
  ['a./../b', '', 'file', '.bin'],
])('%s (%s) is a %s, stored as %s', (name, type, kind, ending) => {
  expect([fileKindOf({ name, type }), endingOf({ name, type })]).toEqual([kind, ending]);
});

test('a QuickTime video is stored as WebM, and under its own ending when it cannot be read', async () => {
  const stored: [string, string][] = [];
  const { library } = await openFiles({
    // The greedy pattern cuts the id up to its last dot, which leaves the ending. The first 64
    // bytes are enough to find the "webm" that such a file names in its header.
    add: async ({ id }, { file }) => void stored.push([id.replace(/.*\./, ''), await file.slice(0, 64).text()]),
  });
  const files = [await recordQuickTime(), 'damaged'].map((bytes) => new File([bytes], 'a.mov', { type: 'video/quicktime' }));
  await Promise.all(library.addFiles(files));
  // The order counts too: the converted video has to be added before the damaged one.
  expect(stored).toEqual([
    ['webm', expect.stringContaining('webm')],
    ['mov', 'damaged'],
  ]);
});

async function recordQuickTime(): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(64, 48);
  canvas.getContext('2d')?.fillRect(0, 0, 64, 48);
  const [target, source] = [new BufferTarget(), new CanvasSource(canvas, { codec: 'vp9', bitrate: 1e5 })];
  const output = new Output({ format: new MovOutputFormat(), target });
  output.addVideoTrack(source);
  await output.start();
  // Two frames of one second each, at 0 and 1, make a video of two seconds.
  for (const second of [0, 1]) await source.add(second, 1);
  // The target has no buffer until the output is finalized.
  await output.finalize();
  return target.buffer as ArrayBuffer;
}

test('a board takes media up to 50 MB, and no other files', async () => {
  const { library } = await openFiles();
  const refusal = (type: string, size: number) => mediaRefusal({ name: 'a', type, size }, false, library.kinds);
  // 52e6 bytes are fewer than 50 × 1024 × 1024 = 52,428,800, so a limit counted in 1024s would
  // fail here.
  expect([refusal('video/mp4', 50e6), refusal('video/mp4', 52e6)]).toEqual([undefined, 'File size cannot exceed 50 MB']);
  expect(refusal('application/zip', 1)).toContain('Only these files are supported');
});

test('a dropped file lands up and left of the pointer, an exported one beside its component, and the next beside that', async () => {
  const { library, page } = await openFiles();
  await library.handleEditorPageFileDrop([picture], { x: -300, y: 600 });
  // One after the other, as the second has to find the first in its place.
  for (const _ of [1, 2]) await library.placeFileBeside(picture, page.getComponentByCID('note') as never);
  const [, , first] = page.childComponents.data;
  // The drop at (-300, 600) gives (-350, 550), 50 less each way. The second export starts 40 after
  // the right edge of the first, whose width is read since the library chooses it.
  expect(page.childComponents.data.slice(1).map(({ x, y }) => [x, y])).toEqual([
    [-350, 550],
    [320, 200],
    [320 + (first?.width ?? 0) + 40, 200],
  ]);
});

test('a photo comes as large as there is room, however many pixels it has', async () => {
  const { library, page, editor } = await openFiles();
  const photo = new File(['<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="3000"/>'], 'a.svg', { type: 'image/svg+xml' });
  await library.handleEditorPageFileDrop([photo], { x: 100, y: 100 });
  // With no component both sizes are 0, which passes the first check below but not the second.
  const { width = 0, height = 0 } = page.childComponents.data[1] ?? {};
  const view = editor.areaAround(0);
  expect([width < view.width, height < view.height]).toEqual([true, true]);
  // One side has to fill over 0.6 of the view. The ratio may differ from 4/3 by less than 0.05.
  expect([Math.max(width / view.width, height / view.height) > 0.6, width / height]).toEqual([true, expect.closeTo(4 / 3, 1)]);
});

test('a dropped document shows on the board', async () => {
  const { library, page } = await openFiles();
  await library.handleEditorPageFileDrop([new File(['%PDF'], 'Brief.pdf', { type: 'application/pdf' })], { x: 550, y: 50 });
  const fileID = library.imageCollection[0]?.id;
  expect(page.childComponents.data[1]).toMatchObject({ NAME: 'QZ_PDFViewer_ID', x: 500, y: 0, fileID, pdftype: 'upload' });
});

test('a dropped table becomes a spreadsheet, and what nothing plays a card that offers it', async () => {
  const { library, page } = await openFiles();
  // Neither file has a type, so the names alone tell them apart. "words" has five bytes, the size
  // that the card shows.
  const files = [new File(['Task,Days\nInvite,2'], 'tasks.csv'), new File(['words'], 'Letter.docx')];
  await library.handleEditorPageFileDrop(files, { x: 800, y: 400 });
  expect(page.childComponents.data.slice(1)).toMatchObject([
    { NAME: 'QZ_Spreadsheet_ID', spreadsheetData: expect.stringContaining('Invite') },
    { NAME: 'QZ_DownloadFile_ID', fileName: 'Letter.docx', fileSize: 5 },
  ]);
});

test('a file whose page was left meanwhile is only kept', async () => {
  // The page goes away while the file is being stored, after the drop has begun on it. The `page`
  // taken before still lets the test count its components.
  const { library, editor, page } = await openFiles({ add: async () => void vi.spyOn(editor, 'page', 'get').mockReturnValue(null) });
  await library.handleEditorPageFileDrop([new File(['sound'], 'a.mp3', { type: 'audio/mpeg' })], { x: 0, y: 0 });
  expect([library.imageCollection.map(({ type }) => type), page.childComponents.data.length]).toEqual([['audio'], 1]);
});

test('a deletion that fails says so, and the file is listed again', async () => {
  const entry = Object.assign(new QZ_Image(), { id: 'a.mp3', name: 'Jingle', type: 'audio' });
  // Rejects when called, not before, so the failure meets the code that deletes.
  const { editor } = await openFiles({ list: async () => [entry], delete: () => Promise.reject(new Error('refused')) });
  (await editor.use('topbarController'))?.openLibraryType('images');
  await screen.getByRole('button', { name: 'More for Jingle' }).click();
  await screen.getByRole('menuitem', { name: 'Delete' }).click();
  await screen.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect.element(screen.getByText('The asset could not be deleted. Try again').first()).toBeInTheDocument();
  // Without `exact` the name would also match "More for Jingle".
  await expect.element(screen.getByRole('button', { name: 'Jingle', exact: true })).toBeVisible();
});

test('a picture that nobody has uploaded can be asked for by the words of the search', async () => {
  const { editor } = await openFiles();
  (await editor.use('topbarController'))?.openLibraryType('images');
  // The library is empty here, so the search finds nothing.
  await screen.getByRole('searchbox', { name: 'Search files' }).fill('a lighthouse');
  await screen.getByRole('button', { name: 'Create it with AI' }).click();
  await expect.element(screen.getByText('Create image of a lighthouse')).toBeVisible();
});
