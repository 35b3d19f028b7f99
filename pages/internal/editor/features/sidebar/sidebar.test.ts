import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { QZ_Authentication, QZ_DerezManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { confirm } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { QZ_WorkspaceSidebar } from '../../window/QZ_WorkspaceSidebar.ts';
import { paintHandoff, rowBeneath, writeHandoff } from './handoff.ts';
import type { LiveNotice } from './LiveMeetings.ts';
import { QZ_WorkspaceSidebarController } from './QZ_WorkspaceSidebarController.ts';
import type { SlimProject, SlimSpace } from './records.ts';
import { openItemMenu } from './view/menus.ts';

const plan = { id: 'plan', title: 'Plan', icon: 'star', company: 'own', projectType: 'uidrawing', spaceId: null };

async function openSidebar() {
  localStorage.clear();
  const { editor } = await openTestEditor({ first: '<component type="Page"><children></children></component>' });
  QZ_UserSession.setUser({ username: 'ada@example.com', firstName: 'Ada', lastName: 'Byron', company: 'own' } as never);
  document.body.classList.add('qzWSOpen');
  const sidebar = new QZ_WorkspaceSidebarController(editor);
  qz_main.sidebarController = sidebar;
  sidebar.state.items = { recents: [{ ...plan } as SlimProject], default: [{ ...plan } as SlimProject] };
  sidebar.refreshSoon = () => {};
  return { editor, sidebar, row: sidebar.state.items.default?.[0] as SlimProject };
}

function letScroll({ element }: QZ_WorkspaceSidebarController): void {
  const look = '.qzWSBody { height: 600px; overflow: auto } .qzWSBody .qz-row { height: 28px; margin-bottom: 1px; overflow: hidden }';
  element.append(Object.assign(document.createElement('style'), { textContent: look }));
}

test('an icon shows at once in every copy, is not undone by a list that crosses it, and goes when the service refuses', async () => {
  const { sidebar, row } = await openSidebar();
  let refuse = (_answer: string) => {};
  const answer = new Promise<string>((resolve) => {
    refuse = resolve;
  });
  Object.assign(QZ_ProjectManager, { setProjectIcon: () => answer });
  Object.assign(QZ_DerezManager, { getRecentProjects: async () => [] });
  const icons = () => sidebar.listing.copiesOf('plan').map(({ icon }) => icon);

  const [fetching, changing] = [sidebar.fetchGroup('recents'), sidebar.setProjectIcon(row, 'goal')];
  await fetching;
  expect(icons()).toEqual(['goal', 'goal']);
  refuse('fail');
  await changing;
  expect(icons()).toEqual(['star', 'star']);
  await expect.element(page.getByText('The icon could not be changed.')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
});

test('sharing the open project from its row changes the record that the window goes by', async () => {
  const { editor, sidebar, row } = await openSidebar();
  const open = vi.fn();
  Object.assign(qz_main, { sharingController: { open } });
  onTestFinished(() => void Reflect.deleteProperty(qz_main, 'sharingController'));
  const share = async (id: string) => {
    Object.assign(editor.projectObj ?? {}, { id });
    openItemMenu(sidebar, document.body, 'default', row);
    await page.getByRole('menuitem', { name: /^(Share…|Members…)$/ }).click();
    await expect.poll(() => open.mock.calls.length).toBe(1);
    return open.mock.calls.pop()?.[0].project;
  };
  expect(await share('another')).toMatchObject({ id: row.id, title: row.title });
  expect(await share(row.id)).toBe(editor.projectObj);
});

test('whoever duplicates a board from its row is held to what its owner allows, which no row says', async () => {
  const { sidebar, row } = await openSidebar();
  const theirs = { ...plan, permissionType: 'Editor', sharePerm: { canExportData: false } };
  Object.assign(QZ_ProjectManager, { getProjectInfoData: async () => theirs });
  await sidebar.openForBoard(Object.assign(row, { permissionType: 'Editor' }), 'duplicate');
  await expect.element(page.getByText('Permission denied by project owner: To clone project')).toBeVisible();
});

test('the first window of a computer begins with its lists, in which the board that opens stands already', async () => {
  const { editor } = await openSidebar();
  localStorage.clear();
  const { id = '' } = editor.projectObj ?? {};
  Object.assign(editor.projectObj ?? {}, { spaceId: 'mine' });
  const opened: string[] = [];
  const projects = [{ ...plan, id, spaceId: 'mine' }];
  Object.assign(QZ_DerezManager, {
    setLastBoard: async (_user: unknown, board: string) => opened.push(board),
    getRecentProjects: async () => projects.filter((project) => opened.includes(project.id)),
    getSpaceList: async () => [{ id: 'mine', title: 'Private boards', privateSpace: true }],
    getAtelionData: async () => ({ projects }),
  });
  const sidebar = new QZ_WorkspaceSidebarController(editor);
  await sidebar.filled;
  const rows = ['recents', 'private'].map((gid) => sidebar.state.items[gid]?.map((row) => row.id));
  expect([rows, qz_main.PRIVATEONLY]).toEqual([[[id], [id]], true]);
});

test('beside a file that was made from a board, the row of the board keeps its name and leads there, and the file waits for its user', async () => {
  const { editor, sidebar, row } = await openSidebar();
  Object.assign(qz_main, { FILEMODE: true });
  Object.assign(editor.projectObj ?? {}, { id: 'plan', title: 'Plan of last week' });
  const opened = vi.fn(async () => true);
  sidebar.bar.openProject = opened as never;
  const save = vi.spyOn(editor, 'saveProject');
  QZ_ChangeManager.CHANGED(true);
  sidebar.overCanvas();
  Object.assign(row, { permissionType: 'Owner' });
  sidebar.openItem(new MouseEvent('click', { detail: 1 }), 'default', row);
  await expect.poll(() => opened.mock.calls.length).toBe(1);
  expect([row.title, save.mock.calls]).toEqual(['Plan', []]);
});

test('a board that another window has opened comes first among the recent ones once no hand is on the list; otherwise they keep their places', async () => {
  const { sidebar } = await openSidebar();
  const rows = (...ids: string[]) => ids.map((id) => ({ ...plan, id, title: id }) as SlimProject);
  sidebar.state.items.recents = rows('a', 'b', 'c');
  Object.assign(QZ_DerezManager, { getRecentProjects: async () => rows('new', 'b', 'a') });
  sidebar.pressed = { gid: 'default', id: 'new', isByKey: false, canRename: true, at: 0, x: 0, y: 0 };
  const order = () => sidebar.state.items.recents?.map(({ id }) => id).join(' ');
  await sidebar.fetchGroup('recents');
  expect(order()).toBe('a b c');
  sidebar.followHand();
  expect(order()).toBe('new a b');
  Object.assign(QZ_DerezManager, { getRecentProjects: async () => rows('b', 'new', 'd') });
  await sidebar.fetchGroup('recents');
  expect(order()).toBe('new b d');
});

test('who stays at the question whether to leave has made nothing and trashed nothing', async () => {
  const { editor, sidebar } = await openSidebar();
  const [create, trash] = [vi.fn(), vi.fn()];
  Object.assign(QZ_ProjectManager, { create });
  editor.leaveWarning = () => 'You are in a meeting.';
  const leaving = sidebar.bar.createProjectOfType('wireframe', { spaceid: null }, {}, trash);
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect([await leaving, create.mock.calls, trash.mock.calls, document.querySelector('#qzMainEditorLoader')]).toEqual([
    false,
    [],
    [],
    null,
  ]);
});

test('who turns back while a project is made keeps the board, and nothing is left of the project', async () => {
  const { sidebar } = await openSidebar();
  const [trash, erased] = [vi.fn(), vi.fn(async () => true)];
  let finish = (_answer: string) => {};
  const create = vi.fn(() => new Promise<string>((resolve) => (finish = resolve)));
  Object.assign(QZ_Authentication, { addSecureKeyHash: async () => '' });
  Object.assign(QZ_ProjectManager, { create, updateCategory: async () => '', moveToTrashCan: async () => true, deleteProjectOnly: erased });
  const leaving = sidebar.bar.createProjectOfType('wireframe', { spaceid: null }, {}, trash);
  await expect.poll(() => create.mock.calls.length).toBe(1);
  // Loading the page again would forget the way, and leave the board beside a project that nobody has seen.
  const reload = new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true });
  expect(document.body.dispatchEvent(reload)).toBe(false);
  await userEvent.keyboard('{Escape}');
  expect(await leaving).toBe(false);
  finish('');
  await expect.poll(() => erased.mock.calls.length).toBe(1);
  expect(trash).not.toHaveBeenCalled();
});

test('from the first moment on, who is on the way to another board changes nothing on this one, can turn back, and can be asked something', async () => {
  const { sidebar } = await openSidebar();
  const press = (key: string) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  const hasLoader = () => document.querySelector('#qzMainEditorLoader:modal') !== null;
  const heard = vi.fn();
  document.body.addEventListener('keydown', heard);
  const turned = sidebar.bar.leaveFor(() => new Promise(() => {}));
  expect([hasLoader(), press('Escape'), await turned, hasLoader()]).toEqual([false, false, false, false]);

  const asked = sidebar.bar.leaveFor(async () => ((await confirm('Really?')) ? 'next.html' : ''));
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect([await asked, hasLoader()]).toEqual([false, false]);

  const pressed = sidebar.bar.leaveFor(() => new Promise(() => {}));
  expect([press('Delete'), hasLoader(), heard.mock.calls]).toEqual([false, true, []]);
  await userEvent.keyboard('{Escape}');
  expect(await pressed).toBe(false);
});

test('a row that is pressed while another board is on its way opens if that is refused, but not if its user turns back', async () => {
  const { sidebar } = await openSidebar();
  const other = { ...plan, id: 'other', title: 'Other' } as SlimProject;
  sidebar.state.items.default?.push(other);
  let answer = Promise.resolve('');
  const opened = vi.fn(async ({ id }: { id: string }) => id === 'other' || sidebar.bar.leaveFor(() => answer));
  sidebar.bar.openProject = opened as never;
  for (const isRefused of [true, false]) {
    let refuse = (_address: string) => {};
    answer = new Promise((resolve) => (refuse = resolve));
    const leaving = sidebar.openRow(sidebar.state.items.default?.[0] as SlimProject);
    await expect.poll(() => document.querySelector('#qzMainEditorLoader')).not.toBeNull();
    sidebar.openInstead({ gid: 'default', id: 'other' });
    if (isRefused) refuse('');
    else await userEvent.keyboard('{Escape}');
    await leaving;
    expect(opened.mock.calls.map(([{ id }]) => id)).toEqual(isRefused ? ['plan', 'other'] : ['plan', 'other', 'plan']);
  }
});

test('a recent board opens also when it is pressed just as its row gives way to that of another', async () => {
  const { sidebar } = await openSidebar();
  const opened = vi.fn();
  sidebar.bar.openProject = opened;
  Object.assign(QZ_ProjectManager, { getProjectInfoData: async (_company: string, id: string) => ({ ...plan, id }) });
  sidebar.state.items.recents = [];
  sidebar.openInstead({ gid: 'recents', id: 'oldest' });
  await expect.poll(() => opened.mock.lastCall?.[0].id).toBe('oldest');
});

test('a group folds also when its head is pressed while a board is on its way', async () => {
  const { sidebar } = await openSidebar();
  sidebar.setExpanded('default', true);
  sidebar.renderNow();
  sidebar.bar.isLeaving = true;
  const { left, top } = page.getByRole('button', { name: 'Default space' }).element().getBoundingClientRect();
  const head = rowBeneath(new PointerEvent('pointerdown', { clientX: left + 9, clientY: top + 9 }));
  if (head) sidebar.openInstead(head);
  expect(sidebar.state.expanded.default).toBe(false);
});

test('a row that the next list moves out of sight comes to the middle', async () => {
  const { sidebar } = await openSidebar();
  letScroll(sidebar);
  const rows = Array.from({ length: 60 }, (_, index) => ({ ...plan, id: `b${index}`, title: `b${index}` }) as SlimProject);
  sidebar.state.items.default = rows;
  sidebar.setExpanded('default', true);
  sidebar.renderNow();
  const { bottom } = sidebar.list.getBoundingClientRect();
  const last = [...sidebar.list.querySelectorAll<HTMLElement>('.qzWSItem')].findLast((row) => row.getBoundingClientRect().bottom <= bottom);
  const id = last?.dataset.id ?? '';
  sidebar.pressed = { gid: 'default', id, isByKey: false, canRename: true, at: 0, x: 0, y: 0 };
  sidebar.showAsOpen(id);
  const middleOf = (element?: Element | null) => {
    const { top = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
    return top + height / 2;
  };
  const row = sidebar.list.querySelector(`.qzWSItem[data-gid="default"][data-id="${id}"]`);
  expect(Math.abs(middleOf(row) - middleOf(sidebar.list))).toBeLessThan(2);
});

test('the second press of a slow double click, which comes when the board is on its way or there already, renames it; a later one does nothing', async () => {
  const { editor, sidebar, row } = await openSidebar();
  Object.assign(row, { permissionType: 'Owner' });
  const press = (at: number) => sidebar.openInstead({ gid: 'default', id: 'plan' }, { at, x: 20, y: 200 });
  const renames = () => [sidebar.pressed?.isTwice, sidebar.renaming?.id];
  for (const isThere of [false, true]) {
    sidebar.opening = isThere ? '' : 'plan';
    sidebar.bar.isLeaving = !isThere;
    if (isThere) Object.assign(editor.projectObj ?? {}, { id: 'plan' });
    sidebar.pressed = { gid: 'default', id: 'plan', isByKey: false, canRename: true, at: 1000, x: 21, y: 202 };
    press(1500);
    expect(renames()).toEqual([undefined, undefined]);
    sidebar.pressed.at = 1000;
    press(1200);
    expect(renames()).toEqual(isThere ? [undefined, 'plan'] : [true, undefined]);
    Object.assign(sidebar, { renaming: null, pressed: { ...sidebar.pressed, isTwice: undefined, canRename: false } });
    press(1200);
    expect(renames().some(Boolean)).toBe(false);
  }
});

test('a row that one may edit opens 300 ms after a click, and never while a second press could still rename it; others, and with Shift, at once', async () => {
  const { sidebar, row } = await openSidebar();
  const open = vi.spyOn(sidebar, 'openRow').mockResolvedValue();
  const click = (options?: MouseEventInit) => sidebar.openItem(new MouseEvent('click', { detail: 1, ...options }), 'default', row);
  vi.useFakeTimers();
  try {
    Object.assign(row, { company: 'other', permissionType: 'Reviewer' });
    click();
    Object.assign(row, { permissionType: 'Editor' });
    click({ shiftKey: true });
    expect(open.mock.calls.map(([project, isAside]) => [project, isAside])).toEqual([
      [row, false],
      [row, true],
    ]);
    for (const [held, wait] of [
      [0, 500],
      [80, 420],
      [700, 300],
    ] as const) {
      open.mockClear();
      sidebar.pressBegan = Date.now() - held;
      click({ clientX: 90 + held });
      dispatchEvent(new PointerEvent('pointermove', { clientX: 700 }));
      vi.advanceTimersByTime(wait - 1);
      expect(open).not.toHaveBeenCalled();
      vi.advanceTimersByTime(1);
      expect(open).toHaveBeenCalledOnce();
    }
  } finally {
    vi.useRealTimers();
  }
});

test('whoever asks for a new board right after a click on another one stays with that, and types here again when none can be made', async () => {
  const { sidebar, row } = await openSidebar();
  Object.assign(row, { permissionType: 'Editor' });
  Object.assign(qz_main, { WORKSPACE_WINDOW: true });
  onTestFinished(() => void Object.assign(qz_main, { WORKSPACE_WINDOW: false }));
  const open = vi.spyOn(sidebar, 'openRow').mockResolvedValue();
  vi.spyOn(sidebar.bar, 'createProjectOfType').mockResolvedValue(false);
  sidebar.openItem(new MouseEvent('click', { detail: 1 }), 'default', row);
  await sidebar.createBoard('default');
  const hear = vi.fn();
  addEventListener('keydown', hear, { capture: true, once: true });
  await userEvent.keyboard('r');
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect([hear.mock.calls.length, open.mock.calls.length]).toEqual([1, 0]);
});

test('a double click renames a row also when its second press lasts or the hand moves by a few pixels, and leaves its board closed', async () => {
  const { sidebar, row } = await openSidebar();
  Object.assign(row, { permissionType: 'Owner' });
  sidebar.setExpanded('default', true);
  sidebar.renderNow();
  Object.assign(QZ_ProjectManager, { getProjectInfoData: async () => ({ ...plan }) });
  const open = vi.spyOn(sidebar, 'openRow').mockResolvedValue();
  const rename = vi.spyOn(sidebar, 'startRename').mockReturnValue();
  const title = sidebar.element.querySelector('[data-gid="default"] .qzWSItemTitle') as HTMLElement;
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (const clientX of [20, 23]) {
    title.dispatchEvent(new PointerEvent('pointerdown', { clientX, clientY: 200 }));
    vi.advanceTimersByTime(clientX === 23 ? 320 : 10);
    title.dispatchEvent(new MouseEvent('click', { detail: 1, clientX, clientY: 200 }));
  }
  expect([rename.mock.lastCall?.[1].id, open.mock.calls]).toEqual(['plan', []]);
});

test('what is typed replaces the whole name of a board, also when somebody else changes that meanwhile; who types nothing leaves theirs', async () => {
  const { sidebar, row } = await openSidebar();
  Object.assign(row, { permissionType: 'Owner' });
  sidebar.setExpanded('default', true);
  const rename = vi.spyOn(sidebar, 'renameProject').mockResolvedValue();
  const field = page.getByRole('textbox', { name: 'Name', exact: true });
  for (const typed of ['Road map', '']) {
    Object.assign(row, { title: 'Plan' });
    sidebar.startRename('default', row);
    await expect.element(field).toHaveFocus();
    Object.assign(row, { title: 'Plans of Grace' });
    sidebar.renderNow();
    await userEvent.keyboard(`${typed}{Enter}`);
    await expect.element(field).not.toBeInTheDocument();
  }
  expect(rename.mock.calls).toEqual([[row, 'Road map']]);
});

test('who follows a link to a space reads whether it is gone, or only nobody knows', async () => {
  const { sidebar } = await openSidebar();
  Object.assign(QZ_DerezManager, { getSpaceList: () => Promise.reject(new Error('Incomplete reply from server')) });
  await sidebar.openSpaceAlert('plans');
  await expect.element(page.getByText('The spaces could not be listed. Try again.').first()).toBeVisible();
  Object.assign(QZ_DerezManager, { getSpaceList: async () => [] });
  await sidebar.openSpaceAlert('plans');
  await expect.element(page.getByText('The space is no longer available.').first()).toBeVisible();
});

test('a live meeting has a row unless it is joined, dismissed, over or on the open board', async () => {
  const { sidebar } = await openSidebar();
  const meeting = (meetingId: string, more = {}) => ({ meetingId, projectid: meetingId, title: meetingId, state: 'started', ...more });
  const meetings = [meeting('a'), meeting('b'), meeting('c'), meeting('d', { joined: true }), meeting('e', { projectid: sidebar.openId })];
  localStorage.setItem(QZ_WorkspaceSidebar.liveDismissKey, JSON.stringify({ a: Date.now() - 25 * 3_600_000 }));
  sidebar.live.onLiveMeeting({ cmd: 'livemeetings', meetings } as LiveNotice);
  sidebar.live.onLiveMeeting({ cmd: 'livemeeting', ...meeting('b', { state: 'ended' }) } as LiveNotice);
  await page.getByRole('button', { name: 'Dismiss' }).nth(1).click();
  expect(sidebar.live.visible.map(({ meetingId }) => meetingId)).toEqual(['a']);
  expect(Object.keys(JSON.parse(localStorage.getItem(QZ_WorkspaceSidebar.liveDismissKey) ?? ''))).toEqual(['c']);
});

test('the button beside a row leaves letters to the window, the row itself keeps them', async () => {
  const { sidebar } = await openSidebar();
  const heard = vi.fn();
  const listening = new AbortController();
  addEventListener('keydown', heard, { signal: listening.signal });
  const head = sidebar.element.querySelector('.qzWSGroupRow') as HTMLElement;
  const button = Object.assign(document.createElement('button'), { textContent: 'Options' });
  head.append(button);
  for (const element of [head.querySelector('.qzWSGroupTitle'), button] as HTMLElement[]) {
    element.focus();
    await userEvent.keyboard('r');
  }
  listening.abort();
  expect(heard.mock.calls.map(([{ target }]) => target)).toEqual([button]);
});

test('a search finds a board in each list that has it', async () => {
  const { sidebar } = await openSidebar();
  Object.assign(sidebar.state.items, { favorites: [{ ...plan, id: 'other', title: 'Other' }] });
  sidebar.searchFor('pla');
  sidebar.renderNow();
  expect([...sidebar.list.querySelectorAll('.qzWSItem')].map((row) => row.getAttribute('data-gid'))).toEqual(['recents', 'default']);
});

test('of thousands of boards those near the view exist; the last is reached by scrolling, by a search and by its name', async () => {
  const { sidebar } = await openSidebar();
  letScroll(sidebar);
  const boards = Array.from({ length: 3000 }, (_, index) => ({ ...plan, id: `b${index}`, title: `Board ${index}` }) as SlimProject);
  Object.assign(sidebar.state, { items: { recents: [], default: boards }, expanded: { default: true } });
  const drawn = () => [...sidebar.list.querySelectorAll('[data-gid="default"].qzWSItem')].map((row) => row.getAttribute('data-id'));
  sidebar.renderNow();
  expect([drawn().includes('b5'), drawn().includes('b2999'), drawn().length < 300]).toEqual([true, false, true]);

  sidebar.list.scrollTop = sidebar.list.scrollHeight;
  await expect.poll(drawn).toContain('b2999');
  expect(drawn()).not.toContain('b1500');
  sidebar.revealProject('default', 'b1500');
  await expect.element(page.getByRole('button', { name: 'Board 1500', exact: true })).toBeVisible();
  expect(drawn()).toContain('b1510');

  sidebar.searchFor('board 299');
  sidebar.renderNow();
  expect([drawn()[0], drawn().length, sidebar.list.scrollTop]).toEqual(['b299', 11, 0]);
});

test('below many unfolded spaces without boards the rows in view exist', async () => {
  const { sidebar } = await openSidebar();
  const look =
    '.qzWSBody { height: 600px; overflow: auto } .qzWSBody :is(.qz-row, .qzWSNote) { height: 28px; margin: 0 0 1px; overflow: hidden }';
  sidebar.element.append(Object.assign(document.createElement('style'), { textContent: look }));
  const boards = Array.from({ length: 3000 }, (_, index) => ({ ...plan, id: `b${index}`, title: `Board ${index}` }) as SlimProject);
  const spaces = Array.from({ length: 80 }, (_, index) => ({ id: `s${index}`, title: `Space ${index}` }) as SlimSpace);
  const unfolded = Object.fromEntries(spaces.map(({ id }) => [`space:${id}`, true]));
  Object.assign(sidebar.state, { spaces, items: { recents: [], default: boards }, expanded: { ...unfolded, default: true } });
  sidebar.renderNow();
  sidebar.revealProject('default', 'b1500');
  await expect.element(page.getByRole('button', { name: 'Board 1500', exact: true })).toBeVisible();
  const drawn = [...sidebar.list.querySelectorAll('[data-gid="default"].qzWSItem')].map((row) => row.getAttribute('data-id'));
  expect(drawn).toEqual(expect.arrayContaining(['b1491', 'b1509']));
});

test('the rows of live meetings go on to the next page, but for that of its own board', async () => {
  const { editor, sidebar } = await openSidebar();
  const address = location.href;
  const meetings = ['next', 'other'].map((id) => ({ meetingId: id, projectid: id, title: id, state: 'started' }));
  sidebar.live.onLiveMeeting({ cmd: 'livemeetings', meetings } as LiveNotice);
  sidebar.showAsOpen('next');
  writeHandoff('next', null, sidebar);
  sidebar.element.remove();
  history.replaceState(null, '', '?project=next');
  Object.assign(editor.projectObj ?? {}, { id: 'next' });
  const rows = () => [...document.querySelectorAll<HTMLElement>('.qzWSLiveRow')].map((row) => row.dataset.mid);
  const hasCopy = paintHandoff();
  const copied = rows();
  new QZ_WorkspaceSidebarController(editor);
  history.replaceState(null, '', address);
  expect([hasCopy, copied, rows()]).toEqual([true, ['other'], ['other']]);
});

test('a window goes back from a board that is lost on its way there, also when a page of it has failed for the same reason before', async () => {
  const { editor, sidebar } = await openSidebar();
  const goBack = vi.spyOn(sidebar.bar, 'returnToPreviousProject').mockResolvedValue();
  const reason = 'You have no access to this project.';
  Object.assign(sidebar, { hasConnected: true });
  Object.assign(editor, { loadingProblem: new Error(reason) });
  sidebar.overCanvas();
  await Promise.resolve();
  expect(goBack).not.toHaveBeenCalled();
  Object.assign(qz_main, { rtc: { refusal: reason, wasIn: false } });
  sidebar.overCanvas();
  await Promise.resolve();
  expect(goBack).toHaveBeenCalledOnce();
});

test('what others do is told beside the work, but not about the board that its user looks at', async () => {
  const { sidebar } = await openSidebar();
  const showChatToast = vi.fn();
  vi.spyOn(sidebar.editor, 'use').mockResolvedValue({ showChatToast } as never);
  const hasFocus = vi.spyOn(document, 'hasFocus');
  onTestFinished(() => void vi.restoreAllMocks());
  for (const [projectid, isFocused] of [
    [sidebar.openId, true],
    [sidebar.openId, false],
    ['another', true],
  ] as const) {
    hasFocus.mockReturnValue(isFocused);
    const message = `${projectid} ${isFocused}`;
    sidebar.alerts.receive({
      cmd: 'addComment',
      sender: 'grace@example.com',
      message,
      logcmd: 'ADD-COMMENT',
      logdata: { projectid },
    } as never);
  }
  await expect.poll(() => showChatToast.mock.calls.map(([, , body]) => body)).toEqual([`${sidebar.openId} false`, 'another true']);
  expect(sidebar.alerts.unreadItems).toBe(3);
});
