import type { Question } from '../../../contract/ai/assistant.ts';
import { cutTo } from './Memory.ts';

/** All that a question is about, the closest first: what does not fit any more is left out. `document` is one that the user has attached. */
export function contentOf({ selected = [], reference, style, page, content }: Question, document: string, tokens: number): string {
  const names = selected.map(({ componentLabel }) => componentLabel);
  const parts = [
    ['The attached document', document],
    ['Selected', names.join(', ')],
    ['What the selected components hold', reference?.componentData],
    ['Colours and fonts', styleLine(reference?.styleData ?? style)],
    ['From a connected app', content],
    ['On the open page', page],
  ];
  return cutTo(tokens, parts.flatMap(([title, text]) => (text ? `${title}:\n${text}` : [])).join('\n\n'));
}

function styleLine(style: Question['style']): string {
  if (!style) return '';
  const fonts = style.fonts.map(({ fontType, fontSize }) => `${fontType} ${fontSize}`);
  return [...style.colors.map(({ hex }) => hex), ...fonts].join(', ');
}
