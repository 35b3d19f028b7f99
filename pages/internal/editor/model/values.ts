import { hvoEscapeXMLAttr, hvoEscapeXMLText } from '../../common/utils/escaping.ts';

/** How a value is stored. Lists and objects of plain values have a form of their own; JSON takes whatever those cannot hold. */
type ValueType = 'Boolean' | 'Number' | 'String' | 'Array' | 'Object' | 'JSON';

/** The type name that stands beside a stored value. */
function getType(value: unknown): ValueType {
  if (typeof value === 'string') return unwritable.test(value) ? 'JSON' : 'String';
  if (typeof value === 'number') return 'Number';
  if (typeof value === 'boolean') return 'Boolean';
  if (Array.isArray(value)) return getArrayType(value) ? 'Array' : 'JSON';
  return isFlatObject(value) ? 'Object' : 'JSON';
}

/** The type name of a list's items; nothing for a list that only JSON can hold. */
export function getArrayType(items: readonly unknown[]): 'String' | 'uint' | 'Object' | undefined {
  if (items.every((item) => getType(item) === 'String')) return 'String';
  if (items.every((item) => typeof item === 'number')) return 'uint';
  return items.every(isFlatObject) ? 'Object' : undefined;
}

/** Whether two values are the same, lists and objects by their entries. */
export function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other || Array.isArray(one) !== Array.isArray(other)) return false;
  const [ones, others] = [Object.entries(one), Object.entries(other)];
  return ones.length === others.length && ones.every(([name, value]) => isSame(value, Reflect.get(other, name)));
}

/**
 * A value from outside in the form that its property has, or nothing when it cannot have that: components rely on it. `first` is
 * the first value of the property; one that the component does not know takes any value.
 */
export function toFormOf(first: unknown, value: unknown): unknown {
  if (value === undefined || first === undefined || first === null) return value;
  if (typeof first !== 'object') {
    if (typeof first === typeof value) return value;
    return typeof value === 'object' ? undefined : setType(getType(first), String(value));
  }
  if (typeof value !== 'object' || value === null || Array.isArray(first) !== Array.isArray(value)) return undefined;
  if (Array.isArray(value)) {
    const items = value.map((item) => toFormOf((first as unknown[])[0], item));
    return items.includes(undefined) ? undefined : items;
  }
  // An older version may not have had all of its entries.
  const known = Object.entries({ ...first, ...value }).map(([key, item]) => [key, toFormOf(Reflect.get(first, key), item)] as const);
  return known.some(([, item]) => item === undefined) ? undefined : Object.fromEntries(known);
}

/** The value of a stored text, or nothing when the text is broken. */
function setType(type: string | null, text: string): unknown {
  if (type === 'String') return text;
  if (type === 'Boolean') return text === 'true' ? true : text === 'false' ? false : undefined;
  if (type === 'Number') return text.trim() === '' || (Number.isNaN(Number(text)) && text !== 'NaN') ? undefined : Number(text);
  if (type === 'JSON') return parseJSON(text);
  return undefined;
}

/** The `property` element of a value. */
export function writeProperty(name: string, value: unknown): string {
  const type = getType(value);
  return `<property name="${hvoEscapeXMLAttr(name)}" type="${type}">${writeContent(type, value)}</property>`;
}

/** The value of a `property` element, or nothing when it cannot be understood. */
export function readProperty(property: Element): unknown {
  const type = property.getAttribute('type');
  if (type === 'Object') return readObject(property);
  if (type === 'Array') return readArray(property.firstElementChild);
  // Markup that was stored unescaped has become elements.
  return setType(type, property.firstElementChild ? property.innerHTML : property.textContent);
}

function encodeObjectXML(object: object): string {
  const prop = ([key, value]: [string, unknown]) => {
    const type = getType(value);
    return value === undefined ? '' : `<prop name="${hvoEscapeXMLAttr(key)}" type="${type}">${writeText(type, value)}</prop>`;
  };
  return `<obj>${Object.entries(object).map(prop).join('')}</obj>`;
}

/** The object that the `prop` elements beneath `xml` describe, or null when there are none. */
function decodeObjectXML(xml: Element): Record<string, unknown> | null {
  const props = [...xml.getElementsByTagName('prop')];
  if (props.length === 0) return null;
  return Object.fromEntries(props.map((prop) => [prop.getAttribute('name') ?? '', setType(prop.getAttribute('type'), prop.textContent)]));
}

function writeContent(type: ValueType, value: unknown): string {
  if (type === 'Object') return encodeObjectXML(value as object);
  if (type !== 'Array') return writeText(type, value);
  const items = value as unknown[];
  const arrayType = getArrayType(items);
  const write = (item: unknown) =>
    arrayType === 'Object' ? encodeObjectXML(item as object) : `<val>${hvoEscapeXMLText(String(item))}</val>`;
  return `<array type="${arrayType}">${items.map(write).join('')}</array>`;
}

function readObject(element: Element): object | undefined {
  const object = decodeObjectXML(element);
  return object && !Object.values(object).includes(undefined) ? object : undefined;
}

function readArray(array: Element | null): unknown[] | undefined {
  const type = array?.getAttribute('type');
  if (!array || !type) return undefined;
  const read = (item: Element) => {
    if (type === 'Object') return readObject(item);
    return setType(type === 'uint' ? 'Number' : type, item.textContent);
  };
  const items = [...array.children].map(read);
  return items.includes(undefined) ? undefined : items;
}

function writeText(type: ValueType, value: unknown): string {
  return hvoEscapeXMLText(type === 'JSON' ? writeJSON(value) : String(value));
}

/** No XML may hold these characters, and a lone half of a pair is lost when the text is stored. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it finds.
const unwritable = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff\p{Surrogate}]/u;

function writeJSON(value: unknown): string {
  return JSON.stringify(value).replace(/[\ufffe\uffff]/g, (character) => `\\u${character.charCodeAt(0).toString(16)}`);
}

function parseJSON(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Objects with nothing in them would leave nothing to read. */
function isFlatObject(value: unknown): boolean {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return false;
  const entries = Object.entries(value);
  return entries.length > 0 && entries.every(([key, item]) => !unwritable.test(key) && (typeof item !== 'object' || item === null));
}
