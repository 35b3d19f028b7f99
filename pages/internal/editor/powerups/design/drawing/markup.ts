import { hvoEscapeXMLAttr, hvoEscapeXMLText } from '#common/utils/escaping.ts';
import { isFromRight } from '#common/utils/from-right.ts';
import { rounded } from '#contract/powerups/design/fields.ts';

/** Finished markup of a drawing. Only the functions here make it, so that a document cannot bring its own into it. */
export type Markup = string & { readonly isMarkup: unique symbol };

/** The attributes of a tag. Those that are missing or false are left out; numbers get two decimals. */
export type Attributes = Readonly<Record<string, string | number | false | undefined>>;

export const none = '' as Markup;

export function tag(name: string, attributes: Attributes, ...content: readonly Markup[]): Markup {
  let text = `<${name}`;
  for (const key in attributes) {
    const value = attributes[key];
    if (value === undefined || value === false) continue;
    text += ` ${key}="${typeof value === 'number' ? rounded(value) : escaped(value)}"`;
  }
  const inner = content.join('');
  if (name === 'text' && isFromRight(inner)) text += ownDirection;
  return (content.length > 0 ? `${text}>${inner}</${name}>` : `${text}/>`) as Markup;
}

/** Has words of a script that is written from the right stand in that order. */
const ownDirection = ' style="unicode-bidi: plaintext"';

/** One of several lines of a text, each of which runs in its own direction. */
export const lineMarkup = (line: Markup): Markup => (isFromRight(line) ? (`<tspan${ownDirection}>${line}</tspan>` as Markup) : line);

export const wordsMarkup = (text: string): Markup => hvoEscapeXMLText(text.toWellFormed()) as Markup;

export const joinMarkup = (parts: Iterable<Markup>): Markup => [...parts].join('') as Markup;

const escaped = (text: string) => (/[^\w .,;:#()%/?=+-]/.test(text) ? hvoEscapeXMLAttr(text.toWellFormed()) : text);

/** Path data of commands with their numbers, as `path('M', 0, 0, 'H', 10)`. */
export const path = (...steps: (string | number)[]): string =>
  steps.map((step) => (typeof step === 'number' ? rounded(step) : step)).join(' ');
