/*
 * Keeps the store of power-ups and their installations in projects, all in the tables declared at
 * the end. Reads select the same columns and pass through describe, which turns a row into a
 * record with its addresses. Installations are read by one private query that joins them to the
 * store, so an installed power-up always shows the current entry of the store. Creating the class
 * also stocks the store, so the tables must exist by then.
 */
import { randomUUID } from 'node:crypto';
import type { InstalledPowerupRecord, PowerupRecord, PowerupScreenshotRecord } from '#contract/records/PowerupRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { pageAddress } from './hosts.ts';
import { shippedPowerups } from './shipped/index.ts';

/**
 * SQLite has no booleans, so isPublic is 0 or 1 in a row. The two addresses are not stored:
 * describe works them out at each reading.
 */
type PowerupRow = Omit<PowerupRecord, 'isPublic' | 'iconURL' | 'thumbnailURL'> & { isPublic: number };
type InstalledRow = PowerupRow & Pick<InstalledPowerupRecord, 'installationid' | 'sortorder'>;

/**
 * Holds the icon and the thumbnail, each under its kind and then the id. Removing the power-up
 * deletes the folder as a whole.
 */
export const assetFolder = (id: string): string => `app/lattico/powerups/assets/${id}`;

/**
 * Used both to read and to insert, so the values in save must stand in this order. In the join
 * with installedPowerups the names are unqualified: a column there with one of these names would
 * make the query ambiguous.
 */
const columns = 'id, name, source, slug, description, detailsMarkdown, category, mode, isPublic';

/** The power-ups that the store offers, and which project has which. */
export class Powerups {
  /** What the store starts with is put in once: what staff have changed or removed stays so. */
  constructor(private readonly service: Service) {
    const { database } = service;
    // The mark in stockedPowerups and the entry must come together: a mark left alone by a failure
    // would keep the power-up out of the store at every later start.
    database.transaction(() => {
      for (const { id, screenshots, ...powerup } of shippedPowerups) {
        // The mark outlives the power-up, as no foreign key ties them. So one that staff have
        // removed is skipped here, since its id is already marked.
        if (!database.run('INSERT OR IGNORE INTO stockedPowerups (id) VALUES (?)', id)) continue;
        this.save({ ...powerup, id }, true);
        // Places count from 1, because addScreenshot takes 0 as having no place.
        for (const [index, name] of screenshots.entries()) this.addScreenshot(id, { id: name, filetype: 'image/webp' }, '', index + 1);
      }
    });
  }

  list(limit: number | null): PowerupRecord[] {
    // Power-ups stocked together can share a createDate to the millisecond; the rowid then puts
    // the later one first. A limit of null becomes -1, which SQLite takes as no limit.
    const sql = `SELECT ${columns} FROM powerups ORDER BY createDate DESC, rowid DESC LIMIT ?`;
    return this.service.database.all<PowerupRow>(sql, limit ?? -1).map((row) => this.describe(row));
  }

  find(id: string): PowerupRecord | undefined {
    const row = this.service.database.get<PowerupRow>(`SELECT ${columns} FROM powerups WHERE id = ?`, id);
    return row && this.describe(row);
  }

  /** Saves the entry of a power-up. Its page stays in its folder. */
  save(powerup: Omit<PowerupRecord, 'iconURL' | 'thumbnailURL'>, isNew: boolean): void {
    const { database } = this.service;
    const row = { ...powerup, isPublic: Number(powerup.isPublic), now: Date.now() };
    // The update leaves createDate alone, so a changed power-up keeps its place in the list. It
    // matches no row when the power-up was deleted meanwhile, which leads to the refusal. An
    // insert with an id in use fails in the database instead.
    const isKept = isNew
      ? database.run(
          `INSERT INTO powerups (${columns}, createDate)
           VALUES ($id, $name, $source, $slug, $description, $detailsMarkdown, $category, $mode, $isPublic, $now)`,
          row,
        )
      : database.run(
          `UPDATE powerups SET name = $name, source = $source, slug = $slug, description = $description,
             detailsMarkdown = $detailsMarkdown, category = $category, mode = $mode, isPublic = $isPublic WHERE id = $id`,
          row,
        );
    if (!isKept) throw new Refusal('This power-up is no longer in the store.');
  }

  /** Deletes a power-up, also from all projects. */
  remove(id: string): void {
    const { database } = this.service;
    // Screenshots, installations and the values kept for them go along by the foreign keys. The
    // refusal comes before projects or files are touched.
    if (!database.run('DELETE FROM powerups WHERE id = ?', id)) throw new Refusal('This power-up is no longer in the store.');
    database.run("DELETE FROM projects WHERE projectType = 'powerup' AND powerupId = ?", id);
    this.service.files.deleteFolder(assetFolder(id));
  }

  screenshots(powerupId: string): PowerupScreenshotRecord[] {
    const sql =
      "SELECT id, powerupid, filetype, sortorder, coalesce(creator, '') AS creator FROM powerupScreenshots WHERE powerupid = ? ORDER BY sortorder, rowid";
    // The media type is not stored but read from the file type: video/mp4 gives video, and
    // whatever does not start with video/ is an image.
    return this.service.database
      .all<Omit<PowerupScreenshotRecord, 'mediatype'>>(sql, powerupId)
      .map((row) => ({ ...row, mediatype: row.filetype.startsWith('video/') ? 'video' : 'image' }));
  }

  /** Adds a screenshot; without a place it comes last. */
  addScreenshot(powerupId: string, { id, filetype }: Pick<PowerupScreenshotRecord, 'id' | 'filetype'>, creator: string, place = 0): void {
    // A place of 0 counts as false in the CASE, so the screenshot gets one more than the highest:
    // 4 after 3, or 1 when there is none. An empty creator is stored as NULL, since the column
    // refers to a user; screenshots turns it back into an empty string.
    this.service.database.run(
      `INSERT INTO powerupScreenshots (id, powerupid, filetype, creator, sortorder) VALUES ($id, $powerupId, $filetype, $creator,
         CASE WHEN $place THEN $place ELSE (SELECT coalesce(max(sortorder), 0) + 1 FROM powerupScreenshots WHERE powerupid = $powerupId) END)`,
      { id, powerupId, filetype, creator: creator || null, place },
    );
  }

  installed(projectId: string): InstalledPowerupRecord[] {
    return this.#installed('projectid = ?', projectId);
  }

  /** The project's installation with this id. Refuses where it has none. */
  installation(projectId: string, installationid: string): InstalledPowerupRecord {
    return this.#oneOf(projectId, 'installationid', installationid);
  }

  /** The project's installation of this power-up. Refuses where it has none. */
  installationOf(projectId: string, powerupId: string): InstalledPowerupRecord {
    return this.#oneOf(projectId, 'powerupid', powerupId);
  }

  /**
   * The project is part of the condition, so an installation of another project is refused like
   * one that does not exist. The column goes into the SQL as text, which is why its type admits
   * two fixed names; the ids are bound.
   */
  #oneOf(projectId: string, column: 'installationid' | 'powerupid', id: string): InstalledPowerupRecord {
    const [found] = this.#installed(`projectid = ? AND ${column} = ?`, projectId, id);
    if (!found) throw new Refusal('This power-up is not installed in this project.');
    return found;
  }

  /** Whichever project it is in. */
  findInstallation(installationid: string): InstalledPowerupRecord | undefined {
    // Nothing here ties the installation to a project, so a caller that acts for one has to
    // compare them itself, or use installation instead.
    return this.#installed('installationid = ?', installationid)[0];
  }

  install(projectId: string, powerupId: string): InstalledPowerupRecord {
    if (!this.find(powerupId)) throw new Refusal('This power-up is no longer in the store.');
    // Installing twice keeps the first installation with its id and place, as the pair of project
    // and power-up is unique. The aggregate yields one row even for a project without
    // installations, which gives place 1. The WHERE is also needed for parsing: without it SQLite
    // would take ON for the condition of a join.
    this.service.database.run(
      `INSERT INTO installedPowerups (installationid, projectid, powerupid, sortorder)
       SELECT ?, $projectId, $powerupId, coalesce(max(sortorder), 0) + 1 FROM installedPowerups WHERE projectid = $projectId
       ON CONFLICT DO NOTHING`,
      randomUUID(),
      { projectId, powerupId },
    );
    return this.installationOf(projectId, powerupId);
  }

  /**
   * The condition is put into the SQL as it stands and must be text from this class; whatever
   * comes from a caller goes into values. Both tables have a rowid, so the one that breaks ties is
   * named with its table.
   */
  #installed(condition: string, ...values: string[]): InstalledPowerupRecord[] {
    const rows = this.service.database.all<InstalledRow>(
      `SELECT ${columns}, installationid, sortorder FROM installedPowerups JOIN powerups ON id = powerupid
       WHERE ${condition} ORDER BY sortorder, installedPowerups.rowid`,
      ...values,
    );
    return rows.map(({ installationid, sortorder, ...row }) => ({
      ...this.describe(row),
      installationid,
      sortorder,
      pageURL: pageAddress(this.service, installationid),
    }));
  }

  private describe(row: PowerupRow): PowerupRecord {
    const { files, url } = this.service;
    const shipped = shippedPowerups.find(({ id }) => id === row.id);
    const address = (kind: 'icon' | 'thumbnail') => {
      const path = `${assetFolder(row.id)}/${kind}/${row.id}`;
      const date = files.find(path)?.updateDate;
      // The date in the query gives a replaced picture a new address. A shipped power-up without a
      // stored file still gets an address, ending in a bare question mark; any other without a
      // file gets an empty string.
      return date || shipped ? `${url}files/${path}?${date ?? ''}` : '';
    };
    return { ...row, isPublic: row.isPublic === 1, iconURL: address('icon'), thumbnailURL: address('thumbnail') };
  }
}

/**
 * Values of users and projects hang on the installation and go with it. Those of teams hang on the
 * power-up, so they outlast an installation and end only with the power-up. The primary keys of
 * the value tables are what Values names in its ON CONFLICT clauses.
 */
export const powerupTables: Tables = {
  powerups: `
    CREATE TABLE powerups (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      source TEXT NOT NULL,
      slug TEXT NOT NULL,
      description TEXT NOT NULL,
      detailsMarkdown TEXT NOT NULL,
      category TEXT NOT NULL,
      mode TEXT NOT NULL,
      isPublic INTEGER NOT NULL,
      createDate INTEGER NOT NULL
    );
    CREATE TABLE stockedPowerups (id TEXT PRIMARY KEY);
    CREATE TABLE powerupScreenshots (
      id TEXT PRIMARY KEY,
      powerupid TEXT NOT NULL REFERENCES powerups (id) ON DELETE CASCADE,
      filetype TEXT NOT NULL,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      sortorder INTEGER NOT NULL
    );
    CREATE TABLE installedPowerups (
      installationid TEXT PRIMARY KEY,
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      powerupid TEXT NOT NULL REFERENCES powerups (id) ON DELETE CASCADE,
      sortorder INTEGER NOT NULL,
      UNIQUE (projectid, powerupid)
    );
    CREATE TABLE powerupValues (
      installationid TEXT NOT NULL REFERENCES installedPowerups (installationid) ON DELETE CASCADE,
      name TEXT NOT NULL,
      value TEXT NOT NULL,
      isPublic INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (installationid, name)
    );
    CREATE TABLE ownPowerupValues (
      installationid TEXT NOT NULL REFERENCES installedPowerups (installationid) ON DELETE CASCADE,
      username ${userColumn},
      name TEXT NOT NULL,
      value TEXT NOT NULL,
      PRIMARY KEY (installationid, username, name)
    );
    CREATE TABLE teamPowerupValues (
      powerupid TEXT NOT NULL REFERENCES powerups (id) ON DELETE CASCADE,
      company TEXT NOT NULL,
      name TEXT NOT NULL,
      value TEXT NOT NULL,
      PRIMARY KEY (powerupid, company, name)
    );`,
};
