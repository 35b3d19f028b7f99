import { htmlEncode } from '#common/utils/escaping.ts';
import { markdownReader } from '#common/utils/markdown-reader.ts';
import { sanitiseShown } from '#common/utils/sanitise.ts';
import { linkInMarkdown } from './links.ts';

/** Links are found by our rules alone, and markup shows as it was typed. */
const renderer = markdownReader({ breaks: true, tokenizer: { url: () => undefined }, renderer: { html: ({ text }) => htmlEncode(text) } });

/** Words in one line, which no rule changes. Most descriptions are such, and to read them takes longer than to draw their cards. */
const plain = /^\p{L}(?:[\p{L}\p{M}\p{N} ,;?!'’]|\.(?= |$))*$/u;

/** A description as harmless HTML, whose links open outside. */
export function parseMarkdown(text: string | null | undefined): string {
  if (!text) return '';
  return plain.test(text) ? `<p>${text}</p>\n` : sanitiseShown(markupOf(text));
}

function markupOf(text: string): string {
  try {
    return renderer.parse(linkInMarkdown(text), { async: false });
  } catch {
    // Its quotes lie in each other by the thousand.
    return htmlEncode(text);
  }
}
