import { z } from 'zod';
import type { InstalledPowerupRecord, PowerupRecord, PowerupScreenshotRecord } from '../records/PowerupRecord.ts';
import { type Calls, call, company, count, email, flag, id, jsonOf, longText, projectId, text, unread, user } from '../shapes.ts';

/** A path below `powerups/` of the service's data, without a way out of it. */
const slug = z
  .string()
  .max(200)
  .regex(/^[\w-][\w.-]*(\/[\w-][\w.-]*)*$/, 'The path is a folder below “powerups”, such as “translations”.')
  .meta({ examples: ['translations'] });

const powerup = z.object({
  /** Missing for a new power-up. */
  id: id.optional(),
  name: z.string().trim().min(1, 'Name cannot be empty').max(200),
  source: z.literal('url', { error: 'Only power-ups that are a page run here.' }),
  slug,
  description: text,
  detailsMarkdown: longText.max(100_000),
  category: text,
  mode: z.enum(['all', 'editor', 'review']),
  isPublic: flag,
});
export type PowerupFields = z.input<typeof powerup>;

const known = z.object({ id });
/** The name under which a power-up keeps a value. */
const name = z.string().min(1).max(500);
const scope = z.enum(['user', 'team', 'project']);
export type PowerupScope = z.output<typeof scope>;

/** The largest value that a power-up keeps, in characters. */
export const largestPowerupValue = 5_000_000;
const value = z.string().max(largestPowerupValue, 'This is too much to store under one name.');

/** What a power-up says of the data that it publishes. */
export const publicDataOptions = z.object({
  isPublic: flag.default(false),
  publicURL: text.nullable().default(null),
  pageId: text.nullable().default(null),
  itemId: text.nullable().default(null),
  isSaveURL: flag.default(false),
  isDeleteSection: flag.default(false),
  pinProjectId: text.nullable().default(null),
});
export type PublicDataOptions = z.output<typeof publicDataOptions>;

const project = z.object({ id: projectId });

export interface PinnedItem {
  id: string;
  title: string;
  pageId: string | null;
  data: string;
}

/** The store of power-ups, those that a project has installed, and what they keep. */
export const QZ_PowerupManager = {
  /** The newest first. */
  listAllPowerups: call({ user }, { limit: count.max(1000).nullable() }).answers<PowerupRecord[]>(),
  getPowerupById: call({ user }, { id }).answers<PowerupRecord | null>(),
  /** Lists the screenshots in their order. */
  listscreenshots: call({ user }, { powerupId: id }).answers<PowerupScreenshotRecord[]>(),

  /** These are for the staff of the store. */
  savePowerup: call({ user }, { powerup }).answers<PowerupRecord>(),
  deletePowerup: call({ user }, { powerup: known }).answers<string>(),
  updateScreenshotSortorder: call(
    { user },
    { powerupId: id },
    { screenshots: z.array(known.extend({ sortorder: count })).max(200) },
  ).answers<string>(),
  deleteScreenshot: call({ user }, { powerupId: id }, { screenshotId: id }).answers<string>(),

  /** The power-ups of a project in their order; visitors of its public link get the public ones. */
  listInstalledPowerups: call({ user }, { projectId }).answers<InstalledPowerupRecord[]>(),
  installPowerup: call({ user }, { id }, { projectId }).answers<InstalledPowerupRecord>(),
  /** What it keeps in the project goes with it. */
  uninstallPowerup: call({ user }, { id }, { projectId }).answers(),
  updatePowerupSortorder: call({ user }, { powerups: z.array(known).max(1000) }, { projectId }).answers(),

  /** Compressed JSON in base64; null when there is nothing under the name. */
  getStoreData: call(
    { user },
    { installationid: id },
    { name },
    { projectId },
    { isPublic: flag },
    { isCompressed: unread<boolean>() },
  ).answers<string | null>(),
  putStoreData: call({ user }, { installationid: id }, { name }, { value }, { scope }, { projectId }).answers<string>(),
  deleteStoreData: call({ user }, { installationid: id }, { name }, { projectId }).answers<string>(),
  /** Stores data that the visitors of the project's link may read. */
  putStorePublicData: call(
    { name },
    { data: value },
    { scope: z.literal('project') },
    { dataName: text },
    { options: jsonOf(publicDataOptions).meta({ examples: ['{}'] }) },
    { isEncoded: flag },
    { installationid: id },
    { projectId },
  ).answers<string>(),
  /** Copies a file within the folder of the power-up. */
  copyPowerupFile: call({ user }, { company }, { projectId }, { powerupId: id }, { from: text }, { to: text }).answers<string>(),
  /** The uploaded fonts of the project as one archive in that folder. */
  exportFontsToZip: call({ user }, { project }, { powerupId: id }, { pathId: id }, { pageId: id }, { isPublic: flag }).answers<string>(),
  /** Plain words, in the name of the user. */
  sendEmail: call({ user }, { project }, { to: email }, { subject: text }, { content: longText.max(20_000) }).answers<string>(),

  /** What was pinned of power-ups to workspaces: the power-up behind such an item, its data, and all items of one power-up. */
  getPowerupIDfromRef: call({ user }, { referenceId: projectId }).answers<string>(),
  getPowerupPinData: call({ user }, { referenceId: projectId }, { company }).answers<string>(),
  getPinnedPowerupData: call({ user }, { projectId }, { powerupId: id }, { pageId: text.nullable() }).answers<PinnedItem[]>(),
};
export type QZ_PowerupManager = Calls<typeof QZ_PowerupManager>;
