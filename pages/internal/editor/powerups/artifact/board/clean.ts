import { isLibraryID } from '#common/media/picture-address.ts';
import { cutText } from '#contract/cut-text.ts';

/** What an application says is a text: without control characters, and no longer than that. Empty when nothing is left. */
export function cleanText(value: unknown, longest: number): string {
  if (typeof value !== 'string' && typeof value !== 'number') return '';
  const text = String(value)
    .replaceAll(/\r\n?/g, '\n')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what goes.
    .replaceAll(/[\u0000-\u0008\u000b-\u001f\u007f]/g, '')
    .trim();
  return cutText(text, longest).toWellFormed().trim();
}

/** How applications name a picture of the project. */
export const referenceTo = (id: string): string => `qzlib:${id}`;

/** The id of the picture that an application names; empty for anything else. */
export function fileRef(reference: unknown): string {
  const [, id = ''] = (typeof reference === 'string' && /^qzlib:(.{1,200})$/.exec(reference)) || [];
  return isLibraryID(id) ? id : '';
}
