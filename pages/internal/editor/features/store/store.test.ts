import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { getInitListing } from './SidebarTemplates.ts';
import { StorePictureViewer } from './StorePictureViewer.ts';
import { StoreTemplateListing } from './StoreTemplateListing.ts';

test.each([
  ['iPhone iOS 17', 'iphone'],
  ['iPad iOS', 'ios'],
  ['macOS', 'mac'],
  ['Charts and Dashboards', 'dashboard'],
  ['Brand', ''],
])('beside the pack "%s" templates are first searched for "%s"', (name, term) => expect(getInitListing(name)).toBe(term));

test('a listing goes on until a short page, and drops the answer to an earlier query', async () => {
  vi.spyOn(QZ_UserSession, 'isSignedIn').mockReturnValue(true);
  vi.spyOn(QZ_UserSession, 'getUser').mockReturnValue({ username: 'ada', password: 'key' } as never);
  onTestFinished(() => void vi.restoreAllMocks());
  const calls = fakeService({
    getTemplatesByOrder: (category: string, _order, _user, _approved, start: number, count: number) =>
      Array.from({ length: start === 0 ? count : 2 }, (_, index) => ({ id: `${start + index}`, name: category })),
  });
  const listing = new StoreTemplateListing('template', () => {});
  await Promise.all([listing.restart({ category: 'old' }), listing.restart({ category: 'new' })]);
  await listing.listNext();
  await listing.listNext();
  expect([listing.items.length, new Set(listing.items.map(({ name }) => name)), calls.length]).toEqual([50, new Set(['new']), 3]);
});

test.each([
  [2000, 1000, 800, 400],
  [1000, 2000, 300, 600],
  [400, 300, 400, 300],
])('a picture of %i by %i fits at %i by %i, and zooms out no further', async (width, height, ...fitted) => {
  const end = new AbortController();
  const viewer = new StorePictureViewer(
    Object.assign(document.createElement('canvas'), { width, height }).toDataURL(),
    () => {},
    end.signal,
  );
  onTestFinished(() => end.abort());
  document.body.replaceChildren(Object.assign(viewer.element, { style: 'width: 800px; height: 600px' }));
  const size = () => [...viewer.element.querySelectorAll('img')].flatMap(({ style }) => [style.width, style.height].map(Number.parseFloat));
  await expect.poll(size).toEqual(fitted);
  const pinch = (deltaY: number) => viewer.element.dispatchEvent(new WheelEvent('wheel', { deltaY, ctrlKey: true }));
  pinch(1);
  expect(size()).toEqual(fitted);
  pinch(-1);
  expect(size()).toEqual(fitted.map((side) => Math.floor(side * 1.1)));
});
