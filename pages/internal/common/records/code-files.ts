import { Field, nullText, record } from './record.ts';

/** Starts with `first`, and an empty value of the source gives `empty`. */
const filled = <Value>(first: Value, empty = first) => new Field<Value>(first, (given) => given || empty);

/** Starts with `first`, which stays where the source has no value. */
const present = <Value>(first: Value) => new Field<Value>(first, (given) => given ?? first);

const someText = filled(nullText);
const someDate = filled(null as Date | string | null);

/** One file of generated code. @public */
export class QZ_FileModeItem extends record({
  id: someText,
  name: filled(nullText, ''),
  /** The current revision. */
  revid: someText,
  /** The folder; empty at the top. */
  parentid: someText,
  createDate: someDate,
  updateDate: someDate,
  creator: someText,
  /** Made from a whole page or from a part of it. */
  importtype: null as 'fullpage' | 'partpage' | null,
  pageid: nullText,
  clientid: someText,
  projectid: someText,
  sortorder: present(-1),
  /** Downloads as an archive from the service instead of as text. */
  zipdownload: false,
  generated: present(false),
  /** JSON text with the kind of code, `convertType`. */
  metadata: someText,
}) {}

/** One revision of a file of generated code. @public */
export class QZ_FileModeRevisionItem extends record({
  id: someText,
  conv_id: someText,
  fileid: filled(nullText, ''),
  createDate: someDate,
  updateDate: someDate,
  creator: someText,
  clientid: someText,
  projectid: someText,
  sortorder: present(-1),
  generated: present(false),
}) {}
