import { hvoEscapeXMLAttr, hvoEscapeXMLText } from './markup.ts';
import { isRecord } from './plain-data.ts';

/** The `property` element of a value: a list has a `val` or an `obj` for each item, an object a `prop` for each key. */
export function writeProperty(name: string, value: unknown): string {
  const start = `property name="${hvoEscapeXMLAttr(name)}"`;
  if (Array.isArray(value)) return `<${start} type="Array">${writeArray(value)}</property>`;
  if (isRecord(value)) return `<${start} type="Object">${encodeObjectXML(value)}</property>`;
  return `<${start} type="${getType(value)}"${writeRest(value)}</property>`;
}

/** The type name of a list's items. In a list of texts an item that is none names its own type. */
export function getArrayType(items: readonly unknown[]): 'String' | 'uint' | 'Object' {
  if (items.length === 0) return 'String';
  if (items.every((item) => typeof item === 'number')) return 'uint';
  return items.every(isRecord) ? 'Object' : 'String';
}

/** What lies deeper than the items of a list or the keys of an object is an "Object", with JSON as its text. */
function getType(value: unknown): 'String' | 'Number' | 'Boolean' | 'Object' {
  if (typeof value === 'string') return 'String';
  if (typeof value === 'number') return 'Number';
  return typeof value === 'boolean' ? 'Boolean' : 'Object';
}

function writeArray(items: readonly unknown[]): string {
  const arrayType = getArrayType(items);
  const write = (item: unknown) => {
    if (arrayType === 'Object') return encodeObjectXML(item as object);
    const isOther = arrayType === 'String' && typeof item !== 'string';
    return `<val${isOther ? ` type="${getType(item)}"` : ''}${writeRest(item)}</val>`;
  };
  return `<array type="${arrayType}">${items.map(write).join('')}</array>`;
}

function encodeObjectXML(object: object): string {
  const prop = ([key, value]: [string, unknown]) =>
    value === undefined ? '' : `<prop name="${hvoEscapeXMLAttr(key)}" type="${getType(value)}"${writeRest(value)}</prop>`;
  return `<obj>${Object.entries(object).map(prop).join('')}</obj>`;
}

/** The end of a start tag, and the value's text. */
function writeRest(value: unknown): string {
  if (typeof value !== 'string') return `>${getType(value) === 'Object' ? hvoEscapeXMLText(writeJSON(value ?? null)) : String(value)}`;
  if (!unwritable.test(value)) return `>${hvoEscapeXMLText(value)}`;
  return ` escaped="true">${hvoEscapeXMLText(writeJSON(value).slice(1, -1))}`;
}

/** No XML may hold these characters, and a lone half of a pair is lost when the text is stored. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it finds.
const unwritable = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff\p{Surrogate}]/u;

function writeJSON(value: unknown): string {
  return JSON.stringify(value).replace(/[\ufffe\uffff]/g, (character) => `\\u${character.charCodeAt(0).toString(16)}`);
}
