const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#039;' };

/** Escapes a text for markup, where it stands as text or in a quoted attribute. */
export function htmlEncode(text: string): string {
  return text.replace(/[&<>"']/g, (character) => entities[character] ?? character);
}

/** What somebody has typed, with its lines, as the markup of a text. */
export const markupOf = (text: string): string => htmlEncode(text.trim()).replaceAll(/\r?\n/g, '<br>');

/** The text that `htmlEncode` was given. */
export function decodeMarkup(markup: string): string {
  const known = Object.entries(entities);
  return markup.replace(/&(?:\w+|#039);/g, (entity) => known.find(([, each]) => each === entity)?.[0] ?? entity);
}

/** XML text content that reads back unchanged; control characters, which no XML may hold, are left out. */
export function hvoEscapeXMLText(text: string): string {
  return htmlEncode(text).replace(controlCharacters, '').replaceAll('\r', '&#13;');
}

/** An XML attribute value for either kind of quote that reads back unchanged, line breaks and tabs included. */
export function hvoEscapeXMLAttr(text: string): string {
  // Most are ids and numbers. A page of thousands of components is written in two thirds of the time.
  if (!special.test(text)) return text;
  return hvoEscapeXMLText(text).replaceAll('\n', '&#10;').replaceAll('\t', '&#9;');
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it finds.
const special = /[\u0000-\u001f&<>"'\ufffe\uffff]/;

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it finds.
const controlCharacters = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;
