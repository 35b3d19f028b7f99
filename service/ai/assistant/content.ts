import type { Question } from '#contract/ai/assistant.ts';

/** What a question is about besides the page: the closest first, as the end is left out where a model holds no more. */
export function questionContent({ reference, style, content, chat, notDone }: Question, document: string, web: string | undefined): string {
  const { words, componentData } = reference ?? {};
  const parts = [
    ['The attached document', document],
    ['What the user has attached, which new things are to be like', [words, componentData].filter(Boolean).join('\n')],
    ['Colours and fonts that new things are to have', style ? styleInWords(style) : ''],
    ['Found on the web, with the addresses of the pages', web],
    ['From a connected app', content],
    ['Said before', chat],
    ['The user has heard this of what you did last', notDone],
  ];
  return parts.flatMap(([title, text]) => (text ? `${title}:\n${text}` : [])).join('\n\n');
}

const styleInWords = ({ colors, fonts }: NonNullable<Question['style']>): string =>
  [...colors.map(({ hex }) => hex), ...fonts.map(({ fontType, fontSize }) => `${fontType} ${fontSize}`)].join(', ');
