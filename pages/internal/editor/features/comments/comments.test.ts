/*
 * Runs the comment feature in a test editor with two pages, a real window and a fake service that
 * records its calls. `openComments` prepares each test: it enters comment mode and waits until
 * both lists have come. The tests then act through the controller, the editor or its notices, and
 * look at the state, the drawn elements or the recorded calls. What is drawn or fetched later is
 * polled; what must hold at once is expected directly.
 */
import '../../components/base/kinds.ts';
import '../../window/editor.css';
import '#styles/index.css';
import { expect, test } from 'vitest';
import { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { setCookie } from '#common/utils/cookies.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { EditorWindow } from '../../window/EditorWindow.ts';
import type { CommentController } from './CommentController.ts';
import { CommentDraft } from './CommentDraft.ts';
import { comments as feature } from './feature.ts';

/**
 * A comment as the service stores it. The message repeats the id, so either tells comments apart,
 * and `more` overrides fields, for example `pos: null` for a reply.
 */
const record = (id: string, more = {}) => ({
  id,
  projectid: 'project',
  pageid: 'first',
  message: id,
  creatorName: 'Cy',
  pos: '80,80',
  ...more,
});

/**
 * `stored` is read anew at each call of the service, so a test that changes the array changes what
 * the next fetch finds. `more` adds answers of the service or replaces the two lists.
 */
async function openComments(stored: ReturnType<typeof record>[], more = {}) {
  // The fragment of the address outlives a test, so it is emptied before the next editor starts.
  history.replaceState(null, '', '#');
  const calls = fakeService({
    listByPage: (...values: unknown[]) => stored.filter(({ pageid }) => pageid === values[4]),
    listAll: (...values: number[]) => stored.slice(values[5], Number(values[5]) + Number(values[6])),
    ...more,
  });
  const opened = await openTestEditor({ first: '', second: '' }, undefined, 'Owner', {}, { features: [feature] }, (editor) => {
    new EditorWindow(editor, document.body.appendChild(document.createElement('div')));
  });
  const comments = (await opened.editor.use('commentController')) as CommentController;
  comments.openCommentHandler();
  // The expression stays undefined while either list is missing, so this waits for both of them.
  // An empty list counts as loaded.
  await expect.poll(() => comments.lists.allCommentCollection && comments.lists.commentCollection).toBeDefined();
  return { ...opened, comments, calls };
}

test('Ctrl+6 leaves the comments and opens them', async () => {
  const { editor } = await openComments([]);
  const press = () => editor.pressKey(new KeyboardEvent('keydown', { key: '6', ctrlKey: true }));
  press();
  await expect.poll(() => editor.CURRENTMODE).toBe('');
  press();
  await expect.poll(() => editor.CURRENTMODE).toBe('comment');
});

test('who comments reads whether visitors read along', async () => {
  // The service hands out this very object, so assigning to it changes what the next reading gets.
  const link = { share: true, enableComments: true };
  const { editor, comments } = await openComments([], { getProjectPublicPermissionObj: () => link });
  const isTold = () => expect.poll(() => Boolean(document.body.lastElementChild?.querySelector('.comment-readers')));
  await isTold().toBe(true);
  // The changes add up: comments off gives no hint, on again brings it back, and ending the share
  // hides it although `enableComments` is still true.
  for (const change of [{ enableComments: false }, { enableComments: true }, { share: false }]) {
    Object.assign(link, change);
    editor.clearModes();
    comments.openCommentHandler();
    await isTold().toBe(link.share && link.enableComments);
  }

  // A colleague switches the link on while the panel is open.
  const notices = new EditorNotices(editor.lifetime);
  Object.assign(qz_main, { editorNotices: notices });
  comments.openCommentHandler();
  link.share = true;
  notices.send('atelionproject_share', { project: { id: editor.projectObj?.id ?? '' } });
  await isTold().toBe(true);
});

test('however long a visitor makes a name, the end of it says who that is', async () => {
  await openComments([record('one', { creatorName: `${'Grace Hopper, Head of Design '.repeat(2)}(visitor)` })]);
  const name = () => document.body.lastElementChild?.querySelector('.comment > header > b');
  // The text is in the element even when the style cuts it off, so this alone doesn't prove that
  // the end can be seen. The widths below do: nothing runs over the side.
  await expect.poll(() => name()?.textContent).toContain('(visitor)');
  expect(name()?.scrollWidth).toBeLessThanOrEqual(name()?.clientWidth ?? 0);
});

test('paging lists each comment once, also after new posts, and ends with a short slice', async () => {
  const stored = Array.from({ length: 40 }, (_, index) => record(`c${index}`));
  const { comments, calls } = await openComments(stored);
  const listed = () => comments.lists.allCommentCollection?.map(({ id }) => id);
  // Moves every stored comment down by one. The next slice therefore begins with the comment that
  // ended the first slice, which must not be listed twice.
  stored.unshift(record('newer'));
  // Two requests at the same time share one call. The slice that comes back is shorter than was
  // asked for, so the `loadMore` after it doesn't call the service at all: two calls in total,
  // with the one on opening.
  await Promise.all([comments.lists.loadMore(), comments.lists.loadMore()]);
  await comments.lists.loadMore();
  // The newer comment lies before the offset that paging has reached, so it is missing here and
  // appears with the refresh.
  expect(listed()).toEqual(stored.slice(1).map(({ id }) => id));
  expect(calls.filter(([name]) => name === 'listAll')).toHaveLength(2);
  await comments.refresh();
  expect(listed()).toEqual(stored.map(({ id }) => id));
});

test("a notice's comment is selected once its page shows, and a reply rings the marker of its thread", async () => {
  const onSecond = { pageid: 'second' };
  const { editor, comments, pageOf } = await openComments([
    record('root', onSecond),
    record('answer', { ...onSecond, pos: null, reply: 'root' }),
  ]);
  // The first page is open and the comment is on the second, so nothing is selected yet; the id
  // waits in `feedbackId`.
  await comments.openThread('answer');
  expect(comments.selectedId).toBe(null);
  await editor.viewPage(pageOf('second'));
  // A reply has no marker. The pressed one is that of its root, while `selectedId` names the reply
  // itself and the waiting id is cleared.
  await expect.poll(() => comments.layer.querySelector('[aria-pressed="true"]')?.getAttribute('data-comment')).toBe('root');
  expect([comments.selectedId, comments.feedbackId]).toEqual(['answer', null]);
});

test('what could not be posted stays, and goes out under the same id', async () => {
  let failures = 1;
  const addFeedback = () => {
    // The first call finds 1 and throws, the second finds 0 and succeeds.
    if (failures-- > 0) throw new Error('Away');
    return null;
  };
  const { comments, calls } = await openComments([], { addFeedback });
  const draft = comments.placeMarker({ x: 120, y: 70 });
  // The message is still empty, so this must not reach the service: the three attempts leave two
  // calls.
  await comments.postCommentHandler(draft);
  draft.message = ' Hello ';
  await comments.postCommentHandler(draft);
  expect(comments.draft).toBe(draft);
  await comments.postCommentHandler(draft);
  expect(comments.draft).toBe(null);
  // Both calls carry the same id and the trimmed message. The posted position is 20 less than the
  // place on each axis: 120,70 becomes 100,50.
  const posted = { id: draft.id, message: 'Hello', pos: '100,50', reply: null };
  expect(calls.filter(([name]) => name === 'addFeedback').map((call) => call[2])).toMatchObject([posted, posted]);
});

test('a suggestion hides the markers, and ends when a page of the project shows, unless something is drawn', async () => {
  setCookie('inapphelp_suggestdesign', 'yes');
  const { editor, comments, pageOf } = await openComments([record('one')]);
  editor.view?.renderNow();
  await comments.makeSuggestionHandler(comments.placeMarker({ x: 10, y: 10 }));
  // The page on show is a copy and not the project's own page, hence the false in the middle.
  expect([qz_main.SUGGESTMODE, editor.page === pageOf('first'), comments.layer.childElementCount]).toEqual([true, false, 0]);
  await editor.createComponent('QZ_Rectangle2', 0, 0);
  await editor.viewPage(pageOf('second'));
  // The drawn rectangle would be lost, so the change of page is refused and the editor names the
  // loss. Once the undo has taken the rectangle back, the same call goes through.
  expect([qz_main.SUGGESTMODE, editor.losses]).toEqual([true, ['Your suggestion is not posted.']]);
  QZ_ChangeManager.execUndo();
  await editor.viewPage(pageOf('second'));
  expect([qz_main.SUGGESTMODE, editor.page]).toEqual([false, pageOf('second')]);
});

test('after a posted suggestion the next comment is another one', async () => {
  setCookie('inapphelp_suggestdesign', 'yes');
  const { comments, calls } = await openComments([], { addFeedback: () => null });
  const first = Object.assign(comments.placeMarker({ x: 10, y: 10 }), { message: 'Like this' });
  await comments.makeSuggestionHandler(first);
  await comments.postComment(first);
  // With null no draft comes back, unlike the suggestion that is given up in a later test. The
  // next marker has to begin with an empty message and an id of its own.
  await comments.leaveSuggestion(null);
  const second = comments.placeMarker({ x: 80, y: 80 });
  expect([second.message, second.id === first.id]).toEqual(['', false]);
  second.message = 'And this?';
  await comments.postCommentHandler(second);
  expect(calls.filter(([name]) => name === 'addFeedback').map((call) => Object(call[2]).message)).toEqual(['Like this', 'And this?']);
});

test('a begun reply stays in sight on another page, and a click on that page leads to it', async () => {
  const { editor, comments, pageOf } = await openComments([record('one')]);
  const box = () => document.querySelector<HTMLTextAreaElement>('.comment-panel .comment-box');
  comments.toggleDraft('reply', comments.lists.getCommentbyID('one') as QZ_Feedback);
  Object.assign(comments.draft ?? {}, { message: 'Half a thought' });
  await editor.viewPage(pageOf('second'));
  editor.view?.renderNow();
  await expect.poll(() => box()?.value).toBe('Half a thought');
  // Without this the box might still have the focus from before, and the last check would not show
  // that `placeMarker` gives it back.
  box()?.blur();
  comments.placeMarker({ x: 10, y: 10 });
  expect([comments.draft?.kind, document.activeElement]).toEqual(['reply', box()]);
});

test('Escape keeps what was typed for the next comment, "Cancel" does not', async () => {
  const { comments } = await openComments([]);
  const again = () => comments.placeMarker({ x: 10, y: 10 }).message;
  comments.placeMarker({ x: 80, y: 80 }).message = 'Half a thought';
  comments.stepBack();
  // The array is filled from left to right: the draft is read as null before `again` places a
  // marker, which takes up the words left by Escape. That draft is the one cancelled next.
  expect([comments.draft, again()]).toEqual([null, 'Half a thought']);
  comments.cancelDraft();
  expect(again()).toBe('');
});

test('who begins a reply before a new comment is posted finds the words of both', async () => {
  const { comments } = await openComments([record('one')]);
  // A toggle: the first call begins the reply and sets the new comment aside, the second puts the
  // reply away, and the third takes it up again.
  const reply = () => comments.toggleDraft('reply', comments.lists.getCommentbyID('one') as QZ_Feedback);
  comments.placeMarker({ x: 10, y: 10 }).message = 'A new thought';
  reply();
  Object.assign(comments.draft ?? {}, { message: 'An answer' });
  reply();
  expect(comments.placeMarker({ x: 10, y: 10 }).message).toBe('A new thought');
  reply();
  expect(comments.draft?.message).toBe('An answer');
});

test('after a suggestion that is given up, "Cancel" drops the words of the comment for good', async () => {
  setCookie('inapphelp_suggestdesign', 'yes');
  const { editor, comments } = await openComments([]);
  const draft = Object.assign(comments.placeMarker({ x: 10, y: 10 }), { message: 'Like this' });
  await comments.makeSuggestionHandler(draft);
  // Giving the draft back makes it the current one again, words included. After "Cancel" neither
  // the draft nor a copy among the left ones may return, and nothing counts as a loss.
  await comments.leaveSuggestion(draft);
  expect(comments.draft?.message).toBe('Like this');
  comments.cancelDraft();
  expect([editor.losses, comments.placeMarker({ x: 80, y: 80 }).message]).toEqual([[], '']);
});

test('no arrow ends at the foot of a page of a fixed size', async () => {
  const { editor, comments } = await openComments([]);
  // The arrow points straight down from 80,80 and is long enough in each case, so only its end
  // decides.
  const ends = (y: number) =>
    comments.saveAnnotation(Object.assign(new CommentDraft('new', 'first', { x: 80, y: 80 }), { arrow: { x: 80, y } }));
  expect(ends(760)).toBeDefined();
  Object.assign(editor.projectObj as object, { sizeType: 'custom', origWidth: 1024, origHeight: 768 });
  // The lower margin is 15, and 768 - 15 = 753 is the last height that is allowed. The 760
  // accepted above lies beyond it, but the page had no fixed size then.
  expect([ends(753), ends(754)]).toEqual([{ x: 80, y: 753 }, undefined]);
});

test("the mode's button counts the comments of all pages, whichever is open, also while the mode is off", async () => {
  const counts = { first: 1, second: 1 };
  const { editor, comments, pageOf } = await openComments([], { getCommentData: () => counts });
  const count = () => document.querySelector('#qzNavCommentsBtn .qz-tag')?.textContent;
  // From here on the mode is off, so the number has to come without the panel. It is the sum over
  // the pages: 2 + 1 = 3, then 2 + 0 = 2 with the second page open.
  editor.clearModes();
  counts.first = 2;
  await comments.refresh();
  await expect.poll(count).toBe('3');
  await editor.viewPage(pageOf('second'));
  counts.second = 0;
  await comments.refresh();
  await expect.poll(count).toBe('2');
});

test('only the notice of an edit carries the record, and a sender passes over the commands of others', async () => {
  const { editor } = await openComments([]);
  const notices = new EditorNotices(editor.lifetime);
  const sent: unknown[] = [];
  notices.follow(({ cmd, feedback, msg, userobj }) => sent.push([cmd, Boolean(feedback), msg, userobj]));
  // Every command is offered to both senders. Of the eight sends three arrive: `commentSync` lets
  // adding and editing through, `powerupSync` just its own command.
  for (const cmd of ['addComment', 'editComment', 'resolveComment', 'powerup_sync']) {
    notices.commentSync(cmd, new QZ_Feedback().cast(record('Hi')), { collaborators: ['cy'] });
    notices.powerupSync(cmd, { collaborators: ['bert'] });
  }
  expect(sent).toEqual([
    ['addComment', false, 'Hi', ['cy']],
    ['editComment', true, 'Hi', ['cy']],
    ['powerup_sync', false, undefined, ['bert']],
  ]);
});
