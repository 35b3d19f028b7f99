/**
 * Stored text as elements. What is not well-formed is read as HTML, which takes everything but loses the case of names;
 * neither runs scripts nor loads pictures.
 */
export function parseMarkup(text: string): Element {
  const xml = new DOMParser().parseFromString(`<qzroot>${text}</qzroot>`, 'application/xml').documentElement;
  if (xml.localName === 'qzroot' && xml.firstElementChild?.localName !== 'parsererror') return xml;
  return new DOMParser().parseFromString(text, 'text/html').body;
}

/** An element as text that both parsers read alike: HTML knows no `<settings/>`. */
export function outerText(element: Element): string {
  return element.outerHTML.replace(/<([^\s<>/]+)([^<>]*)\/>/g, '<$1$2></$1>');
}
