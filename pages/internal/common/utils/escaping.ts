import { htmlEncode } from '#contract/markup.ts';

export { htmlEncode, hvoEscapeXMLAttr, hvoEscapeXMLText } from '#contract/markup.ts';

/** Escapes a user's entry before it is stored; `htmlUnescape` gives the entry back exactly. */
export const htmlEscape = htmlEncode;

export const htmlUnescape = htmlspecialchars_reverse;

export function htmlspecialchars_reverse<Value>(text: Value): Value | string {
  if (typeof text !== 'string') return text;
  return text
    .replace(/&gt;/gi, '>')
    .replace(/&lt;/gi, '<')
    .replaceAll('&#039;', "'")
    .replace(/&quot;/gi, '"')
    .replace(/&amp;/gi, '&');
}

/** The text that a page would show for `text`, whose character references it resolves; tags stay as they are. */
export function htmlDecode(text: string): string {
  if (!text.includes('&')) return text;
  const element = document.createElement('span');
  element.innerHTML = text.replaceAll('<', '&lt;');
  return element.textContent;
}
