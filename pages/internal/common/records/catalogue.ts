import type { PowerupMode } from '#contract/records/PowerupRecord.ts';
import { assetURL } from './asset-addresses.ts';
import { date } from './dates.ts';
import { record, text } from './record.ts';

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
  { id: text, powerupid: text, mediatype: text, filetype: text, sortorder: 1, creator: text },
  {
    screenshotURL: ({ id, powerupid }) => assetURL.cdn(`powerups/assets/${powerupid}/screenshots/${id}`),
    thumbnailURL: ({ id, powerupid }) => assetURL.cdn(`powerups/assets/${powerupid}/screenshots/thumbnail/${id}`),
  },
) {}

/** A skill: a template of the AI prompt box. */
export class QZ_AIPromptBoxTemplate extends record({
  id: text,
  name: text,
  description: text,
  category: text,
  configJson: text,
  outputType: text,
  /** The address of a picture. */
  titleIcon: text,
  tags: text,
  submitter: text,
  submitterName: text,
  clientId: text,
  /** Everybody finds it, or its author wants that. */
  approved: false,
  isOffered: false,
  createDate: date,
  downloads: 0,
}) {}
