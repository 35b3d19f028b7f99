import { date } from './dates.ts';
import { record } from './record.ts';

/** A saved state of one page. `auto` is set when the timer has made it. */
export class QZ_Revision extends record({
  id: '',
  pageid: '',
  projectid: '',
  company: '',
  note: '',
  creator: '',
  auto: false,
  createDate: date,
}) {}
