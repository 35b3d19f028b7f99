import { Marked } from 'marked';
import { htmlEncode } from '#common/utils/escaping.ts';
import { sanitiseShown } from '#common/utils/sanitise.ts';
import { linkInMarkdown } from './links.ts';

/** Links are found by our rules alone, and markup shows as it was typed. */
const renderer = new Marked({ breaks: true, tokenizer: { url: () => undefined }, renderer: { html: ({ text }) => htmlEncode(text) } });

/** A description as harmless HTML, whose links open outside. */
export const parseMarkdown = (text: string | null | undefined): string =>
  text ? sanitiseShown(renderer.parse(linkInMarkdown(text), { async: false })) : '';
