import { expect, onTestFinished, test } from 'vitest';
import { shared } from '#common/shell.ts';
import { slugFault } from '#contract/records/SharingRecord.ts';
import { dayLabel } from '../space-settings/ActivityView.ts';
import { formEmbedCode } from './addresses.ts';
import { parseInviteEmails } from './Invitations.ts';

test.each([
  ['abcd', 'short'],
  ['a_b-9', undefined],
  ['a b', 'characters'],
  ['plan.v2', 'characters'],
  ['a'.repeat(200), undefined],
  ['a'.repeat(201), 'long'],
])('the slug %s', (slug, fault) => expect(slugFault(slug)).toBe(fault));

test('only commas part addresses, and each counts once', () => {
  expect(parseInviteEmails(' B@x.org,a@x.org , b@X.org, c@x.org d@x.org,')).toEqual(['b@x.org', 'a@x.org']);
});

test('the options of an embed follow its slug after a question mark', () => {
  const { url } = shared.service;
  onTestFinished(() => void Object.assign(shared.service, { url }));
  shared.service.url = 'https://quazel.example/';
  const board = { id: 'b1', publicURL: '', projectType: 'uidrawing', drawingType: 'mindcove', category: '' };
  expect(formEmbedCode(board, 'embedurl', { width: 1, height: 1, showPages: true })).toBe(
    'https://quazel.example/get/iembed/b1?showpages=true',
  );
});

test('an embed limits its zoom, and nothing typed leaves its attribute', () => {
  const board = { id: 'b1', publicURL: '', projectType: 'uidrawing', drawingType: 'mindcove', category: '' };
  const code = formEmbedCode(board, 'code', { width: '" onload="x', height: 300, zoom: 150, showPages: false, pageId: 'a' });
  const frame = new DOMParser().parseFromString(code, 'text/html').querySelector('iframe');
  expect(frame?.getAttributeNames()).toEqual(['style', 'width', 'height', 'src', 'frameborder', 'scrolling', 'allowfullscreen']);
  expect(frame?.src).toMatch(/&pageid=a&zoom=100$/);
});

test('days are counted by the calendar, and another year is named', () => {
  const now = new Date(2026, 0, 2, 0, 30);
  expect(dayLabel(new Date(2026, 0, 1, 23, 50), now)).toBe('Yesterday');
  expect(dayLabel(new Date(2025, 11, 31), now)).toContain('2025');
});
