import { givenDate } from './dates.ts';
import { record, text } from './record.ts';

/** A text, or with the text empty the same compressed by gzip in base64. */
const content = { data: text, compressedData: text };

/** The document of a project. */
export class QZ_DocData extends record({
  id: text,
  projectid: text,
  clientid: text,
  ...content,
  createDate: givenDate,
  updateDate: givenDate,
  creator: text,
}) {}

/** A document that others can start from. */
export class QZ_DocDataTemplate extends record({
  id: text,
  title: text,
  clientid: text,
  ...content,
  createDate: givenDate,
  tags: text,
  creator: text,
  approved: false,
}) {}
