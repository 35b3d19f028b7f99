import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { alert } from '#common/widgets/questions.ts';
import { mintKey } from '#subjects/account/window-key.ts';
import { readDocument } from '#subjects/assistant/read-document.ts';
import { uploadPromptPicture } from '#subjects/assistant/upload-prompt-picture.ts';
import type { StartFile } from './convert-kinds.ts';

/** The wish for what Veka is to make of a new project. */
export interface StartWish {
  readonly words: string;
  readonly file?: StartFile | undefined;
}

/** The most characters of a prompt. */
const longestPrompt = 10_000;

/** The reason why a wish cannot be asked for, in words for the user. */
export function refusalOfWish({ words, file }: StartWish): string | undefined {
  if (!words.trim() && !file) return 'Prompt cannot be empty';
  return words.length > longestPrompt ? `Prompt cannot exceed ${longestPrompt} character length` : undefined;
}

/** The reason why a wish cannot be for the pages of a site, for which a few words are enough. */
export function refusalOfSitemap({ words }: StartWish): string | undefined {
  if (!words.trim()) return "Prompt cannot be empty. Give suggestions like 'Business website','Ecommerce portal'";
  return words.length > 2000 ? 'Prompt cannot exceed 2000 character length' : undefined;
}

/**
 * Leaves the wish with the service, and answers the key of the window that will begin with it. Rejects with the reason where no model could
 * answer, with an `AbortError` where the user has been told why the file is no use.
 */
export async function keepStart({ words, file }: StartWish): Promise<string> {
  if (!file) return mintKey({ words });
  if (file.attachType !== 'doc') return mintKey({ words, picture: await sendPicture(file.file) });
  const { name } = file.file;
  const text = await readDocument(new File([file.file], name, { type: file.attachMime }));
  return mintKey({ words, document: { name, text } });
}

async function sendPicture(picture: File): Promise<string> {
  try {
    return (await uploadPromptPicture(picture, '', QZ_UserSession.getUser().company)).uid;
  } catch (error) {
    await alert((error as Error).message);
    throw new DOMException('', 'AbortError');
  }
}
