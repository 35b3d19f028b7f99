import type { Question } from '../../../contract/ai/assistant.ts';
import { cutTo } from './Memory.ts';

/**
 * All that a question is about, the closest first: what does not fit any more is left out. `document` is one that the user has attached.
 * A small model takes whatever it is told for what is meant, so the page stays away where something closer is there.
 */
export function contentOf(query: Question & { web?: string | undefined }, document: string, tokens: number): string {
  const { question, reference, style, page, content, web } = query;
  const isAboutLook = /colou?r|font|look|style|design/i.test(question);
  const parts = [
    ['The attached document', document],
    ['', reference?.componentData],
    ['Colours and fonts', styleLine(style ?? (isAboutLook ? reference?.styleData : undefined))],
    ['Found on the web, with the addresses of the pages', web],
    ['From a connected app', content],
    ['On the open page', reference || document ? '' : page],
  ];
  return cutTo(tokens, parts.flatMap(([title, text]) => (text ? `${title && `${title}:\n`}${text}` : [])).join('\n\n'));
}

function styleLine(style: Question['style']): string {
  if (!style) return '';
  const fonts = style.fonts.map(({ fontType, fontSize }) => `${fontType} ${fontSize}`);
  return [...style.colors.map(({ hex }) => hex), ...fonts].join(', ');
}
