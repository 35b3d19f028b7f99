import type { TextDocument } from './document.ts';

export const readMarkdown = (value: unknown): TextDocument => value as TextDocument;

export type MarkdownMediaKind = 'image' | 'video' | 'audio';

/** How a document names a file that it shows. */
export function mediaLine(kind: MarkdownMediaKind, address: string): string {
  const sign = kind === 'image' ? '![Image]' : `!${kind}[]`;
  return `${sign}(${/[()\s]/.test(address) ? `<${address}>` : address})`;
}

/** What can be done to a document. Whoever writes in it does so in an editor, by `settext`. */
export const markdownChanges = {
  settext(document: TextDocument, { text }: { text: string }): void {
    document.text = text;
  },

  /** Puts a picture, a video or a sound at the end. */
  addmedia(document: TextDocument, { markdown }: { markdown: string }): void {
    document.text = document.text.trim() ? `${document.text.trimEnd()}\n\n${markdown}\n` : `${markdown}\n`;
  },
};
