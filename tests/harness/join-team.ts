import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { connectTestClient } from '#service/connectTestClient.ts';

/** Has the owner of a workspace add somebody, who says yes to the team if they edit there. */
export async function joinTeam(
  { manager }: Pick<ReturnType<typeof connectTestClient>, 'manager'>,
  owner: UserRecord,
  spaceId: string,
  mate: UserRecord,
  role: 'Admin' | 'Editor' | 'Reviewer' = 'Editor',
): Promise<void> {
  await manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(owner, spaceId, mate.username, role);
  if (role !== 'Reviewer') await manager<QZ_TeamManager>('QZ_TeamManager').answerSeat(mate, owner.company, true);
}
