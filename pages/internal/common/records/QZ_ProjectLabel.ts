import { date } from './dates.ts';
import { own, record } from './record.ts';

/** A label under which the dashboard gathers projects. */
export class QZ_ProjectLabel extends record({
  id: '',
  name: '',
  creator: '',
  clientid: '',
  color: '',
  /** The ids of the projects, each after a comma. */
  projects: '',
  /** One of the labels that everyone has. */
  defaultLabel: false,
  createDate: date,
  /** The number shown beside the label. */
  count: own(0),
}) {}
