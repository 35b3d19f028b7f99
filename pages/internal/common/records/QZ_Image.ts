import { projectImageURL, projectThumbnailURL } from './asset-addresses.ts';
import { date } from './dates.ts';
import { own, record, text } from './record.ts';

const addresses = { imageURL: projectImageURL, thumbnailURL: projectThumbnailURL };

/** A picture or file of a project's image library. */
export class QZ_Image extends record(
  { id: '', name: '', creator: '', clientid: '', createDate: date, projectid: '', width: 0, height: 0, type: '' },
  addresses,
) {
  /** The id as it can stand in the id of an element. */
  get validID(): string {
    return (this.id ?? '').replace(/[^\w-]/g, '_');
  }
}

/** An entry of the service's artwork lists: its file name, label, category and pack. Its user says whose project holds it. */
export class QZ_Artwork extends record(
  { id: text, n: text, l: text, c: text, setid: text, clientid: own(text), projectid: own(text) },
  addresses,
) {}
