import { projectImageURL, projectThumbnailURL } from './asset-addresses.ts';
import { date } from './dates.ts';
import { record } from './record.ts';

const addresses = { imageURL: projectImageURL, thumbnailURL: projectThumbnailURL };

/** A picture or file of a project's image library. */
export class QZ_Image extends record(
  { id: '', name: '', creator: '', clientid: '', createDate: date, projectid: '', width: 0, height: 0, type: '' },
  addresses,
) {}
