/*
 * Checks what a workspace derives from its stored fields: the cover, the time left in the trash,
 * the right to administer and the date texts. Most cases fill a record through `space`, then read
 * and compare its derived fields. Some of these also depend on `qz_main` and the signed-in user,
 * so both are set anew before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { QZ_Atelion } from './QZ_Atelion.ts';

/**
 * The company "c" is not the user's "own", so a case gives no right to administer unless its
 * fields, assigned last, grant one.
 */
const space = (fields: Partial<AtelionRecord>) => Object.assign(new QZ_Atelion(), { id: 'w', clientid: 'c' }, fields);

beforeEach(() => {
  globalThis.qz_main = {};
  QZ_UserSession.setUser({ username: 'ann@example.com', company: 'own' });
});

const part = '#--__--#';

// A custom cover drops its first part: "custom", "f1", "1600,900", "-120.5" leaves the picture f1,
// 1600 by 900, and parseInt cuts the position to -120. Parts that are no numbers give size 0 and
// position -1.
test.each([
  { coverArt: 'sea', file: 'coverarts/images/sea.jpg', size: [0, 0], top: -1 },
  { coverArt: `sea${part}2000,898`, file: 'coverarts/images/sea.jpg', size: [2000, 898], top: -1 },
  { coverArt: `sea${part}2000,898${part}-50`, file: 'coverarts/images/sea.jpg', size: [0, 0], top: -50 },
  { coverArt: `custom${part}f1${part}1600,900`, file: 'company/c/space/w/cover/f1', size: [1600, 900], top: -1 },
  { coverArt: `custom${part}f1${part}1600,900${part}-120.5`, file: 'company/c/space/w/cover/f1', size: [1600, 900], top: -120 },
  { coverArt: `custom${part}f1${part}wide${part}high`, file: 'company/c/space/w/cover/f1', size: [0, 0], top: -1 },
  { id: 'trash', coverArt: `sea${part}2000,898`, file: 'coverarts/images/qzdefaultcovertrash.jpg', size: [0, 0], top: -1 },
])('the cover $coverArt of a workspace', ({ file, size, top, ...fields }) => {
  const { coverArtImage, coverArtWidth, coverArtHeight, coverPosY } = space(fields);
  expect(coverArtImage.split('/app/lattico/')[1]).toBe(file);
  expect({ size: [coverArtWidth, coverArtHeight], top: coverPosY }).toEqual({ size, top });
});

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000);

// After 27.6 days 2.4 remain, shown as "2 days"; even 10 days past the 30 the text stays at "1
// day".
test.each([
  { isdeleted: true, deletedon: daysAgo(0), left: '30 days' },
  { isdeleted: true, deletedon: daysAgo(27.6), left: '2 days' },
  { isdeleted: true, deletedon: daysAgo(29.5), left: '1 day' },
  { isdeleted: true, deletedon: daysAgo(40), left: '1 day' },
  { isdeleted: false, deletedon: daysAgo(3), left: '' },
])('the trash keeps a workspace for $left', ({ left, ...fields }) => {
  expect(space(fields).daysToDelete).toBe(left);
});

test.each([
  { fields: { permissionType: 'Editor' }, canAdmin: false },
  { fields: { permissionType: 'Admin' }, canAdmin: true },
  { fields: { clientid: 'own' }, canAdmin: true },
  { fields: { builtIn: true }, canAdmin: true },
  { fields: { builtIn: true }, isPublic: true, canAdmin: false },
] as const)('whether a user may administer a workspace with $fields', ({ fields, canAdmin, ...view }) => {
  // The key's presence counts, not its value, so a row for a view that is not public must leave
  // `isPublic` out.
  qz_main.PUBLIC = 'isPublic' in view;
  expect(space(fields).canAdmin).toBe(canAdmin);
});

test('dates come as text or as dates, and a broken one is none', () => {
  const shown = (createDate: string) => new QZ_Atelion().cast({ createDate }).createDateStr;
  expect([shown('2024-03-05T14:05:00'), shown('2024-03-05T09:15:00'), shown('soon')]).toEqual([
    '5 Mar 2024 - 14:05',
    '5 Mar 2024 - 9:15',
    null,
  ]);
});
