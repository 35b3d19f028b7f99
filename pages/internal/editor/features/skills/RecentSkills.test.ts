/*
 * Runs the list of recently used skills in an editor opened for each test, where every use or
 * removal is written to the project's sections. The ids are joined to one text, latest first, so
 * order, limit and duplicates show in a single comparison.
 */
import { expect, test } from 'vitest';
import type { RecentSkill } from '#subjects/skills/SkillHost.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { RecentSkills } from './RecentSkills.ts';

const skill = (id: string): RecentSkill => ({ id, name: `Skill <${id}>`, description: '', skillType: 'read', titleIcon: '' });

async function openRecent() {
  const { editor } = await openTestEditor({ a: '' });
  const recent = new RecentSkills(editor);
  return { editor, recent, ids: () => recent._recentSkillsResolved.map(({ id }) => id).join('') };
}

test('the latest comes first, each once, twelve at most; the project keeps them', async () => {
  const { editor, recent, ids } = await openRecent();
  // Fourteen ids come in: 'a' drops out when 'm' is added and 'b' when 'n' is. The second 'c'
  // moves to the front.
  for (const id of 'abcdefghijklmnc') recent.addToRecentSkills(skill(id));
  expect(ids()).toBe('cnmlkjihgfed');
  editor.loadProjectXML(editor.getProjectXML());
  expect([ids(), recent._recentSkillsResolved[0]]).toEqual(['cnmlkjihgfed', skill('c')]);
  QZ_ChangeManager.CHANGED(false);
  recent.removeFromRecentSkills('b');
  expect(QZ_ChangeManager.getCHANGED()).toBe(false);
  recent.removeFromRecentSkills('m');
  expect([ids(), QZ_ChangeManager.getCHANGED()]).toEqual(['cnlkjihgfed', true]);
});

test('what a co-editor uses at the same moment is there too', async () => {
  const { editor, recent, ids } = await openRecent();
  recent.addToRecentSkills(skill('b'));
  // With the sections set aside, 'a' is written without knowledge of 'b', as on another machine.
  const theirs = [...editor.projectSections];
  editor.projectSections.clear();
  recent.addToRecentSkills(skill('a'));
  for (const [name, xml] of theirs) editor.takeSection(name, xml);
  expect(ids()).toBe('ab');
});
