/*
 * Tests what the create dialog offers, how its lists are searched and paged, and what makeProject
 * asks of the service. The lists of the store and makeProject run against fakeService, which
 * answers with the functions given to it. Paging is tested on a small subclass of PagedListing
 * instead, whose requests stay open until the test answers them, so that the order of answers can
 * be chosen.
 */
import { expect, test } from 'vitest';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { PagedListing } from '../PagedListing.ts';
import { makeProject } from './create-project.ts';
import { DerezCreateController } from './DerezCreateController.ts';
import { GalleryListing, KitListing, PowerupListing, StartTemplateListing } from './listings.ts';
import { blankStarts, blankWireframe, findStarts, templateStart } from './starts.ts';

const spaces = [
  { id: 'own', permissionType: 'Owner' },
  { id: 'edited', permissionType: 'Editor' },
  { id: 'reviewed', permissionType: 'Reviewer' },
  { id: 'deleted', permissionType: 'Owner', isdeleted: true },
  { id: 'default', permissionType: 'Owner', builtIn: true },
  { id: 'trash', permissionType: 'Owner', builtIn: true },
].map((space) => new QZ_Atelion().cast(space as never));

// An open space that can take the project is the only one offered. The reviewed space cannot, so
// the last row falls back to the others that can be edited. The default space is offered for a
// wireframe, but not for a board or a flow.
test.each([
  { open: '', kind: 'wire', offered: ['own', 'edited', 'default'] },
  { open: '', kind: 'board', offered: ['own', 'edited'] },
  { open: 'edited', kind: 'board', offered: ['edited'] },
  { open: 'default', kind: 'wire', offered: ['default'] },
  { open: 'reviewed', kind: 'flow', offered: ['own', 'edited'] },
] as const)('with "$open" open a $kind can go to $offered', ({ open, kind, offered }) => {
  const openSpace = () => spaces.find(({ id }) => id === open) ?? null;
  const controller = new DerezCreateController({ spaces: () => spaces, openSpace, openProject: async () => {} });
  expect(controller.offeredSpaces(kind).map(({ id }) => id)).toEqual(offered);
});

// The search ignores case and the spaces around it, so ' SITE ' finds Website and Sitemap, and
// blanks alone filter nothing. It stays within the category: 'site' finds nothing under mobile.
test.each([
  ['mobile', '  ', ['Wireframe', 'Phone', 'Tablet']],
  ['desktop', ' SITE ', ['Website', 'Sitemap']],
  ['mobile', 'site', []],
])('the category %s with the search "%s" shows %s', (type, text, names) => {
  expect(findStarts(blankStarts, type, text).map(({ name }) => name)).toEqual(names);
});

const redraw = () => {};
// The category to look in during the search for 'shop', and the one shown once the search is
// cleared, after 'b' was picked. Kits search everywhere and go back to 'b', templates stay on
// 'all', and the other two never leave 'b'.
test.each([
  { what: 'UI kits', listing: new KitListing(redraw), during: 'all', after: 'b' },
  { what: 'templates', listing: new StartTemplateListing('new', redraw), during: 'all', after: 'all' },
  { what: 'power-ups', listing: new PowerupListing(redraw), during: 'b', after: 'b' },
  { what: 'the gallery', listing: new GalleryListing(redraw), during: 'b', after: 'b' },
])('with a category picked, a search of $what looks in "$during", and its end shows "$after"', async ({ listing, during, after }) => {
  // The same id and category stand under several names, so that one set of rows serves all four
  // listings.
  const rows = ['a', 'b'].map((type) => ({ id: type, packId: type, name: `Shop ${type}`, type, catType: type, category: type }));
  const ofCategory = (category: string) => rows.filter(({ type }) => category === 'all' || type === category);
  fakeService({
    clearSession: () => {},
    // Gives both rows whatever was picked, so the power-ups have to be narrowed to 'b' by the
    // listing itself.
    listAllPowerups: () => rows,
    getTemplatesByOrder: ofCategory,
    listTemplates: (_user: never, _session: never, { category }: { category: string }) => ofCategory(category),
  });
  // Polls, because the rows arrive some time after the category has changed.
  const expectShown = (category: string) =>
    expect
      .poll(() => [listing.category, listing.items.map(({ id }) => id).join()])
      .toEqual([category, category === 'all' ? 'a,b' : category]);
  listing.filter('b');
  await expectShown('b');
  listing.search('shop', 0);
  await expectShown(during);
  listing.search('', 0);
  await expectShown(after);
});

// A kit takes its own id as category and gets its order from the pack. A plain wireframe is
// 'featured' and has the order written for it, while a document needs neither call.
test.each([
  ['a blank wireframe', blankWireframe, [['updateCategory', 'featured', 'featured--||--1']]],
  ['a kit of the store', { ...blankWireframe, id: 'kit', tradeloft: true }, [['createNewProjectFromPack', 'kit']]],
  ['a document', { ...blankWireframe, kind: 'ddoc' as const }, []],
])('a project that starts from %s has its category, and an order of packs where the store gives none', async (_what, start, calls) => {
  const told: unknown[] = [];
  fakeService({
    create: () => null,
    updateCategory: (_user: never, _id: never, _company: never, category: never, order: never) =>
      told.push(['updateCategory', category, order]),
    createNewProjectFromPack: (_user: never, category: never) => told.push(['createNewProjectFromPack', category]),
  });
  // Calls makeProject rather than createProject, so no members are told and the fake needs no
  // answer for that.
  await makeProject(start, 'Shop', { id: 'space', clientid: '' });
  expect(told).toEqual(calls);
});

test("a board's template is called after its first category", () => {
  // Only the part before the comma counts, trimmed and with a capital for each word.
  const start = templateStart({ modeType: 'ideamode', type: ' team meetings , agile' } as never);
  expect([start.kind, start.detail]).toEqual(['board', 'Team Meetings']);
});

/** The test answers its requests. */
class Listing extends PagedListing<{ id: string }> {
  /**
   * Each request keeps the start and the search text it was made with, since both move on in the
   * listing.
   */
  readonly asked: { start: number; text: string; answer(ids: string[] | Error, isLast?: boolean): Promise<void> }[] = [];

  protected fetchPage(): Promise<{ items: { id: string }[]; isLast: boolean }> {
    return new Promise((resolve, reject) => {
      const answer = (ids: string[] | Error, isLast = false) => {
        if (ids instanceof Error) reject(ids);
        else resolve({ items: ids.map((id) => ({ id })), isLast });
        // Waits for a timer, so that the listing has dealt with the answer before the test goes
        // on.
        return new Promise<void>((done) => setTimeout(done));
      };
      this.asked.push({ start: this.startIndex, text: this.searchText, answer });
    });
  }
}

test('pages follow each other, repeat nothing, and a failed one can be asked for again', async () => {
  const listing = new Listing(() => {});
  listing.open();
  void listing.listNext();
  await listing.asked[0]?.answer(['a', 'b']);
  void listing.listNext();
  await listing.asked[1]?.answer(new Error('No answer'));
  expect([listing.isLoading, listing.problem]).toEqual([false, 'No answer']);
  void listing.listNext();
  await listing.asked[2]?.answer(['b', 'c'], true);
  void listing.listNext();
  // Four calls of listNext lead to three requests: the first comes while the opening one is
  // pending, and the last after the end was reached. The failed request leaves the start at 2, so
  // the next one asks for the same page, and its repeated 'b' is dropped.
  expect(listing.asked.map(({ start }) => start)).toEqual([0, 2, 2]);
  expect(listing.items.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
});

test('a search waits for a pause, and the answer to an older question is dropped', async () => {
  const listing = new Listing(() => {});
  listing.open();
  // Blanks are no new search, and 's' is replaced by 'sh ' within the 20 ms, so only 'sh' is asked
  // for after the opening request.
  for (const typed of ['  ', 's', 'sh ']) listing.search(typed, 20);
  await expect.poll(() => listing.asked.map(({ text }) => text)).toEqual(['', 'sh']);
  // The newer question is answered first, so the late 'old' would replace 'shop' or join it if it
  // were not dropped.
  await listing.asked[1]?.answer(['shop']);
  await listing.asked[0]?.answer(['old']);
  expect(listing.items).toEqual([{ id: 'shop' }]);
});
