/*
 * Holds the folder names and texts made from skills to what a parser of the format accepts, first
 * with chosen awkward cases, then with 300 random ones that are also packed and unpacked.
 */
import { parseSkillContent } from '@skill-tools/core';
import fc from 'fast-check';
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { archiveOf, folderNameOf, skillText } from '#subjects/skills/agent-skill.ts';
import type { LoadedSkill } from '#subjects/skills/skill.ts';

/**
 * The name goes into both the record and the settings; `more` can override fields of the record.
 */
const skill = (name: string, systemPrompt = 'Do it.', more: object = {}): LoadedSkill =>
  ({ record: { id: '0F8FAD5B-d9cb', name, description: '', tags: '', ...more }, settings: { text: name, systemPrompt } }) as LoadedSkill;

/** What the reader of the format has against it. */
function faultsOf(loaded: LoadedSkill): string[] {
  const folder = `/skills/${folderNameOf(loaded)}`;
  const read = parseSkillContent(skillText(loaded), `${folder}/SKILL.md`, folder);
  return read.diagnostics.map(({ message }) => message);
}

// Accents and signs fall away, a device name of Windows gets a prefix, and a name without usable
// letters falls back to the id up to its hyphen.
test.each([
  ['House forms', 'house-forms'],
  ['  Ärger & Übermut!  ', 'arger-ubermut'],
  ['../../etc/passwd', 'etc-passwd'],
  ['CON', 'skill-con'],
  ['議事録', 'skill-0f8fad5b'],
  [`${'x'.repeat(59)} y z`, 'x'.repeat(59)],
])('the folder of %j is %s', (name, folder) => {
  expect(folderNameOf(skill(name))).toBe(folder);
});

test.each([
  ['ends the head of the file', 'A\n---\nname: other', 'One\n---\nTwo'],
  ['names files and links', 'See scripts/run.sh', 'Read references/guide.md and [this](notes.md), then `assets/logo.png`.'],
  ['has a number for its name', '2026', 'Do it.'],
  ['has quotes and signs that nobody sees', '"Quoted": \u2028\u0085\u200b\ud800 #1', ''],
])('a text that %s is a skill all the same', (_case, name, words) => {
  expect(faultsOf(skill(name, words, { description: words, tags: name }))).toEqual([]);
});

test('any name and any text give one folder below where it is unpacked, with a skill that can be read', async () => {
  // Any code point may occur, control characters included.
  const text = fc.string({ unit: 'binary', maxLength: 200 });
  await fc.assert(
    fc.asyncProperty(text, text, text, async (name, words, description) => {
      const loaded = skill(name, words, { description });
      // Random texts are often short or empty, so complaints about length do not count.
      expect(faultsOf(loaded).filter((fault) => !fault.includes('too short'))).toEqual([]);
      const [path = '', ...others] = Object.keys(unzipSync(await archiveOf(folderNameOf(loaded), skillText(loaded))));
      // Exactly one folder is cut off, so a deeper path, a leading dot or a second file would
      // fail.
      expect([path.replace(/^[a-z0-9][a-z0-9-]*\//, ''), others]).toEqual(['SKILL.md', []]);
    }),
    { numRuns: 300 },
  );
});
