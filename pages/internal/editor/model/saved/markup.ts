import { hvoEscapeXMLAttr } from '#common/utils/escaping.ts';

/** Elements that the model reads itself. One that is missing here only costs time. */
const own =
  'component|settings|property|array|val|obj|prop|children|qzgroup|qzGroupList|linkedGroups|linkgid|latticocopy|mindcovecopy|library';

/** What the HTML parser, four times as fast as the XML parser, would not give back as it came: other elements, and names with capitals. */
const foreign = new RegExp(
  `<(?!/?(?:${own})[\\s>])|\\s(?!(?:interactJson|startX|startY|endX|endY|overrideSize|sizeType|overrideBackground|backgroundColor)=)[\\w:-]*[A-Z][\\w:-]*=["']`,
);

/** HTML knows no `<settings/>`: what follows would come to lie in it. */
const empty = new RegExp(`<(${own})((?:\\s+[\\w:-]+=(?:"[^"]*"|'[^']*'))*)\\s*/>`, 'gi');

/** Stored text as elements. What is not well-formed is read as HTML, which takes everything. Nothing in it runs or loads. */
export function parseMarkup(text: string): Element {
  const markup = text.includes('/>') ? text.replace(empty, '<$1$2></$1>') : text;
  if (foreign.test(markup)) {
    const root = new DOMParser().parseFromString(`<qzroot>${markup}</qzroot>`, 'application/xml').documentElement;
    if (root.localName === 'qzroot' && root.firstElementChild?.localName !== 'parsererror') return root;
  }
  return new DOMParser().parseFromString(markup, 'text/html').body;
}

/** Attributes as they stand in a tag. */
export function writeAttributes(attributes: object): string {
  return Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${hvoEscapeXMLAttr(String(value))}"`)
    .join('');
}

/** The attributes of an element by their lower-case names: texts that were once parsed as HTML have lost their capitals. */
export function attributesOf(element: Element): Partial<Record<string, string>> {
  return Object.fromEntries([...element.attributes].map(({ name, value }) => [name.toLowerCase(), value]));
}

/** An element as text that both parsers read alike. */
export function outerText(element: Element): string {
  return element.outerHTML.replace(/<([^\s<>/]+)([^<>]*)\/>/g, '<$1$2></$1>');
}
