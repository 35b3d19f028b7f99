import { startOfDay, subDays } from 'date-fns';
import { QZ_AtelionTrackManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';

export const chartDays = 30;

/** Fetches what the service knows of a workspace beyond its items and members. */
export class AtelionTrackController {
  /** The entries of the feed on each of the last days, today last. */
  activity: { day: Date; count: number }[] | 'loading' | 'failed' = 'loading';

  private currentSpaceID = '';

  constructor(private readonly redraw: () => void) {}

  async analyze({ id, clientid }: QZ_Atelion): Promise<void> {
    if (id !== this.currentSpaceID) this.activity = 'loading';
    this.currentSpaceID = id;
    const days = Array.from({ length: chartDays }, (_, index) => startOfDay(subDays(new Date(), chartDays - 1 - index)));
    const counts = await QZ_AtelionTrackManager.countActivity(QZ_UserSession.getUser(), id, clientid, days).catch(() => null);
    if (id !== this.currentSpaceID) return;
    this.activity = counts ? days.map((day, index) => ({ day, count: counts[index] ?? 0 })) : 'failed';
    this.redraw();
  }
}

/** Deleted items count nowhere; pinned pages and imported items only in the total. */
export function getProjectCounts(all: QZ_Project[]): { items: QZ_Project[]; projects: number; files: number } {
  const items = all.filter(({ isdeleted }) => !isdeleted);
  const count = (...kinds: string[]) => items.filter(({ projectType }) => kinds.includes(projectType)).length;
  return { items, projects: count('uidrawing', 'powerupproject', 'app', 'powerup'), files: count('designfile', 'designembed') };
}
