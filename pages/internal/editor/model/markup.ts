import { hvoEscapeXMLAttr } from '../../common/utils/escaping.ts';

/**
 * What the HTML parser, four times as fast as the XML parser, would not give back as it came: elements that may mean something
 * to it, and names with capitals. Names that the model reads itself are exempt; one that is missing here only costs time.
 */
const foreign =
  /<(?!\/?(?:component|settings|property|array|val|obj|prop|children|qzgroup|qzGroupList|linkedGroups|linkgid|latticocopy|mindcovecopy|library)[\s>])|\s(?!(?:interactJson|startX|startY|endX|endY|overrideBackground|backgroundColor)=)[\w:-]*[A-Z][\w:-]*=["']/;

/** Stored text as elements. What is not well-formed is read as HTML, which takes everything. Nothing in it runs or loads. */
export function parseMarkup(text: string): Element {
  if (foreign.test(text)) {
    const root = new DOMParser().parseFromString(`<qzroot>${text}</qzroot>`, 'application/xml').documentElement;
    if (root.localName === 'qzroot' && root.firstElementChild?.localName !== 'parsererror') return root;
  }
  return new DOMParser().parseFromString(text, 'text/html').body;
}

/** Attributes as they stand in a tag. */
export function writeAttributes(attributes: object): string {
  return Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${hvoEscapeXMLAttr(String(value))}"`)
    .join('');
}

/** An element as text that both parsers read alike: HTML knows no `<settings/>`. */
export function outerText(element: Element): string {
  return element.outerHTML.replace(/<([^\s<>/]+)([^<>]*)\/>/g, '<$1$2></$1>');
}
