import { cutText } from '#contract/cut-text.ts';
import type { LoadedSkill } from './skill.ts';

// A skill as coding agents read it: a folder with a file SKILL.md, which begins with its name and with when to use it.

/** The folder name of a skill, as the format and every system allow it. */
export function folderNameOf({ record: { id, name }, settings }: LoadedSkill): string {
  const plain = (settings.text || name || '').normalize('NFKD').replaceAll(/\p{M}/gu, '').toLowerCase();
  const words = plain
    .replaceAll(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 60)
    .replace(/-$/, '');
  const isTaken = /^(con|prn|aux|nul|com\d|lpt\d)$/.test(words);
  if (words && !isTaken) return words;
  return `skill-${
    words ||
    (id ?? '')
      .toLowerCase()
      .replaceAll(/[^a-z0-9]/g, '')
      .slice(0, 8) ||
    'quazel'
  }`;
}

export function skillText(skill: LoadedSkill, makes = ''): string {
  const { record, settings } = skill;
  const name = oneLine(settings.text || record.name || 'Skill');
  const use = [makes && `Use it to make this: ${makes}.`, record.tags && `It is about: ${record.tags}.`].filter(Boolean).join(' ');
  const description = oneLine(`${record.description || `Follows the instructions of “${name}”`}. ${use}`.replace(/\.\. /, '. '));
  const hint = settings.placeholderText && `\nAsk the user first, unless they have said it: ${plainText(settings.placeholderText)}\n`;
  // A name such as 2026 or true would be read as something else than a text.
  return `---
name: ${JSON.stringify(folderNameOf(skill))}
description: ${JSON.stringify(cutText(description, 1000).toWellFormed())}
---

# ${plainText(name)}
${hint ?? ''}
${plainText(settings.systemPrompt?.trim() || record.description || name)}
`;
}

/** Packs an agent skill into an archive that unpacks into one folder of that name. */
export async function archiveOf(folder: string, text: string): Promise<Uint8Array<ArrayBuffer>> {
  const { strToU8, zipSync } = await import('fflate').catch(() => {
    throw new Error('Failed to load zip library');
  });
  return zipSync({ [`${folder}/SKILL.md`]: strToU8(text) });
}

/** Line breaks and signs that nobody sees would end the head of the file. */
const oneLine = (text: string) => text.replaceAll(/[\p{C}\s]+/gu, ' ').trim();

/** An agent would look for files that the words name, and there are none. */
const plainText = (text: string) => text.replaceAll(/\b(scripts|references|assets)\//g, '$1\\/').replaceAll(/\]\((?!https?:\/\/)/g, ']\\(');
