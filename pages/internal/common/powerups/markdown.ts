import { Marked } from 'marked';
import { sanitise } from '../utils/sanitise.ts';
import { linkInMarkdown } from './links.ts';

/** Links are found by our rules alone. */
const renderer = new Marked({ breaks: true, tokenizer: { url: () => undefined } });

/** A description as harmless HTML, whose links open outside. */
export const parseMarkdown = (text: string | null | undefined): string =>
  text ? sanitise(renderer.parse(linkInMarkdown(text), { async: false })) : '';
