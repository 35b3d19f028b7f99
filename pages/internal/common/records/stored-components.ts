import { givenDate } from './dates.ts';
import type { QZ_CustomFont } from './fonts.ts';
import type { QZ_Image } from './QZ_Image.ts';
import { record, text } from './record.ts';

/** Components kept by the service: saved ones, a theme, or what a paste takes to another project. */
export class QZ_DBComponent extends record({
  id: text,
  name: text,
  creator: text,
  createDate: givenDate,
  /** The components' XML. */
  data: text,
  imagePresent: false,
  images: null as QZ_Image[] | null,
  customFonts: null as QZ_CustomFont[] | null,
  cname: text,
  theme: false,
  sortorder: 0,
}) {}

/** A component that others can start from. */
export class QZ_CompTemplate extends record({
  eid: text,
  projectid: text,
  clientid: text,
  data: text,
  compressedData: text,
  createDate: givenDate,
  updateDate: givenDate,
  name: text,
  stamp: undefined as string | undefined,
}) {}

/** A template or a UI pack of the store. */
export class QZ_StoreTemplate extends record({
  id: '',
  name: '',
  description: '',
  /** Its categories with commas between them, the main one first. */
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
