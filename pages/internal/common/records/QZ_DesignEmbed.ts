import { date } from './dates.ts';
import { jsonObject } from './json.ts';
import { nullText, record } from './record.ts';

/** Content of another service, shown by its `embedCode`. */
export class QZ_DesignEmbed extends record({
  id: nullText,
  title: nullText,
  status: nullText,
  icon: nullText,
  caption: nullText,
  creator: nullText,
  clientid: nullText,
  /** The address as the user gave it. */
  origurl: nullText,
  embedCode: nullText,
  /** The service it comes from. */
  embedType: nullText,
  embedURL: nullText,
  width: 1200,
  height: 800,
  spaceid: 'default',
  createDate: date,
  options: nullText,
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
