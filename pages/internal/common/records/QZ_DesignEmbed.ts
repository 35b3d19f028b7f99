import { date } from './dates.ts';
import { jsonObject } from './json.ts';
import { record, text } from './record.ts';

/** Content of another service, shown by its `embedCode`. */
export class QZ_DesignEmbed extends record({
  id: text,
  title: text,
  status: text,
  icon: text,
  caption: text,
  creator: text,
  clientid: text,
  /** The address as the user gave it. */
  origurl: text,
  embedCode: text,
  /** The service it comes from. */
  embedType: text,
  embedURL: text,
  width: 1200,
  height: 800,
  spaceid: 'default',
  createDate: date,
  options: text,
  autoSize: true,
}) {
  /** The options behind their JSON text; to change one, assign the whole changed object. */
  get optionsJSON(): object {
    return jsonObject(this.options);
  }

  set optionsJSON(options: object) {
    this.options = JSON.stringify(options);
  }
}
