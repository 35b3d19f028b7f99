import { date } from '#common/records/dates.ts';
import { list, record } from '#common/records/record.ts';

/** The record of a page that the service keeps. */
export class QZ_PageData extends record({
  eid: '',
  name: '',
  projectid: '',
  clientid: '',
  /** The page's saved form. */
  data: '',
  /** The masters of the symbols that a fetched page uses. */
  symbols: list<{ id: string; data: string }>(),
  updateDate: date,
  /** The user who has saved it. */
  updatedBy: '',
  /** False while the page's picture must be taken again. */
  snapped: false,
  /** The user who has moved the page to the trash. */
  deletedBy: '',
  deleteDate: date,
}) {}
