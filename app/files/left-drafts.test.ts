/*
 * Plays a power cut and restart within one process: one project folder puts unsaved work aside,
 * its stored archive is then overwritten, and a second folder opens the same file. The file must
 * show its saved text, and the draft must still be listed, no longer tied to the file.
 */
import { copyFileSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { ProjectFolder } from './ProjectFolder.ts';

const profile = mkdtempSync(join(tmpdir(), 'quazel-drafts-'));
vi.stubEnv('QZ_PROFILE', profile);
afterAll(() => rmSync(profile, { recursive: true }));

test('a file opens as it is when a power cut has damaged what was put aside of it', async () => {
  // drafts.ts fixes its folder from the settings as it loads, so the modules are imported here,
  // after the profile variable is stubbed.
  const [{ ProjectFolder }, { recoverDraft, takeLeftDrafts }] = await Promise.all([
    import('./ProjectFolder.ts'),
    import('./left-drafts.ts'),
  ]);
  const file = join(profile, 'plan.wire');
  copyFileSync(join(import.meta.dirname, 'samples', 'plain.wire'), file);
  const open = async (): Promise<ProjectFolder> => {
    const folder = await ProjectFolder.create(join(profile, 'windows'));
    expect(await folder.open(file)).toBe(true);
    return folder;
  };
  const before = await open();
  const saved = await before.readText('project.xml');
  await before.write('project.xml', '<qzproject>unsaved</qzproject>');
  await before.keepDraft({ title: 'plan.wire', kind: 'wire' });
  const drafts = join(profile, 'drafts');
  const [content = ''] = readdirSync(drafts).filter((name) => name.endsWith('.project'));
  writeFileSync(join(drafts, content), 'PK and then nothing');
  // An empty record is no valid JSON; `listDrafts` has to skip it and still find the real one.
  writeFileSync(join(drafts, 'other.json'), '');

  const after = await open();
  expect(await recoverDraft(after)).toMatchObject({ title: 'plan.wire', file: '' });
  expect(await after.readText('project.xml')).toBe(saved);
  // `recoverDraft` has put the detached draft into the map that is read here. Its file is empty,
  // so `choose` is not called.
  expect(await takeLeftDrafts(() => {})).toMatchObject([{ title: 'plan.wire' }]);
});
