/*
 * Reads and writes the named values of power-ups in three tables, one for each scope. For each
 * scope #place gives the table and the columns that identify the owner, and the SQL is built from
 * these, so the same statements serve all three. Reading and deleting go from the narrowest scope
 * to the widest and stop at the first value found. Writing clears the narrower ones, so that the
 * writer reads back what was written.
 */
import type { PowerupScope } from '#contract/managers/QZ_PowerupManager.ts';
import type { InstalledPowerupRecord } from '#contract/records/PowerupRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';

/** The most characters for one installation. */
const most = 100_000_000;

/**
 * The installationid belongs to one project; the id is that of the power-up and is the same in all
 * projects.
 */
type Installation = Pick<InstalledPowerupRecord, 'installationid' | 'id'>;

/** The user's own comes before that of the project, and that before the team's. */
const scopes = ['user', 'project', 'team'] as const satisfies PowerupScope[];

/**
 * The table and the keys of owner become part of the SQL text, so they must be fixed names. The
 * values of owner are bound as parameters.
 */
interface Place {
  table: string;
  /** The columns that say whose it is. */
  owner: Record<string, string>;
}

/** What power-ups keep: for one user, for a project, or for all projects of its team. */
export class Values {
  constructor(private readonly service: Service) {}

  read(caller: Caller, installation: Installation, company: string, name: string): string | undefined {
    for (const scope of scopes) {
      // Whoever is not in the team gets no team value, as if there were none.
      if (scope === 'team' && !this.isInTeam(caller, company)) continue;
      const { table, owner } = this.#place(scope, caller, installation, company);
      const row = this.service.database.get<{ value: string }>(`SELECT value FROM ${table} WHERE ${where(owner)} AND name = $name`, {
        ...owner,
        name,
      });
      // The row decides, not its value: an empty string counts as found and hides wider scopes.
      if (row) return row.value;
    }
    return undefined;
  }

  readPublic({ installationid }: Installation, name: string): string | undefined {
    const sql = 'SELECT value FROM powerupValues WHERE installationid = ? AND name = ? AND isPublic';
    return this.service.database.get<{ value: string }>(sql, installationid, name)?.value;
  }

  /** What the name held in a narrower place goes: it would hide this. */
  put(caller: Caller, installation: Installation, company: string, name: string, value: string, scope: PowerupScope): void {
    if (scope === 'team' && !this.isInTeam(caller, company)) throw new Refusal('You are not in the team of this project.');
    const { database } = this.service;
    const { table, owner } = this.#place(scope, caller, installation, company);
    // The sum leaves out the name being written, as its old value is replaced. With 99,999,990
    // characters under other names, a value of 10 fits and one of 11 is refused. It counts what
    // this owner has in this one table.
    const sql = `SELECT coalesce(sum(length(value)), 0) AS size FROM ${table} WHERE ${where(owner)} AND name <> $name`;
    if ((database.get<{ size: number }>(sql, { ...owner, name })?.size ?? 0) + value.length > most)
      throw new Refusal('This power-up has no room for more data.');
    // For team this clears the user's own value and the project's, for project the user's own, for
    // user nothing. Other users' own values stay and still come first for them. It runs after the
    // size check, so a refused value deletes nothing.
    for (const narrower of scopes.slice(0, scopes.indexOf(scope))) {
      const place = this.#place(narrower, caller, installation, company);
      database.run(`DELETE FROM ${place.table} WHERE ${where(place.owner)} AND name = $name`, { ...place.owner, name });
    }
    const columns = Object.keys(owner);
    // The conflict columns must match the primary key of the table: installationid, username and
    // name for a user. An existing project value keeps its isPublic, and a new one starts with 0.
    database.run(
      `INSERT INTO ${table} (${[...columns, 'name', 'value'].join()}) VALUES (${[...columns, 'name', 'value'].map((each) => `$${each}`).join()})
       ON CONFLICT (${[...columns, 'name'].join()}) DO UPDATE SET value = excluded.value`,
      { ...owner, name, value },
    );
  }

  /**
   * Writes at the project's scope and sets isPublic each time, so publishing with false hides a
   * value from readPublic again.
   */
  publish({ installationid }: Installation, name: string, value: string, isPublic: boolean): void {
    this.service.database.run(
      `INSERT INTO powerupValues (installationid, name, value, isPublic) VALUES ($installationid, $name, $value, $isPublic)
       ON CONFLICT DO UPDATE SET value = excluded.value, isPublic = excluded.isPublic`,
      { installationid, name, value, isPublic: Number(isPublic) },
    );
  }

  /** Deletes the value that the user would read, if they may change it. */
  delete(caller: Caller, installation: Installation, company: string, name: string, mayEdit: () => unknown): boolean {
    for (const scope of scopes) {
      if (scope === 'team' && !this.isInTeam(caller, company)) continue;
      const { table, owner } = this.#place(scope, caller, installation, company);
      const values = { ...owner, name };
      if (!this.service.database.get(`SELECT 1 FROM ${table} WHERE ${where(owner)} AND name = $name`, values)) continue;
      // Users may delete their own values freely. For a wider scope mayEdit has to throw to
      // prevent it, since its result is ignored.
      if (scope !== 'user') mayEdit();
      // One scope is cleared at a time: with a value of the user and one of the project, the first
      // call deletes the user's, and the next reading gives the project's.
      return this.service.database.run(`DELETE FROM ${table} WHERE ${where(owner)} AND name = $name`, values) > 0;
    }
    return false;
  }

  private isInTeam({ user }: Caller, company: string): boolean {
    return this.service.use(TeamMembers).isInTeam(user, company);
  }

  #place(scope: PowerupScope, { user }: Caller, { installationid, id }: Installation, company: string): Place {
    // Keyed by power-up and company instead of installation, so all projects of a company share
    // the value.
    if (scope === 'team') return { table: 'teamPowerupValues', owner: { powerupid: id, company } };
    if (scope === 'user') return { table: 'ownPowerupValues', owner: { installationid, username: user.username } };
    return { table: 'powerupValues', owner: { installationid } };
  }
}

/**
 * Gives, for a user, installationid = $installationid AND username = $username. The parameters are
 * named after the columns, so owner itself can be passed as their values.
 */
const where = (owner: Record<string, string>) =>
  Object.keys(owner)
    .map((column) => `${column} = $${column}`)
    .join(' AND ');
