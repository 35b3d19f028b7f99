/*
 * Checks with tables of cases how the typed words, title and domain of a clip make one caption,
 * and when several clips are titled after a shared host.
 */
import { expect, test } from 'vitest';
import { clipCaption, clipGridTitle } from './captions.ts';

/**
 * Comes to 125 characters, over the limit of 90. A cut at 88 falls inside the seventh “seven”, and
 * dropping that piece with its space leaves 83.
 */
const words = 'seven letters '.repeat(9).trim();

test.each([
  ['nothing', undefined, ''],
  ['the domain alone', { domain: ' fern.co ' }, 'fern.co'],
  ['a title', { title: 'Green rooms', domain: 'fern.co' }, 'Green rooms — fern.co'],
  ['a title with its domain', { title: 'Welcome to Fern.co', domain: 'fern.co' }, 'Welcome to Fern.co'],
  ['typed words', { caption: 'This green', title: 'Green rooms', domain: 'fern.co' }, 'This green'],
  ['many words', { caption: words }, `${words.slice(0, 83)}…`],
  ['one long word', { caption: 'x'.repeat(120) }, `${'x'.repeat(88)}…`],
])('a caption of %s', (_name, meta, caption) => {
  expect(clipCaption(meta && { caption: '', title: '', domain: '', ...meta })).toBe(caption);
});

test.each([
  [['fern.co', 'fern.co'], 'Clips from fern.co'],
  [['fern.co', ''], 'Web clips'],
  [['fern.co', 'moss.org'], 'Web clips'],
  [[], 'Web clips'],
])('clips of %j are titled %s', (hosts, title) => {
  expect(clipGridTitle(hosts.map((host) => ({ host })))).toBe(title);
});
