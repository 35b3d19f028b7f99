/*
 * Gives each surface its own texts for the same set of outcomes of a public link. The records
 * build on one another by spreading, and a later key replaces an earlier one, so a change to
 * `spaceWording` also reaches the listed boards and the board wherever those do not set their own
 * text. The type asks for every key, so a new slug fault does not compile until it has a message.
 */
import type { SlugFault } from '#contract/records/SharingRecord.ts';
import { isPowerup, type LinkedItem } from './addresses.ts';

/** The messages of a surface when a link was saved or removed, or cannot be. */
export type Wording = Record<SlugFault | 'exist' | 'notSaved' | 'notRemoved' | 'saved' | 'removed', string>;

/**
 * Spread first, so that a surface can still replace either text.
 */
const done = { saved: 'Public link is live', removed: 'Public link removed' };

export const panelWording: Wording = {
  ...done,
  characters: 'URL slug should not contain special characters',
  short: 'URL slug should be minimum of 5 characters',
  long: 'URL slug cannot exceed 200 characters',
  exist: 'URL slug already exists',
  notSaved: 'Could not create the link, please try again',
  notRemoved: 'Could not remove the link, please try again',
};

export const spaceWording: Wording = {
  ...done,
  characters: 'The link can only use letters, numbers, - and _.',
  short: 'The link needs at least 5 characters.',
  long: 'The link cannot exceed 200 characters.',
  exist: 'That link is already taken.',
  notSaved: 'The link could not be saved.',
  notRemoved: 'The link could not be removed.',
};

/**
 * Used for saving and for removing alike, so the text names neither.
 */
const notUpdated = 'The board could not be updated.';
/** The wording for the boards that the link of a workspace lists. */
export const listedWording: Wording = { ...spaceWording, notSaved: notUpdated, notRemoved: notUpdated };

export const boardWording: Wording = {
  ...spaceWording,
  characters: 'The address can use only letters, numbers, - and _.',
  short: 'The address needs at least 5 characters.',
  long: 'The address cannot exceed 200 characters.',
};

/** The wording of the dashboard's menus. */
export function dashboardWording(item: LinkedItem): Wording {
  // Only the message about removing takes the noun; the one about creating is replaced for a
  // powerup alone.
  const noun = isPowerup(item) ? 'powerup' : 'project';
  // Spreading `false` adds nothing, so an item that is no powerup keeps the panel's `notSaved`.
  return {
    ...panelWording,
    ...(isPowerup(item) && { notSaved: 'Error in creating public link for this powerup, Try again later.' }),
    notRemoved: `Error in removing public link for this ${noun}, Try again later.`,
    saved: 'Link has been created',
    removed: 'Link has been removed',
  };
}
