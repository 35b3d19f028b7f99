import { shell } from '../../common/shell.ts';
import { downloadWithNotice } from '../../common/utils/download.ts';

/** Offers a skill as an archive that unpacks into its folder. */
export async function _downloadSkillAsZip(name: string, text: string): Promise<boolean> {
  const { strToU8, zipSync } = await import('fflate').catch(() => {
    throw new Error('Failed to load zip library');
  });
  const archive = zipSync({ [name]: { 'SKILL.md': strToU8(text) } });
  downloadWithNotice(new Blob([archive], { type: 'application/zip' }), `${name}.zip`);
  return true;
}

/** Writes the folder of a skill where the user wants it. */
export async function saveSkillFolder(name: string, text: string): Promise<boolean> {
  const path = await shell.showSaveDialog({ title: 'Save Agent Skill', defaultPath: name });
  if (!path) return false;
  await shell.saveExportFolder(path, { 'SKILL.md': new TextEncoder().encode(text) });
  return true;
}
