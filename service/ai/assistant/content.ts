import type { Question, ReferenceData } from '#contract/ai/assistant.ts';
import { piecesIn } from '../frame-lines.ts';
import { nameOf } from '../writers/selection.ts';
import { cutTo } from './Memory.ts';

/**
 * All that a question is about, the closest first: what does not fit any more is left out. `document` is one that the user has attached.
 * A small model takes whatever it is told for what is meant, so the page stays away where something closer is there.
 */
export function contentOf(query: Question & { web?: string | undefined }, document: string, tokens: number): string {
  const { question, userPrompt = question, reference, style, page, content, chat, web } = query;
  const isAboutLook = /colou?r|font|look|style|design/i.test(userPrompt);
  const isAboutPlaces =
    /\b(?:wide|width|height|how (?:high|tall|large|big|small)|sizes?|where|positions?|above|below|under|beside|align|distance|pixels?)/i.test(
      userPrompt,
    );
  const parts = [
    ['The attached document', document],
    ['', reference?.words],
    ['Places and sizes in pixels', reference && isAboutPlaces ? placesIn(reference) : ''],
    ['Colours and fonts', styleLine(style ?? (isAboutLook ? reference?.styleData : undefined))],
    ['Found on the web, with the addresses of the pages', web],
    ['From a connected app', content],
    ['', chat],
    ['On the open page', reference || document || content ? '' : page],
  ];
  return cutTo(tokens, parts.flatMap(([title, text]) => (text ? `${title && `${title}:\n`}${text}` : [])).join('\n\n'));
}

function styleLine(style: Question['style']): string {
  if (!style) return '';
  const fonts = style.fonts.map(({ fontType, fontSize }) => `${fontType} ${fontSize}`);
  return [...style.colors.map(({ hex }) => hex), ...fonts].join(', ');
}

/** Only for who asks: otherwise a small model writes them into its answer. */
function placesIn({ componentData }: ReferenceData): string {
  const placeOf = ({ x, y, w, h }: Record<string, unknown>) => `left ${x}, top ${y}, width ${w}, height ${h}`;
  return piecesIn(componentData && JSON.parse(componentData))
    .map((thing) => `${nameOf(thing)}: ${placeOf(thing)}`)
    .join('\n');
}
