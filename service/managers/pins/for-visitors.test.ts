import { expect, test } from 'vitest';
import { writeProperty } from '#contract/saved-property.ts';
import { pageForVisitors } from './for-visitors.ts';

const component = (type: string, cid: string, name: string, list: string) => {
  const entries = [{ id: 'x', username: 'grace@example.com', firstName: 'Grace', message: '</component> > "' }];
  const json = writeProperty(name, JSON.stringify({ cid, [list]: entries }));
  return `<component type="${type}" eid="${cid}" cid="${cid}" x="1"><settings>${json}</settings></component>`;
};

test('visitors get no comments of the team unless the link allows them, and never who has reacted', () => {
  const note = component('QZ_PostIt', 'note', 'text', 'words').replace('Grace', 'Plan');
  const comment = component('QZ_CommentComp', 'pin', 'commentJson', 'comments');
  const reaction = component('QZ_ReactionComp', 'thumb', 'reactionJson', 'reactions');
  const page = `<component type="Page"><children>${comment}${note}${reaction}${comment}</children></component>`;
  const shown = pageForVisitors({ enableComments: false }, page);
  expect(shown.startsWith(`<component type="Page"><children>${note}<component type="QZ_ReactionComp"`)).toBe(true);
  expect(shown.match(/<component/g)).toHaveLength(3);
  expect(shown).not.toContain('Grace');
  expect(shown.match(/reactionJson.*?&quot;id&quot;:&quot;x&quot;/)).not.toBeNull();
  expect(pageForVisitors({ enableComments: true }, page)).toContain(comment);
});

test('a page that was written to be slow is read once', () => {
  const start = process.cpuUsage();
  const unfinished = ['<component<d', '<component type="QZ_CommentComp" ', '<property<p', '<property name="reactionJson"', '<property '];
  for (const part of unfinished) pageForVisitors({ enableComments: false }, part.repeat(200_000));
  // Not by the clock: other programs may be at work.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(5000);
});
