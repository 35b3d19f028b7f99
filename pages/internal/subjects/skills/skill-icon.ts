import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { uploadFile } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { largestSkillIcon, skillIconFolders } from '#contract/skills.ts';
import type { SkillHost } from './SkillHost.ts';

const iconTypes = ['image/png', 'image/jpeg', 'image/gif', 'image/svg+xml', 'image/webp'];

/** Lets the user choose a file, and tells what is wrong with it as an icon. */
export async function chooseIconFile(): Promise<File | undefined> {
  const [file] = await pickFiles({ accept: iconTypes.join() });
  const refusal = file && (await refuseIcon(file));
  if (refusal) display_ActionIndicator(refusal);
  return refusal ? undefined : file;
}

/** The reason why a file cannot be an icon, in words for the user. */
export async function refuseIcon(file: File): Promise<string | undefined> {
  if (!iconTypes.includes(file.type)) return 'Please select a valid image file';
  if (file.size > largestSkillIcon) return 'Image must be under 2MB';
  const size = await sizeOf(file);
  if (!size) return 'Please select a valid image file';
  if (Math.abs(size.width - size.height) > 10) return 'Image should be square';
  return Math.max(size.width, size.height) > 512 ? 'Image must be 512px or smaller' : undefined;
}

/** A vector picture may leave its size to the page that shows it. */
async function sizeOf(file: File): Promise<{ width: number; height: number } | undefined> {
  const address = URL.createObjectURL(file);
  try {
    const image = Object.assign(new Image(), { src: address });
    await image.decode();
    return { width: image.naturalWidth, height: image.naturalHeight };
  } catch {
    return undefined;
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** Answers the address of the stored icon. Rejects where it cannot be stored. */
export async function uploadSkillIcon(
  file: File,
  { project, iconMark }: Pick<SkillHost, 'project' | 'iconMark'>,
  owner = iconMark === 'skillicon' ? 'skill' : 'recipe',
): Promise<string> {
  const uid = guidGenerator();
  const ending = { 'svg+xml': 'svg', jpeg: 'jpg' }[file.type.replace('image/', '')] ?? (file.type.replace('image/', '') || 'png');
  const filename = `${owner}-icon-${uid}.${ending}`;
  const fields = {
    company: project?.company ?? '',
    size: String(Math.floor(file.size / 1024)),
    username: QZ_UserSession.getUser().username,
    // The file takes the place of its empty field.
    project: project?.id ?? '',
    name: 'Html 5 File API/FormData',
    fileToUpload: '',
    filename,
    [iconMark]: 'true',
    uid,
    mime: file.type,
  };
  const answer = await uploadFile('upload', fields, new File([file], filename, { type: file.type })).catch(() => 'invalid');
  if (answer.trim() === 'invalid') throw new Error('The icon could not be stored. Try again, or save without it.');
  return `${QZ_Global.getS3URL()}${skillIconFolders[iconMark]}/${uid}`;
}
