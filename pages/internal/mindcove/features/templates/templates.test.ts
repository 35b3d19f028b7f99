/*
 * Checks the template listing from paging up to the open store. Two tests drive a
 * `TemplateListing` on its own, against a fake service or a mocked `list`; the last two open a
 * test board and work the real store by search, keys and tabs. `signIn` fakes the session these
 * four need and undoes its mocks when the test ends, while the table for `regrouped` needs neither
 * session nor board.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_FramePaletteTemplates } from '#editor/canvas/project/frame-templates/FrameTemplates.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { openTestBoard } from '../../testing/openTestBoard.ts';
import { regrouped } from './staff.ts';
import { TemplateListing } from './TemplateListing.ts';

function signIn(): void {
  vi.spyOn(QZ_UserSession, 'isSignedIn').mockReturnValue(true);
  vi.spyOn(QZ_UserSession, 'getUser').mockReturnValue({ username: 'ada', password: 'key', company: 'firm' } as never);
  onTestFinished(() => void vi.restoreAllMocks());
}

// The group takes the place of the first type that isn't empty, and the other types stay without
// doubles. So `retro` gives way to `brainstorm` and the second `brainstorm` goes, while the blank
// entries of the third row are skipped.
test.each([
  ['retro, brainstorm', 'brainstorm', 'brainstorm'],
  ['retro,brainstorm', 'planning', 'planning,brainstorm'],
  [' ,icebreaker,,retro', 'icebreaker', 'icebreaker,retro'],
])('the types "%s" in the group %s are "%s"', (types, group, stored) => expect(regrouped(types, group)).toBe(stored));

test('a full page asks for the next, and what is not for boards is dropped', async () => {
  signIn();
  // The first page is full with 30 rows, the second has 2. Each page starts with a row without a
  // mode, which is dropped, so 29 + 1 = 30 items remain. The second `listNext` sends nothing, as
  // the short page was the last.
  const calls = fakeService({
    getTemplatesByOrder: (_category, _order, _user, _approved, start: number, count: number) =>
      Array.from({ length: start === 0 ? count : 2 }, (_, index) => ({ id: `${start + index}`, modeType: index === 0 ? '' : 'ideamode' })),
  });
  const listing = new TemplateListing('store', {} as never, () => {});
  await listing.showCategory('retro');
  for (const _ of [1, 2]) await listing.listNext();
  expect(listing.items).toHaveLength(30);
  expect(calls).toEqual(
    [0, 30].map((start) => ['getTemplatesByOrder', 'retro', 'ideamode', 'ada', true, start, 30, false, '', 'template']),
  );
});

test('the page of a category that one has left says nothing of where the next one goes on', async () => {
  signIn();
  const answers: ((page: object) => void)[] = [];
  const list = vi
    .spyOn(QZ_FramePaletteTemplates, 'list')
    .mockImplementation(() => new Promise((resolve) => answers.push(resolve as never)));
  const listing = new TemplateListing('store', {} as never, () => {});
  const [left, shown] = [listing.showCategory('design'), listing.showCategory('wireframe')];
  // The answers come in reverse order: the category on show first, then the one that was left. The
  // late `next: 7` must not replace 30 as the cursor.
  answers[1]?.({ cards: [], next: 30 });
  await shown;
  answers[0]?.({ cards: [], next: 7 });
  await left;
  // Not awaited, because nothing resolves this third request. Only its arguments matter.
  void listing.listNext();
  expect(list.mock.lastCall?.[1].cursor).toBe(30);
});

test('Enter in the search adds the first template that was found', async () => {
  const { editor } = await openTestBoard();
  signIn();
  const rows = ['Retrospective', 'Review'].map((name) => ({ id: name, name, type: 'retro', modeType: 'ideamode' }));
  fakeService({ getTemplatesByOrder: () => rows, isStoreStaff: () => false });
  const store = await editor.use('designStoreController');
  if (!store) throw new Error('There are no templates');
  onTestFinished(() => store.close());
  const use = vi.spyOn(store, 'useItem').mockResolvedValue();
  void store.open();
  await screen.getByLabelText('Search templates').fill('re');
  await expect.element(screen.getByText('Results for “re”')).toBeVisible();
  // The heading can appear before the rows have come. Enter on an empty listing would find nothing
  // to add.
  await expect.poll(() => store.listing.items.length).toBeGreaterThan(0);
  await userEvent.keyboard('{Enter}');
  expect(use.mock.lastCall?.[0]).toMatchObject({ name: 'Retrospective' });
});

test('a listing that has failed says so, and a file of this machine has no team', async () => {
  const { editor } = await openTestBoard();
  signIn();
  fakeService({ getTemplatesByOrder: () => [], isStoreStaff: () => false });
  const store = await editor.use('designStoreController');
  onTestFinished(() => store?.close());
  void store?.open();
  qz_main.FILEMODE = true;
  await screen.getByRole('tab', { name: 'Team templates' }).click();
  await expect.element(screen.getByText('Team templates need a cloud board').first()).toBeInTheDocument();
  // The press on the tab is refused for a local file, so the listing stays on the store.
  expect(store?.listing.tab).toBe('store');
  qz_main.FILEMODE = false;
  await screen.getByRole('tab', { name: 'Team templates' }).click();
  await expect.element(screen.getByText('Team templates are unavailable right now.')).toBeVisible();
  // An empty team and a failed request must look different: the invitation to save a first
  // template belongs only to a list that did load.
  expect(screen.getByText('No team templates yet').query()).toBeNull();
});
