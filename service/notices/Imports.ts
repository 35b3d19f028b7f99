import type { Service } from '../Service.ts';

/** How long after its import an item may be announced, in milliseconds: a window without a connection does so once it is back. */
const announcingTime = 60 * 60_000;

/** The items of outside tools that were just imported. Each is announced once, as every receiver gets its whole record. */
export class Imports {
  /** By id, with the time; the oldest first. */
  private readonly announced = new Map<string, number>();

  constructor(private readonly service: Service) {}

  /** Those of the ids that are new in this workspace, and of which nobody was told yet. */
  announce(spaceId: string, ids: readonly string[]): string[] {
    const now = Date.now();
    const since = now - announcingTime;
    for (const [id, time] of this.announced) {
      if (time > since) break;
      this.announced.delete(id);
    }
    const sql = `SELECT id FROM projects WHERE id IN (SELECT value FROM json_each($ids))
      AND spaceId = $spaceId AND projectType = 'thirdpartyapp' AND createDate > $since AND deletedon IS NULL`;
    const found = this.service.database.all<{ id: string }>(sql, { ids: JSON.stringify(ids), spaceId, since });
    const fresh = found.map(({ id }) => id).filter((id) => !this.announced.has(id));
    for (const id of fresh) this.announced.set(id, now);
    return fresh;
  }
}
