import { givenDate } from './dates.ts';
import { record } from './record.ts';

/** A template or a UI pack of the store. */
export class QZ_StoreTemplate extends record({
  id: '',
  name: '',
  description: '',
  /** The categories with commas between them, the main one first. */
  type: '',
  itemType: 'template' as 'template' | 'uipack',
  modeType: '',
  approved: false,
  featured: false,
  packId: '',
  author: '',
  isOwn: false,
  createDate: givenDate,
  downloads: 0,
  thumbnailURL: '',
  imageURL: '',
  featuredURL: '',
}) {}
