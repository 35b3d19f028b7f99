import { hvoEscapeXMLAttr } from '../utils/escaping.ts';
import { Field, nullText, record } from './record.ts';

/** Taken from the source only when it is an uploaded font. */
const uploaded = <Value>(first: Value) => new Field<Value>(first, (given, source) => (source.isCustomFont ? given : first));

/** A font that the project can use; `type` is the family name in text styles. @public */
export class QZ_Font extends record({
  type: nullText,
  id: nullText,
  name: nullText,
  /** The font comes from the public directory of web fonts. */
  isGoogleFont: false,
  isCustomFont: uploaded(false),
  projectid: uploaded(nullText),
  clientid: uploaded(nullText),
  customFontId: uploaded(nullText),
}) {
  declare fontFamily?: string;
  /** Comes with the application or the directory. */
  declare embedded?: boolean;
}

/** An uploaded font file. */
export class QZ_CustomFont extends record({
  id: nullText,
  projectid: nullText,
  clientid: nullText,
  filename: nullText,
  filetype: nullText,
  filesize: null as number | null,
  creator: nullText,
  preview: false,
}) {}

/** Writes a custom font as its entry in the font collection of a project's XML. */
export function writeCustomFont({
  filename,
  id,
  projectid,
  clientid,
}: Pick<QZ_CustomFont, 'filename' | 'id' | 'projectid' | 'clientid'>): string {
  const attributes = { fontFamily: filename, isGoogleFont: false, iscustomfont: true, customfontid: id, projectid, clientid };
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${hvoEscapeXMLAttr(String(value ?? ''))}"`);
  return `<qzfont${written.join('')}></qzfont>`;
}
