/*
 * Checks the design subject from its plain functions up to whole dialogs. The first tests feed
 * tables of input to functions that check files, place markers, read embed codes and build tool
 * paths. The others run controllers, a picker and drawn boxes against answers set through
 * fakeService, often holding one answer back so that something else happens while it is on its
 * way. Threads are shared by the tests that use openPoster, and typed drafts outlive a controller,
 * so those tests end by cancelling what they typed.
 */
import { render } from 'lit';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { placeOf } from '#common/kept/fields.ts';
import { QZ_DesignFile, QZ_DesignFileCommentMarker, QZ_DesignFileVersion } from '#common/records/design-files.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { DesignFilesController } from './DesignFilesController.ts';
import { readEmbedCode } from './embeds/services.ts';
import { openThirdpartyListHandler } from './outside/import-dialog.ts';
import { ToolPicker } from './outside/ToolPicker.ts';
import { thirdpartyApps } from './outside/tools.ts';
import { markerPlace } from './review/picture-comments.ts';
import { threadBox } from './review/threads.ts';
import { validateUploadFiles } from './uploads.ts';
import { Comparison } from './viewers/Comparison.ts';
import { PictureViewer } from './viewers/PictureViewer.ts';

const [format, size] = [expect.stringContaining('Supported formats'), 'File size cannot exceed 50 MB'];

// The size limit lies between the first two rows: 51,201,023 bytes pass and 51,201,024 do not. In
// the second row two files are too large and one has the wrong format, yet just two refusals come
// back, so a reason is told once however many files it meets. With a category given, the refusal
// names that category instead of the list of formats.
test.each([
  [{ 'image/svg+xml': 1, 'audio/x-wav': 51_201_023 }, undefined, 2, []],
  [{ 'image/png': 51_201_024, 'image/gif': 6e7, 'text/plain': 1, 'video/mp4': 1 }, undefined, 1, [format, size]],
  [{ 'text/plain': 1 }, 'image', 0, ['You can upload only image files']],
])('of the files %o for %s, %i pass', (sizes, category, count, refusals) => {
  // The types are the keys of an object, so a row can hold one file of each type at most.
  const files = Object.entries(sizes).map(([type, size]) => ({ type, size }));
  const checked = validateUploadFiles(files, category);
  expect([checked.accepted.length, checked.refusals]).toEqual([count, refusals]);
});

// The picture is drawn at 500 by 250 from the point 10,20 and is really 1000 by 500, so distances
// double. For 110 the sum is (110 − 10) × 2 = 200, and for 120.4 it is 200.8, of which the
// fraction goes. The second row gives −30 and 1760, which are held to the edges 0 and 500.
test.each([
  [110, 120.4, '200,200'],
  [-5, 900, '0,500'],
])('the point %d, %d of a picture at half its size is stored as %s', (x, y, place) => {
  expect(markerPlace(x, y, new DOMRect(10, 20, 500, 250), { width: 1000, height: 500 })).toBe(place);
});

// The first code has an address without a scheme, with a port and a query, and a link to another
// known service after it: the frame wins. The second has a known domain inside a longer host name
// and again in the path, and neither may count. The third is a bare address without markup, which
// gives undefined.
test.each([
  ['<iframe src="//player.vimeo.com:443/video/1?x=1"></iframe><a href="https://loom.com">', 'vimeo'],
  ['<iframe src="https://notfigma.com/figma.com"></iframe>', 'other'],
  ['https://www.figma.com/file/1', undefined],
])('%s is an embed of %s', (code, type) => {
  expect(readEmbedCode(code)?.embedType).toBe(type);
});

test.each([
  ['notion', { id: 'a-b-c-d-e' }, 'abcde'],
  ['zeplin', { id: 's', importedType: 'project', qzParentId: 'p' }, 'project/p/screen/s'],
  ['zeplin', { id: 's', importedType: 'styleguide' }, 'styleguide/s'],
])('%s opens %o at %s', (tool, options, path) => {
  expect(thirdpartyApps.find(({ id }) => id === tool)?.pathOf(options)).toBe(path);
});

// The first opening fails on the network, so the picker must show a problem and no empty form,
// which would look like a tool that was never set up. The second opening finds the kept token, and
// while its list is awaited the user types another one. The refusal of the old token may then fill
// in the team rows but must leave the typed token alone.
test('a set-up that could not be asked for is not taken for none, and a token that is being typed stays when the old one is refused', async () => {
  const [tool] = thirdpartyApps;
  if (!tool) throw new Error('There is no tool');
  const message = JSON.stringify({ authToken: 'kept:old', value: [{ id: '11' }], isValidToken: true });
  let refuse = () => {};
  const listItems = () =>
    new Promise((resolve) => {
      // Keeps the answer open until the test calls refuse, so that typing can come in between.
      refuse = () => resolve({ isTokenValid: false, items: [] });
    });
  const service = { getConfigurationData: () => JSON.stringify({ status: 'success', configId: 'c', message }), listItems };
  const asked = fakeService(service);
  // Set after fakeService and for one call only: the next request reaches the fake service again.
  vi.mocked(fetch).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const picker = new ToolPicker(tool, new QZ_Atelion(), () => {});
  await picker.openApp();
  expect([picker.form, picker.isSetUp, picker.problem]).toEqual([undefined, false, 'The service did not answer.']);
  const opened = picker.openApp();
  // Until listItems has been asked, refuse is still the empty function, and calling it would leave
  // the opening waiting for ever.
  await expect.poll(() => asked.length).toBe(2);
  picker.showForm(true);
  // If there were no form, the token would go into a throwaway object and the last expectation
  // would fail.
  Object.assign(picker.form ?? {}, { token: 'new' });
  refuse();
  await opened;
  expect(picker.form).toEqual({ token: 'new', rows: [{ id: '11' }] });
});

// Goes through the real dialog: token, first team, second team, Enter. The list can appear only if
// both teams reached the service in the order of the fields.
test('what a tool has is listed as soon as its set-up is saved, also where a second team was added and the service answers at once', async () => {
  const value = [{ id: '11' }, { id: '22' }];
  const message = JSON.stringify({ authToken: 'kept:token', value, isValidToken: true });
  let isStored = false;
  fakeService({
    getConfigurationData: () => JSON.stringify(isStored ? { status: 'success', configId: 'c', message } : { status: 'none' }),
    putConfigurationData: (_id, _tool, _space, data) => {
      // Parsing and writing again evens out white space but not the order of the keys, so the
      // set-up has to arrive with authToken before value. Anything else counts as not stored, and
      // the tool stays without a set-up.
      isStored = JSON.stringify(JSON.parse(data)) === JSON.stringify({ authToken: 'token', value });
      return JSON.stringify({ status: isStored ? 'success' : 'error', message: data });
    },
    listItems: () => ({
      isTokenValid: true,
      items: [{ id: '1', name: 'Work', children: [{ id: 'a', name: 'Dashboard', options: '{}' }] }],
    }),
  });
  // What fails while the dialog is drawn leaves the rest of it as it was.
  const fail = vi.fn();
  // Exceptions thrown in event handlers reach the window and not the awaited calls, so without
  // this listener the test could pass in spite of them.
  addEventListener('error', fail);
  onTestFinished(() => removeEventListener('error', fail));
  const closed = openThirdpartyListHandler(new QZ_Atelion());
  await page.getByRole('button', { name: 'Figma' }).click();
  await page.getByLabelText('Access token').fill('token');
  await page.getByLabelText('Team id').fill('11');
  await page.getByRole('button', { name: 'Add a team' }).click();
  await expect.element(page.getByLabelText('Team id')).toHaveLength(2);
  await page.getByLabelText('Team id').last().fill('22');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('checkbox', { name: 'Dashboard' })).toBeVisible();
  closeDialogs();
  await closed;
  expect(fail).not.toHaveBeenCalled();
});

// The same box is drawn twice, first for a new comment and then for a thread, so what the first
// drawing left in it must not disturb the second. The enabled main button has to read Reply.
test('whoever has written a comment on a video can answer a thread in the same box', () => {
  const { comments } = openPoster('video');
  const draw = () =>
    render(
      threadBox(comments, () => {}),
      box,
    );
  const box = document.createElement('div');
  comments.openAddComment('5');
  draw();
  const [thread] = comments.file.selectedDesignFileVersion.comments;
  comments.viewMessage(thread as QZ_DesignFileCommentMarker);
  comments.draft = 'Too loud';
  draw();
  expect(box.querySelector('.is-main:enabled')?.textContent).toBe('Reply');
  // Drops the draft, which would otherwise outlive this controller and could turn up in a later
  // test.
  comments.cancel();
});

// Cropping the right edge to 0.5 and then the left to 0.9 leaves both at 0.5, as the left edge
// stops at the right one. Choosing a third version pushes out the oldest, so a width of 10 now
// meets one of 20: the difference is refused, the mode is overlay and the crop is whole again.
test('a difference needs two pictures of one size, and a crop starts whole and never turns over', () => {
  const getVersionById = (id: string) => Object.assign(new QZ_DesignFileVersion(), { id, width: id === 'wide' ? 20 : 10 });
  const comparison = new Comparison({ getVersionById, redraw() {} });
  for (const id of ['one', 'two']) comparison.toggle(id);
  comparison.handleCompareMode('difference');
  comparison.crop('right', 0.5);
  comparison.crop('left', 0.9);
  expect([comparison.mode, comparison.clipRect]).toMatchObject(['difference', { left: 0.5, right: 0.5 }]);
  comparison.toggle('wide');
  comparison.handleCompareMode('difference');
  expect([comparison.mode, comparison.clipRect, comparison.has('one')]).toMatchObject(['overlay', { left: 0, right: 1 }, false]);
});

// After the deletion the master is selected. The notes being written must not be left in the
// editor there, where they could replace those of the master.
test('notes that somebody writes on a version stay theirs when a co-editor deletes it', async () => {
  const versions = [
    { id: 'master', sort: 1, notes: 'Of the master' },
    { id: 'second', sort: 2, notes: '' },
  ];
  fakeService({ getDesignFile: () => ({ id: 'file', masterfileid: 'master', options: '', versions }) });
  const file = new DesignFilesController(new QZ_Project().cast({ id: 'file' }));
  await file.reload();
  file.openVersion('second');
  Object.assign(file, { notesOnEdit: 'Too dark', versionIdOnEdit: 'second' });
  // The answer of the service refers to this same array, so the next reload finds the master
  // alone.
  versions.pop();
  await file.reload();
  expect([file.selectedDesignFileVersion.id, file.notesOnEdit, file.versionIdOnEdit]).toEqual(['master', undefined, '']);
  await expect.poll(() => document.body.textContent).toContain('This version was deleted.');
});

test('versions that are put into another order do not jump back with what was asked for before that is stored', async () => {
  // Offers the two calls that announceChange makes on the log, with an audience of nobody.
  vi.stubGlobal('qz_main', { logController: { getAudience: async () => ({ ids: [] }), announceItem() {} } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const versions = ['first', 'second'].map((id) => ({ id, version: id }));
  let store = () => {};
  const updateVersionSortingOrder = () =>
    new Promise<void>((resolve) => {
      // The argument is worked out before resolve runs, so the service has the new order by the
      // time the caller hears of it.
      store = () => resolve(void versions.reverse());
    });
  // The array is reversed in place later, so each answer gets a copy that keeps the order of its
  // own moment.
  const asked = fakeService({ getDesignFile: () => ({ id: 'file', options: '', versions: [...versions] }), updateVersionSortingOrder });
  const file = new DesignFilesController(new QZ_Project().cast({ id: 'file', permissionType: 'Owner' }));
  const order = () => file.selectedDesignFile.versions.map(({ id }) => id);
  await file.reload();
  const sorting = file.updateVersionSortingOrder(1, 0);
  // The first request is the reload and the second the new order, which now hangs until store is
  // called. The reload that follows is answered with the old order, first before second, and must
  // not be shown.
  await expect.poll(() => asked.length).toBe(2);
  await file.reload();
  expect(order()).toEqual(['second', 'first']);
  store();
  await sorting;
  // The first pair compares the service with the screen, the second the screen with the wanted
  // order, so all three agree.
  expect([versions.map(({ id }) => id), order()]).toEqual([order(), ['second', 'first']]);
});

// The photo lies on top of its pin, so a press on it has to reach the pin. The picture is a real
// one of 300 by 300, since comments are taken only some time after the first drawing, and the
// marker at 100,100 falls inside it.
test('a press on the photo of whoever has commented on a picture opens the thread', async () => {
  const picture = (width: number) =>
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${width}"/>`)}`;
  const comments = [{ id: 'thread', marker: '100,100', messages: [{ id: 'thread', creator: 'grace@example.com', message: 'Too loud' }] }];
  const file = new DesignFilesController(new QZ_Project().cast({ id: 'file' }));
  file.selectedDesignFile = new QZ_DesignFile().cast({
    masterfileid: 'v',
    versions: [{ id: 'v', previewURL: picture(300), comments }],
  } as never);
  document.body.innerHTML = '<div class="design-stage" style="height: 400px"></div>';
  const [viewer, stage] = [new PictureViewer(file), document.querySelector('.design-stage') as HTMLElement];
  const draw = () => render(viewer.draw(), stage);
  draw();
  await expect.poll(() => viewer.takesComments).toBe(true);
  file.designfileCommentsController.COMMENT_MODE = true;
  draw();
  const photo = stage.querySelector('.design-pin img') as HTMLImageElement;
  // Gives the photo a picture that needs no network and makes it visible, as a hidden element
  // cannot be clicked.
  Object.assign(photo, { src: picture(20), hidden: false });
  await photo.decode();
  await userEvent.click(photo);
  expect(file.designfileCommentsController.thread?.id).toBe('thread');
  stage.remove();
});

/**
 * Tests run after the whole module has been read, so the tests above can use these too. The
 * objects are the same in every poster, and a test should not change them.
 */
const threads = ['one', 'two'].map((id) => Object.assign(new QZ_DesignFileCommentMarker(), { id, marker: '1,1' }));

/** A file with these threads on its one version. */
function openPoster(category = 'image') {
  const file = new DesignFilesController(Object.assign(new QZ_Project(), { id: 'poster', category }));
  file.selectedDesignFile.masterfileid = 'v';
  file.selectedDesignFile.versions = [Object.assign(new QZ_DesignFileVersion(), { id: 'v', comments: threads })];
  return { file, comments: file.designfileCommentsController };
}

// The first half shows that drafts are kept apart: one for each thread and one for a new comment.
// The second half opens the same file with a new controller, finds the draft of the first thread
// again, and then takes that thread away.
test('each thread and a new comment keep what was typed there, and a reply without its thread becomes a new comment', () => {
  const [one, two] = threads;
  if (!one || !two) throw new Error('There is no thread');
  const { comments } = openPoster();
  const box = document.createElement('div');
  const place = () => {
    render(
      threadBox(comments, () => {}),
      box,
    );
    // Where the content of the field is kept. Three equal places would let the text of one thread
    // appear in another.
    return placeOf(box.querySelector('textarea') as HTMLElement).place;
  };
  comments.viewMessage(one);
  comments.draft = 'Too loud';
  const places = [place()];
  comments.viewMessage(two);
  expect([comments.draft, comments.commentEditEnabled]).toEqual(['', false]);
  places.push(place());
  comments.openAddComment('5,5');
  expect(comments.draft).toBe('');
  // What is kept of each field in a window goes to no other.
  expect(new Set([...places, place()]).size).toBe(3);

  const later = openPoster();
  later.comments.viewMessage(one);
  expect(later.comments.draft).toBe('Too loud');
  later.comments.closeThread();
  // The first thread is gone, so its reply has nowhere to go. The text moves to the new comment
  // instead of being lost.
  later.file.selectedDesignFileVersion.comments = [two];
  later.comments.openAddComment('5,5');
  expect(later.comments.draft).toBe('Too loud');
  later.comments.cancel();
  expect(openPoster().comments.draft).toBe('');
});
