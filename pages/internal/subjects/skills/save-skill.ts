import { shell } from '#common/shell.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { archiveOf } from './agent-skill.ts';

/** Offers a skill as an archive that unpacks into its folder. */
export async function _downloadSkillAsZip(name: string, text: string): Promise<string> {
  downloadWithNotice(new Blob([await archiveOf(name, text)], { type: 'application/zip' }), `${name}.zip`);
  return `${name}.zip`;
}

/** Writes the folder of a skill where the user wants it. */
export async function saveSkillFolder(name: string, text: string): Promise<string | undefined> {
  const path = await shell.showSaveDialog({ title: 'Save Agent Skill', defaultPath: name });
  if (!path) return undefined;
  await shell.saveExportFolder(path, { 'SKILL.md': new TextEncoder().encode(text) });
  return path.replace(/^.*[/\\]/, '');
}
