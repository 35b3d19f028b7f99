/*
 * Checks what is read from addresses, which links are made for people and projects, and that
 * cookies give back what was put in. The tests change the page's own address and the global
 * `qz_main`, because the functions read both when they are called.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { QZ_Global } from '../QZ_Global.ts';
import { consumeUrlFlag, get_gravatar, getMD5, getParameterByName, projectShareURL } from './addresses.ts';
import { deleteCookie, getCookie, setCookie } from './cookies.ts';

const address = location.href;
// The share links read the hash of the page, so an address left behind by one test could change
// the next.
afterEach(() => history.replaceState(null, '', address));

const query = 'http://a.example/?empty=&bare&a[0]=x+y%20z&broken=%zz#bare=1&hash=2';
/**
 * Only what stands between ? and # counts: `bare` is empty rather than 1, and `hash` is null. Case
 * matters in names, and a broken escape stays as written.
 */
const parameters = { empty: '', bare: '', 'a[0]': 'x y z', broken: '%zz', hash: null, Empty: null };

for (const [name, value] of Object.entries(parameters)) {
  test(`the parameter ${name} is ${JSON.stringify(value)}`, () => expect(getParameterByName(name, query)).toBe(value));
}

test('a flag of the address counts once', () => {
  history.replaceState({ kept: true }, '', '?a=1&b=2&c=1#page');
  // The first call removes `a`, so the second finds none; `b` is 2 and therefore no flag, and
  // stays.
  expect([consumeUrlFlag('a'), consumeUrlFlag('a'), consumeUrlFlag('b')]).toEqual([true, false, false]);
  expect([location.search, location.hash, history.state]).toEqual(['?b=2&c=1', '#page', { kept: true }]);
});

test('addresses of people', () => {
  expect(getMD5('')).toBe('d41d8cd98f00b204e9800998ecf8427e');
  expect(getMD5('zoë@example.com')).toHaveLength(32);
  expect(get_gravatar('a@b.example')).toMatch(/\/userProfileImage\.jsp\?userName=[\da-f]{32}&imageSize=80&email=a@b\.example$/);
  expect(get_gravatar(null)).toBe('');
});

/**
 * `link` lacks the host and is empty where no link can be made. Only a wire gets the open page's
 * hash; `IDEAMODE` makes a board of the open project even without a type.
 */
const windows = [
  { window: {}, link: '' },
  { window: { editorController: { projectObj: { id: '' } } }, link: '' },
  { window: { editorController: { projectObj: { id: 'p', drawingType: 'wire' } } }, link: '/wire/p#page' },
  { window: { editorController: { projectObj: { id: 'p', drawingType: 'mindcove' } } }, link: '/board/p' },
  { window: { editorController: { projectObj: { id: 'p', drawingType: '' } }, IDEAMODE: true }, link: '/board/p' },
  { window: { editorController: { projectObj: { id: 'p', drawingType: 'wire' } }, FILEMODE: true }, link: '' },
];

for (const { window, link } of windows) {
  test(`the share link of ${JSON.stringify(window)}`, () => {
    const service = vi.spyOn(QZ_Global, 'serverURL').mockReturnValue('https://quazel.example/');
    globalThis.qz_main = window as unknown as QZ_Main;
    history.replaceState(null, '', '#page');
    expect(projectShareURL()).toBe(link && `https://quazel.example${link}`);
    // Another one has its own, without the page that is open here.
    expect(projectShareURL({ id: 'other', drawingType: 'wire' })).toBe('https://quazel.example/wire/other');
    // On localhost the id goes into a query: editor.jsp?projectid=p#page for the wire,
    // mindcove-editor.jsp?projectid=p for boards. The pattern takes both.
    service.mockReturnValue('http://localhost:8700/');
    if (link) expect(projectShareURL()).toMatch(/^http:\/\/localhost:8700\/(mindcove-)?editor\.jsp\?projectid=p(#page)?$/);
  });
}

test('preferences are kept as they are', () => {
  setCookie('a name', 'x=1; y&z+é');
  setCookie('other', '2', { days: 365 });
  expect([getCookie('a name'), getCookie('other'), getCookie('none')]).toEqual(['x=1; y&z+é', '2', '']);
  deleteCookie('a name');
  expect(getCookie('a name')).toBe('');
});
