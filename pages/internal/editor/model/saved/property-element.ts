import { parsedJSON } from '#contract/plain-data.ts';
import { readPlain } from '../values.ts';

/** The value of a `property` element, or nothing when it cannot be understood. */
export function readProperty(property: Element): unknown {
  const type = typeOf(property);
  const { firstElementChild: content } = property;
  if (type === 'array') return content ? readArray(content) : undefined;
  if (type === 'object' && content) return decodeObjectXML(property);
  // Markup that was stored unescaped has become elements.
  return content ? readPlain(type, property.innerHTML) : readText(property, type);
}

function readArray(array: Element): unknown[] | undefined {
  const type = typeOf(array);
  const items = [...array.children].map((item) => (type === 'object' ? decodeObjectXML(item) : readText(item, typeOf(item, type))));
  return items.includes(undefined) ? undefined : items;
}

/** The object that the `prop` elements beneath `xml` describe, whichever element stands around them. */
function decodeObjectXML(xml: Element): object | undefined {
  const entries = [...xml.getElementsByTagName('prop')].map((prop) => [prop.getAttribute('name') ?? '', readText(prop, typeOf(prop))]);
  const isBroken = entries.length > 0 ? entries.some(([, value]) => value === undefined) : xml.textContent.trim() !== '';
  return isBroken ? undefined : Object.fromEntries(entries);
}

function readText(element: Element, type: string): unknown {
  const text = element.textContent;
  if (type === 'object' && text.trim() === '') return {};
  // Earlier versions of this editor wrote "JSON".
  if (type === 'object' || type === 'json') return parsedJSON(text);
  return element.hasAttribute('escaped') ? parsedJSON(`"${text}"`) : readPlain(type, text);
}

/** Versions differ in their capitals. */
const typeOf = (element: Element, missing = 'string') => element.getAttribute('type')?.toLowerCase() ?? missing;
