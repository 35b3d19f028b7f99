import type { PowerupMode } from '#contract/records/PowerupRecord.ts';
import { assetURL } from './asset-addresses.ts';
import { date } from './dates.ts';
import { nullText, record } from './record.ts';

/** A power-up of the store, or one that a project has installed. */
export class QZ_Powerup extends record({
  id: '',
  name: '',
  source: 'url',
  /** The path of its page. */
  slug: '',
  description: '',
  detailsMarkdown: '',
  category: '',
  mode: 'all' as PowerupMode,
  isPublic: false,
  iconURL: '',
  thumbnailURL: '',
  /** These three are missing in the store. */
  installationid: '',
  sortorder: 0,
  pageURL: '',
}) {}

/** A picture or video of a power-up in the store. */
export class QZ_PowerupScreenshot extends record(
  { id: nullText, powerupid: nullText, mediatype: nullText, filetype: nullText, sortorder: 1, creator: nullText },
  {
    screenshotURL: ({ id, powerupid }) => assetURL.cdn(`powerups/assets/${powerupid}/screenshots/${id}`),
    thumbnailURL: ({ id, powerupid }) => assetURL.cdn(`powerups/assets/${powerupid}/screenshots/thumbnail/${id}`),
  },
) {}

/** A skill: a template of the AI prompt box. */
export class QZ_AIPromptBoxTemplate extends record({
  id: nullText,
  name: nullText,
  description: nullText,
  category: nullText,
  configJson: nullText,
  outputType: nullText,
  /** The address of a picture. */
  titleIcon: nullText,
  tags: nullText,
  submitter: nullText,
  submitterName: nullText,
  clientId: nullText,
  /** Everybody finds it, or its author wants that. */
  approved: false,
  isOffered: false,
  createDate: date,
  downloads: 0,
}) {}
