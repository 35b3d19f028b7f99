/*
 * Draws what the row of a revision says. Everything comes from the record itself but the creator's
 * name, which is looked up among the people of the project.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { displayName } from '#common/records/people.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { userLocale } from '#contract/locale.ts';
import { projectMembers, signedInMember } from '../../powerups/base/project.ts';

/**
 * An empty note counts as none: without one, an automatic revision reads "Automatic revision".
 */
export const titleOf = ({ note, auto }: QZ_Revision): string => note || (auto ? 'Automatic revision' : 'Revision');

export const timeOf = ({ createDate }: QZ_Revision): string =>
  createDate?.toLocaleString(userLocale(), { dateStyle: 'medium', timeStyle: 'short' }) ?? '';

/** The label of a revision in its row. */
export const revisionLabel = (revision: QZ_Revision): TemplateResult =>
  html`${icon(revision.auto ? 'clock' : 'flag')}
    <span class="qz-grow"><b>${titleOf(revision)}</b><small>${timeOf(revision)}</small><small title=${revision.creator}>${creatorOf(revision)}</small></span>`;

function creatorOf({ creator }: QZ_Revision): string {
  // Whoever is signed in is looked at first. Without a match the name is null, and only the userid
  // is left to show.
  const member = [signedInMember(), ...projectMembers()].find(({ email }) => email === creator);
  return displayName({ name: member?.name ?? null, userid: creator });
}
