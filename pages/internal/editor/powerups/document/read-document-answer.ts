import { lastingAddress } from '#common/media/picture-address.ts';
import type { Op } from '#contract/powerups/rich-text.ts';
import { markdownToHTML } from '../markdown/to-html.ts';
import { readMarkup } from '../writing/rich-text/from-html.ts';

/** The AI names the pictures that it has drawn by their ids. */
const drawnPicture = /(!\[[^\]]*\]\()([\w-]{36})(?=\))/g;

/** What the AI has written, in markdown or HTML. */
export function readDocumentAnswer(text: string): Op[] {
  const isMarkup = /<(?:h[1-6]|p|ul|ol|div|table|body)\b/i.test(text);
  if (isMarkup) return readMarkup(text);
  return readMarkup(withPictures(markdownToHTML(text.replace(drawnPicture, (_, start, id) => start + lastingAddress(id)))));
}

/** Markdown shows markup as it was typed. Where that is a picture, the AI means the picture. */
function withPictures(markup: string): string {
  const holder = document.createElement('template');
  holder.innerHTML = markup;
  for (const typed of holder.content.querySelectorAll('[data-markup], [data-source]')) {
    const { textContent } = typed;
    if (/^\s*<img\s[^>]*>\s*$/i.test(textContent)) typed.outerHTML = textContent;
  }
  return holder.innerHTML;
}
