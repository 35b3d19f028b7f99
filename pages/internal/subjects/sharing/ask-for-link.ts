import { html, nothing } from 'lit';
import { QZ_ProjectManager } from '#common/managers.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import type { LinkContents, LinkPermissions } from '#contract/records/SharingRecord.ts';
import { isPowerup } from './addresses.ts';
import { linkCaps, loadLinkPermissions } from './links.ts';

type Chosen = Pick<LinkPermissions, 'enableExport' | 'enableComments' | 'enableDocs'>;

/**
 * Asks before an item becomes public, and names what its visitors get besides the drawing. "choose" leads to the switches of that, unless
 * they are `chosen` already. The switch of a design file is the whole answer.
 */
export async function askForLink(item: QZ_Project, chosen?: Chosen): Promise<'create' | 'choose' | undefined> {
  if (item.projectType === 'designfile') return 'create';
  const { hasOptions, canExport } = linkCaps(item);
  // A board has no switches for what its visitors get.
  const choose = canExport ? 'Choose what it shows…' : 'Choose address and key…';
  const [contents] = hasOptions
    ? await Promise.all([QZ_ProjectManager.getLinkContents(item.id).catch(() => undefined), chosen ?? loadLinkPermissions(item)])
    : [];
  return openDialog({
    title: `Create public link for this ${isPowerup(item) ? 'powerup' : 'project'}?`,
    isQuestion: true,
    width: 440,
    body: hasOptions ? () => describe(item, contents, chosen ?? item) : undefined,
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        ${hasOptions && !chosen ? html`<button class="qz-btn is-large" @click=${() => dialog.close('choose')}>${choose}</button>` : nothing}
        <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close('create')}>Create</button>`,
  });
}

/** Where the service does not say what there is, all that may be there is named. */
function describe(item: QZ_Project, contents: LinkContents | undefined, { enableExport, enableComments, enableDocs }: Chosen): string {
  const { canComments, canDocs } = linkCaps(item);
  const { comments, hasDocument = true } = contents ?? {};
  const counted = comments === undefined ? 'all comments' : comments === 1 ? '1 comment' : `${comments} comments`;
  const seen = [
    canComments && enableComments !== false && comments !== 0 ? `${counted} of your team` : '',
    canDocs && enableDocs !== false && hasDocument ? 'its document' : '',
  ].filter(Boolean);
  const sentences = [
    `Anyone with the link sees it${seen.length > 0 ? `, with ${seen.join(' and ')}` : ''}.`,
    canComments && enableComments !== false ? 'They can comment.' : '',
    enableExport === false ? '' : 'They can download it as a file that can be edited.',
  ];
  return sentences.filter(Boolean).join(' ');
}
