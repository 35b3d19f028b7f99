/*
 * Checks which targets a clip is offered and starts with, and how rows are grouped for import, on
 * a small made-up set of targets.
 */
import { expect, test } from 'vitest';
import type { ClipKind } from '#contract/clips.ts';
import { type ClipTargets, groupsOf, targetsFor } from './targets.ts';

const target = { label: '', bring: async () => [] };
/**
 * `screen` names `rich` as its `hifi`, so `rich` is not offered as a target of its own. The order
 * here is the order expected below.
 */
const targets: ClipTargets = {
  screen: { ...target, needs: 'paint', content: true, hifi: 'rich' },
  rich: { ...target, needs: 'paint', content: true },
  link: { ...target, needs: 'html' },
  document: { ...target, needs: 'html', content: true },
  image: { ...target, needs: 'image' },
};

// In the fourth row neither preferred target of a page is on offer, so the first one offered,
// `link`, is picked.
test.each<[ClipKind, string, string[], string]>([
  ['clip:page', 'html paint image', ['screen', 'link', 'document', 'image'], 'screen'],
  ['clip:image', 'html image', ['link', 'image'], 'image'],
  ['clip:image', 'html paint image', ['link', 'image'], 'image'],
  ['clip:page', 'html', ['link', 'document'], 'link'],
  ['clip:video', 'video', [], ''],
])('a %s with %s can become %j, at first %s', (kind, parts, offered, picked) => {
  const clip = { kind, parts: Object.fromEntries(parts.split(' ').map((part) => [part, part])) };
  expect(targetsFor(clip, targets)).toEqual({ targets: offered, picked });
});

test('clips that follow each other and become the same go in together', () => {
  // The last A stays apart from the first two, since joining them would bring it in before B.
  const groups = groupsOf([...'AABA'].map((target) => ({ target })));
  expect(groups.map((group) => group.map(({ target }) => target).join(''))).toEqual(['AA', 'B', 'A']);
});
