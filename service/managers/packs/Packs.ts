/*
 * Finds, describes and changes packs of components, and decides who may do so. Three kinds share
 * the type `Pack`: those that come with the code, those of teams in the `packs` table, and the
 * symbols of a project, which have no row of their own. Callers get a pack through `read` or
 * `change`, which check the rights, and hand it to methods such as `rowsOf`, `set` and `keep`,
 * which check none. `shelfOf` leads these to the right table, and stored components are measured
 * in bytes by `sizeOf`.
 */
import type { PackFilter, PackRecord, SavedComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import { teamPackEnding } from '#contract/store.ts';
import { type Caller, needsExportRight } from '../../base/Caller.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { Tables } from '../../store/Database.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { readAssets, withOwnPictures } from './assets.ts';
import { startingPacks } from './content/index.ts';
import { writePieces } from './content/pieces.ts';
import { isStaff } from './Store.ts';

/**
 * A row of `packs`, or an object of the same form from `plainPack` or `symbolsOf`. Only those from
 * `symbolsOf` have `isProject`, and on it depends which table is read and written.
 */
export interface Pack {
  id: string;
  name: string;
  /** Empty for one that comes with the store. */
  company: string;
  /**
   * Null for a pack that comes with the store, for symbols, and once the account of the creator is
   * deleted.
   */
  creator: string | null;
  /**
   * 0 or 1, as SQLite has no booleans; `describe` converts it.
   */
  includeCommon: number;
  linkedSkillId: string;
  /** The JSON of the ids of the packs that it merges. */
  merged: string | null;
  /** The pack holds the symbols of the project with the same id. */
  isProject?: true;
}

/**
 * A row of either component table without the column that names its pack; `rowsOf` builds the same
 * form for packs that have no rows.
 */
export interface ComponentRow {
  id: string;
  name: string;
  data: string;
  /**
   * The highest comes first, so a new component gets one more than the highest so far.
   */
  sort: number;
  filter: string;
  thumbnail: string;
  assets: string;
}

/** In bytes: on a service of many nobody would get an answer while a longer one is listed. */
const largestPack = 2 ** 27;
const tooManyComponents = 'This pack has no more room on this service. Go on in another one.';
const tooManySymbols = 'The symbols of this project have no more room on this service. Delete some, or go on in another project.';

/** The path of a pack's icon. */
export const packIconPath = (id: string): string => `app/lattico/uipack/${id}/preview/thumb/${id}.png`;
export const packFolder = (id: string): string => `app/lattico/store/packs/${id}`;

/** The table of a pack's components, and the column that names the pack. */
export const shelfOf = ({ isProject }: Pack) => (isProject ? ['savedComponents', 'projectid'] : ['packComponents', 'packid']);

/** Packs, and who may use and change them. */
export class Packs {
  constructor(private readonly service: Service) {}

  needTeam({ user }: Caller, company: string): void {
    if (!this.service.use(TeamMembers).isInTeam(user, company)) throw new Refusal('You are not in this team.');
  }

  /**
   * Undefined means that the id is no pack, which `read` and `change` take as the id of a project.
   * Packs that come with the code win over the table and have no company.
   */
  find(id: string): Pack | undefined {
    const starting = startingPacks.find((pack) => pack.id === id);
    return starting ? plainPack(id, starting.name, '') : this.service.database.get<Pack>('SELECT * FROM packs WHERE id = ?', id);
  }

  /** A project's id stands for its symbols. `into` is the pack or project that gets what is read. */
  read(caller: Caller, id: string, into = id): Pack {
    const pack = this.find(id);
    // Looking at the symbols in their own project takes the Reviewer role. If they are read into
    // something else, the caller needs the export right as well. By default `into` equals `id`, so
    // a caller that copies must name the target.
    if (!pack) return symbolsOf(caller.project(id, 'Reviewer', into === id ? {} : needsExportRight));
    if (!this.mayRead(caller.user, pack)) throw new Refusal('You have no access to this pack.');
    return pack;
  }

  /**
   * Stricter than `read`: an approved or installed pack of another team can be used but not
   * changed. For symbols the Editor role in the project decides.
   */
  change(caller: Caller, id: string): Pack {
    const pack = this.find(id);
    if (!pack) return symbolsOf(caller.project(id, 'Editor'));
    if (!this.service.use(TeamMembers).isInTeam(caller.user, pack.company)) throw new Refusal('You may not change this pack.');
    return pack;
  }

  /** Answers a pack that is about to change, as `change` does, but refuses the symbols of a project. */
  changeTeamPack(caller: Caller, id: string): Pack {
    const pack = this.change(caller, id);
    if (pack.isProject) throw new Refusal('The symbols of a project are no pack of their own.');
    return pack;
  }

  mayRead(user: UserRow, { id, company }: Pack): boolean {
    const { database } = this.service;
    // A pack without a company comes with the store and is open to everybody.
    if (!company || this.service.use(TeamMembers).isInTeam(user, company)) return true;
    const entry = database.get<{ approved: number }>('SELECT approved FROM storeItems WHERE packId = ?', id);
    // An entry that is not yet approved is visible to staff only, apart from the teams that are
    // let in above and below.
    if (entry && (entry.approved || isStaff(user))) return true;
    // A team keeps what it has added, also when it is withdrawn.
    const teams = database.all<{ company: string }>('SELECT company FROM installedPacks WHERE packid = ?', id);
    // One team that has installed the pack and has the user as a member is enough.
    return teams.some((team) => this.service.use(TeamMembers).isInTeam(user, team.company));
  }

  /** Whether the user owns the team of the pack, or has made it and is still there. */
  mayRemove(user: UserRow, { creator, company }: Pick<Pack, 'creator' | 'company'>): boolean {
    const { username } = user;
    if (this.service.database.get('SELECT 1 FROM companies WHERE id = ? AND owner = ?', company, username) !== undefined) return true;
    // Without a creator the comparison is false, and then only the owner of the team may remove
    // the pack. Case is ignored, as in the `creator` column.
    return creator?.toLowerCase() === username.toLowerCase() && this.service.use(TeamMembers).isInTeam(user, company);
  }

  /** An entry of a library: who owns its team may, and whoever looks after it there; staff what is no team's. */
  mayChangeEntry(user: UserRow, { creator, company }: { creator: string | null; company: string | null }): boolean {
    // Entries without a company must be settled here, since the checks below need one.
    if (company === null) return isStaff(user);
    return this.mayRemove(user, { creator, company }) || this.service.use(TeamMembers).looksAfter(user, { creator, company });
  }

  create(caller: Caller, { id, name, clientid }: { id: string; name: string; clientid: string }, merged: string | null = null): Pack {
    this.needTeam(caller, clientid);
    const { database } = this.service;
    // Packs and projects share one space of ids, because `read` and `change` try a pack first. A
    // pack with the id of a project would hide that project's symbols.
    const isTaken = this.find(id) || database.get('SELECT 1 FROM projects WHERE id = ?', id);
    if (isTaken || !id.endsWith(teamPackEnding)) throw new Refusal('A pack cannot have this id.');
    const sql = 'INSERT INTO packs (id, company, name, creator, merged) VALUES (?, ?, ?, ?, ?)';
    database.run(sql, id, clientid, name, caller.user.username, merged);
    // Read back from the table, to include the columns that the insert left to their defaults.
    return this.find(id) as Pack;
  }

  /** The team's own, then those from the store. */
  ofTeam(company: string): Pack[] {
    const ids = this.service.database.all<{ id: string }>(
      'SELECT id FROM packs WHERE company = $company UNION ALL SELECT packid FROM installedPacks WHERE company = $company',
      { company },
    );
    // The set keeps the first of two equal ids, so a pack that is both owned and installed stays
    // among the team's own. `installedPacks` does not refer to `packs`, and an id that finds no
    // pack is dropped.
    return [...new Set(ids.map(({ id }) => id))].flatMap((id) => this.find(id) ?? []);
  }

  /** The pack as the team of `company` sees it. */
  describe(pack: Pack, company: string, modify: boolean): PackRecord {
    const { database, files, url } = this.service;
    const { id, name, linkedSkillId, merged } = pack;
    // True for every pack that is not this team's own, also for those that come with the store,
    // whose company is empty. Such a pack is never shown as modifiable, whatever `modify` says.
    const tradeloft = pack.company !== company;
    const icon = files.find(packIconPath(id));
    const entry = database.get<{ modeType: string }>('SELECT modeType FROM storeItems WHERE packId = ?', id);
    return {
      id,
      name,
      linkedSkillId,
      clientid: company,
      masterClientid: pack.company,
      builtin: false,
      importcategory: 'none',
      tradeloft,
      packId: tradeloft ? id : '',
      isMaster: !tradeloft,
      modify: modify && !tradeloft,
      custompack: !pack.isProject,
      isShared: entry !== undefined,
      modeType: entry?.modeType ?? '',
      includeCommon: Boolean(pack.includeCommon),
      filterList: this.filtersOf(id),
      isMergeablePack: merged !== null,
      mergeablePackData: (JSON.parse(merged ?? '[]') as string[]).map((id) => {
        // A merged pack may be gone by now. It stays in the list, with an empty company and
        // `customPack` false.
        const part = this.find(id);
        return { id, qzClientId: part?.company ?? '', customPack: part !== undefined };
      }),
      icon: icon ? `${url}files/${packIconPath(id)}?${icon.updateDate}` : '',
    };
  }

  filtersOf(id: string): PackFilter[] {
    const starting = startingPacks.find((pack) => pack.id === id);
    // The ids are made by the same `slug` as the `filter` of each component in `rowsOf`; if the
    // two differed, the components would match no filter. Groups are numbered from 1 in the order
    // in which they are written.
    if (starting) return Object.keys(starting.groups()).map((name, index) => ({ id: slug(name), name, sort: index + 1 }));
    return this.service.database.all('SELECT id, name, sort FROM packFilters WHERE packid = ? ORDER BY sort, rowid', id);
  }

  rowsOf(pack: Pack): ComponentRow[] {
    const starting = startingPacks.find(({ id }) => id === pack.id);
    // The names of table and column cannot be bound as parameters, so they are written into the
    // SQL. They come from the fixed pairs in `shelfOf`.
    const [table, key] = shelfOf(pack);
    // Rows with the same `sort`, such as those from before that column existed, fall back to the
    // newest first.
    if (!starting) return this.service.database.all(`SELECT * FROM ${table} WHERE ${key} = ? ORDER BY sort DESC, rowid DESC`, pack.id);
    // These packs are built anew at each call. The id of a component derives from its name, so
    // renaming one in the code gives it another id.
    return Object.entries(starting.groups()).flatMap(([group, items]) =>
      Object.entries(items).map(([name, pieces]) => ({
        id: `${pack.id}-${slug(name)}`,
        name,
        data: writePieces(pieces, { isGroup: true }),
        sort: 0,
        filter: slug(group),
        thumbnail: '',
        assets: '',
      })),
    );
  }

  /**
   * The stored `data` is not handed out as it is: `withOwnPictures` combines it with the assets of
   * the row first.
   */
  componentsOf(pack: Pack): SavedComponentRecord[] {
    return this.rowsOf(pack).map(({ id, name, data, sort, filter, thumbnail, assets }) => ({
      n: id,
      l: name,
      pack: true,
      packid: pack.id,
      clientid: pack.company,
      masterClientid: pack.company,
      sort,
      filter,
      thumbnail,
      data: withOwnPictures(data, readAssets(assets)),
    }));
  }

  /** Changes one column of a component. */
  set(pack: Pack, id: string, column: 'name' | 'sort' | 'filter' | 'thumbnail', value: string | number): void {
    // `column` goes into the SQL as text, so it must stay one of the four names that its type
    // permits. An id that the pack does not have changes nothing.
    const [table, key] = shelfOf(pack);
    this.service.database.run(`UPDATE ${table} SET ${column} = ? WHERE ${key} = ? AND id = ?`, value, pack.id, id);
  }

  /** In bytes: the text of a component, or of all. */
  sizeOf(pack: Pack, id: string | null = null): number {
    const [table, key] = shelfOf(pack);
    // With a null id the comparison becomes `id = id`, which holds for every row. The sum over no
    // rows is null and becomes 0. Only `data` counts, not names, thumbnails or assets.
    const sql = `SELECT coalesce(sum(octet_length(data)), 0) AS size FROM ${table} WHERE ${key} = ? AND id = coalesce(?, id)`;
    return this.service.database.get<{ size: number }>(sql, pack.id, id)?.size ?? 0;
  }

  /** Refuses what a pack has no room for. What makes it smaller is always stored. */
  needRoom(pack: Pack, growth: number): void {
    // The limit holds only where `publicAddress` is set. The sum is queried last, as it reads the
    // whole pack. A pack may reach exactly 2 ** 27 bytes, and one that is already above can still
    // shrink or stay equal.
    if (!publicAddress || growth <= 0 || this.sizeOf(pack) + growth <= largestPack) return;
    throw new Refusal(pack.isProject ? tooManySymbols : tooManyComponents);
  }

  /** Puts a new one first, and answers by how many bytes the pack has grown. */
  keep(pack: Pack, { id, name, data, assets }: Pick<ComponentRow, 'id' | 'name' | 'data' | 'assets'>): number {
    const [table, key] = shelfOf(pack);
    // Must be measured before the write, while the old text is still there. Replacing 1000 bytes
    // by 1400 gives 400; a new component counts in full, as its old size is 0. The result is
    // negative when the text gets shorter.
    const growth = Buffer.byteLength(data) - this.sizeOf(pack, id);
    this.needRoom(pack, growth);
    // An existing component keeps its `sort`, `filter` and `thumbnail`, so saving it again does
    // not move it. A new one gets the highest `sort` plus one, or 1 in an empty pack.
    this.service.database.run(
      `INSERT INTO ${table} (${key}, id, name, data, assets, sort)
       VALUES ($pack, $id, $name, $data, $assets, (SELECT coalesce(max(sort), 0) + 1 FROM ${table} WHERE ${key} = $pack))
       ON CONFLICT DO UPDATE SET name = excluded.name, data = excluded.data, assets = excluded.assets`,
      { pack: pack.id, id, name, data, assets },
    );
    return growth;
  }

  /**
   * Works for packs that come with the code too, since `filtersOf` derives theirs. The target must
   * not have a filter with the same id yet, or the insert fails on the primary key.
   */
  copyFilters(from: string, to: string): void {
    const sql = 'INSERT INTO packFilters (packid, id, name, sort) VALUES (?, ?, ?, ?)';
    for (const { id, name, sort } of this.filtersOf(from)) this.service.database.run(sql, to, id, name, sort);
  }
}

/**
 * The values match the defaults of the `packs` table.
 */
const plainPack = (id: string, name: string, company: string): Pack => ({
  id,
  name,
  company,
  creator: null,
  includeCommon: 0,
  linkedSkillId: '',
  merged: null,
});

/**
 * The id and company are those of the project, so the result fits wherever a pack is expected.
 */
export const symbolsOf = ({ id, company }: { id: string; company: string }): Pack => ({
  ...plainPack(id, 'Saved components', company),
  isProject: true,
});

/**
 * Each run of other characters becomes one hyphen: "Login & Sign up" gives "login-sign-up".
 * Letters outside of ASCII count as such characters too, so different names can give the same
 * result.
 */
const slug = (name: string) => name.toLowerCase().replace(/\W+/g, '-');

/**
 * The order matters: `packs` alters the table that `savedComponents` creates. `packFilters` and
 * `installedPacks` have no foreign key for `packid`, because it may name a project or a pack from
 * the code. Triggers clean up after a deletion instead, and the one for projects spares filters
 * whose id belongs to a pack.
 */
export const packTables: Tables = {
  savedComponents: `
    CREATE TABLE savedComponents (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      name TEXT NOT NULL,
      data TEXT NOT NULL,
      PRIMARY KEY (projectid, id)
    )`,
  packs: `
    ALTER TABLE savedComponents ADD sort INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE savedComponents ADD filter TEXT NOT NULL DEFAULT '';
    ALTER TABLE savedComponents ADD thumbnail TEXT NOT NULL DEFAULT '';
    ALTER TABLE savedComponents ADD assets TEXT NOT NULL DEFAULT '';
    CREATE TABLE packs (
      id TEXT PRIMARY KEY,
      company TEXT NOT NULL REFERENCES companies (id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      includeCommon INTEGER NOT NULL DEFAULT 0,
      linkedSkillId TEXT NOT NULL DEFAULT '',
      merged TEXT
    );
    CREATE TABLE packComponents (
      packid TEXT NOT NULL REFERENCES packs (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      name TEXT NOT NULL,
      data TEXT NOT NULL,
      sort INTEGER NOT NULL,
      filter TEXT NOT NULL DEFAULT '',
      thumbnail TEXT NOT NULL DEFAULT '',
      assets TEXT NOT NULL,
      PRIMARY KEY (packid, id)
    );
    CREATE TABLE packFilters (packid TEXT NOT NULL, id TEXT NOT NULL, name TEXT NOT NULL, sort INTEGER NOT NULL, PRIMARY KEY (packid, id));
    CREATE TABLE installedPacks (
      company TEXT NOT NULL REFERENCES companies (id) ON DELETE CASCADE,
      packid TEXT NOT NULL,
      PRIMARY KEY (company, packid)
    );
    CREATE TRIGGER symbolsDeleted AFTER DELETE ON projects BEGIN
      DELETE FROM packFilters WHERE packid = old.id AND packid NOT IN (SELECT id FROM packs);
    END;
    CREATE TRIGGER packDeleted AFTER DELETE ON packs BEGIN
      DELETE FROM packFilters WHERE packid = old.id;
      DELETE FROM installedPacks WHERE packid = old.id;
      DELETE FROM storeItems WHERE packId = old.id;
    END;`,
};
