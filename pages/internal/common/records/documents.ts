import { givenDate } from './dates.ts';
import { nullText, record } from './record.ts';

/** A text, or with the text empty the same compressed by gzip in base64. */
const content = { data: nullText, compressedData: nullText };

/** The document of a project. */
export class QZ_DocData extends record({
  id: nullText,
  projectid: nullText,
  clientid: nullText,
  ...content,
  createDate: givenDate,
  updateDate: givenDate,
  creator: nullText,
}) {}

/** A document that others can start from. */
export class QZ_DocDataTemplate extends record({
  id: nullText,
  title: nullText,
  clientid: nullText,
  ...content,
  createDate: givenDate,
  tags: nullText,
  creator: nullText,
  approved: false,
}) {}
