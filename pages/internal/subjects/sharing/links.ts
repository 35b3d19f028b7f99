import { QZ_AtelionManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { Unanswered } from '#common/remote.ts';
import { slugFault } from '#contract/records/SharingRecord.ts';
import type { LinkSettings } from '#contract/sharing.ts';
import { addUserLog } from '../account/user-log.ts';
import { recordActivity } from '../notices/activity.ts';
import { isPowerup } from './addresses.ts';
import type { Wording } from './wording.ts';

// Each operation changes its record once the service has agreed, and otherwise rejects in the words of its surface.

/** The options that the link of an item can have. */
export function linkCaps(item: QZ_Project) {
  const isDrawing = (item.projectType || 'uidrawing') === 'uidrawing';
  const hasViews = isDrawing && item.drawingType !== 'doc' && item.drawingType !== 'mindcove';
  const canSlug = !isPowerup(item) && item.projectType !== 'app';
  return {
    canSlug,
    /** There is something to choose about the link. */
    canEdit: canSlug || isDrawing,
    canExport: isDrawing && item.drawingType !== 'mindcove',
    canView: hasViews,
    canComments: hasViews,
    canDocs: hasViews,
    canEmbed: isDrawing,
    hasOptions: isDrawing,
  };
}

/** The pinned power-ups whose links go with that of a drawing. */
export const associatedPublicPowerups = (item: QZ_Project, items: QZ_Project[]): QZ_Project[] =>
  items.filter((other) => item.projectType === 'uidrawing' && isPowerup(other) && other.category === item.id && other.share);

/** Loads the items of an item's workspace; empty where they cannot be looked up. */
export async function loadSiblings({ spaceId, company }: QZ_Project): Promise<QZ_Project[]> {
  const open = qz_main.atelionController?.selectedAtelion;
  if (open?.projects && open.id === spaceId) return open.projects;
  if (!spaceId || spaceId === 'default') return [];
  const answer = await QZ_AtelionManager.getAtelionData(QZ_UserSession.getUser(), spaceId, company, '', false, false).catch(() => null);
  return answer?.projects.map((item) => new QZ_Project().cast(item)) ?? [];
}

export async function loadLinkPermissions(item: QZ_Project): Promise<void> {
  Object.assign(item, await QZ_ProjectManager.getProjectPublicPermissionObj(item.id, item.company));
}

/** Makes an item public or private. Its link has the options that it had last, under the item's id. */
export async function setItemPublic(item: QZ_Project, share: boolean, words: Wording): Promise<void> {
  const changed = Object.assign(new QZ_Project().cast(item), { share });
  await expectSuccess(
    QZ_ProjectManager.updateProjectPublic(QZ_UserSession.getUser(), changed, null),
    share ? words.notSaved : words.notRemoved,
  );
  Object.assign(item, { share, publicURL: item.id });
  void emitProjectShare(item);
}

export async function saveItemLink(item: QZ_Project, link: LinkSettings, words: Wording): Promise<void> {
  const { slug, key, ...options } = link;
  checkSlug(slug, words);
  await expectSuccess(QZ_ProjectManager.savePublicLink(QZ_UserSession.getUser(), item.id, link), words.notSaved, words.exist);
  Object.assign(item, options, { share: true, publicURL: slug, enablePublicEncrypt: key !== '', publicLinkKey: key });
  void emitProjectShare(item);
}

/** Sets the public link of a workspace, or removes it without a slug. */
export async function setSpaceLink(space: QZ_Atelion, slug: string | null, words: Wording): Promise<void> {
  const share = slug !== null;
  if (share) checkSlug(slug, words);
  const call = QZ_AtelionManager.updatePublic(QZ_UserSession.getUser(), space.id, slug, share, space.clientid);
  await expectSuccess(call, share ? words.notSaved : words.notRemoved, words.exist);
  Object.assign(space, { share, publicURL: slug ?? space.id, urlslug: slug ?? '' });
  const activity = recordActivity([share ? 'createdlink' : 'deletelink', slug ?? ''], space);
  const logs = qz_main.logController;
  void logs
    ?.getSpaceAudience(space)
    .then(({ ids }) => logs.announceSpace(share ? 'atelion_linkadd' : 'atelion_linkrem', space, ids, { activity }));
}

/** Throws in the words of the surface. */
export function checkSlug(slug: string, words: Wording): void {
  const fault = slugFault(slug);
  if (fault) throw new Error(words[fault]);
}

async function expectSuccess(call: Promise<string>, failure: string, exist = failure): Promise<void> {
  const answer = await call.catch((error) => {
    // The service says why it refuses; only without an answer nobody does.
    if (!(error instanceof Unanswered)) throw error;
  });
  if (answer !== 'success') throw new Error(answer === 'exist' ? exist : failure);
}

/** The key stays out of the notice. */
async function emitProjectShare(item: QZ_Project): Promise<void> {
  const { id, title, share, publicURL } = item;
  const slug = share && publicURL !== id ? publicURL : '';
  addUserLog('-LATTICO-CREATEPUBLICURL-PROJECT-', JSON.stringify({ projectName: title, publicURL: slug || null }), id);
  const audience = await qz_main.logController?.getAudience(item, item.spaceId);
  if (!audience) return;
  const activity = recordActivity([share ? 'link' : 'unlink', id], audience.space, item);
  const told = Object.assign(new QZ_Project().cast(item), { publicLinkKey: '' });
  qz_main.logController?.announceItem('atelionproject_share', told, audience, { activity });
}
