import type { PowerupMode } from '#contract/records/PowerupRecord.ts';
import { assetURL } from './asset-addresses.ts';
import { date } from './dates.ts';
import { record, text } from './record.ts';

/** A UI pack that a project's palette can take in. */
export class QZ_MergeablePackData extends record(
  { id: text, qzClientId: text, customPack: null as boolean | null },
  {
    icon: ({ id, customPack }) => (customPack ? assetURL.cdn(`uipack/${id}/preview/thumb/${id}.png`) : `images/editor/category/${id}.png`),
  },
) {}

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

/** An entry of the power-up menu. */
export class QZ_PowerupPopupItem extends record(
  { id: text, name: text },
  { iconURL: ({ id }) => assetURL.production(`powerups/assets/${id}/icon/${id}`) },
) {}

/** An outside design tool that projects can be imported from. */
export class QZ_ThirdpartyApp extends record(
  { id: text, name: '', endpoint: '', ext: '' },
  { imageURL: ({ id, ext }) => `thirdpartyapps/images/${id}.${ext}` },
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
