/*
 * Keeps published applications in two tables: a row for an entry, with what its card says, and a
 * row for each published version, with page and data as they were. Publishing reads the code of a
 * tile, stores a cover if one is due, then writes entry and version in one transaction. Users pass
 * checks of scope, team and right to change, while boards present the token of a version. Where a
 * method waits for a picture, it reads the entry again before writing, because another window may
 * have changed it meanwhile.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { type ArtifactEntry, type ArtifactScope, artifactCategories } from '#contract/artifact-library.ts';
import type { ArtifactDetails } from '#contract/rooms/artifact-library.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import { Requests } from '../../ai/Requests.ts';
import { modelInstructions } from '../../ai/writers.ts';
import { Beside } from '../../base/Beside.ts';
import type { Caller } from '../../base/Caller.ts';
import { inTime } from '../../base/in-time.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { Tables } from '../../store/Database.ts';
import { createSecret } from '../../store/secrets.ts';
import { Artifacts, type WrittenArtifact } from '../artifacts/Artifacts.ts';
import { readWrittenArtifact } from '../artifacts/write-artifact.ts';
import { Packs } from '../packs/Packs.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { shipped } from './content/shipped.ts';

/**
 * The second step alters a table that the first creates, so their order matters. It gives versions
 * that were already stored the token of their entry, which keeps the addresses on existing boards
 * working.
 */
export const libraryTables: Tables = {
  artifactLibrary: `
    CREATE TABLE libraryArtifacts (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      description TEXT NOT NULL,
      tags TEXT NOT NULL,
      category TEXT NOT NULL,
      scope TEXT NOT NULL,
      token TEXT NOT NULL,
      version INTEGER NOT NULL,
      cover TEXT NOT NULL,
      installs INTEGER NOT NULL,
      isListed INTEGER NOT NULL,
      created INTEGER NOT NULL,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      company TEXT REFERENCES companies (id) ON DELETE SET NULL
    );
    CREATE TABLE libraryVersions (
      libId TEXT NOT NULL REFERENCES libraryArtifacts (id) ON DELETE CASCADE,
      version INTEGER NOT NULL,
      page TEXT NOT NULL,
      data TEXT NOT NULL,
      title TEXT NOT NULL,
      width INTEGER NOT NULL,
      height INTEGER NOT NULL,
      uses3d INTEGER NOT NULL,
      PRIMARY KEY (libId, version)
    );`,
  'each published version has a token of its own': `
    ALTER TABLE libraryVersions ADD token TEXT NOT NULL DEFAULT '';
    UPDATE libraryVersions SET token = (SELECT token FROM libraryArtifacts WHERE id = libId);`,
};

interface Row {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** As JSON. */
  readonly tags: string;
  readonly category: string;
  /**
   * A public entry is open to every user, a team one to the members of `company` alone.
   */
  readonly scope: ArtifactScope;
  /** That of the newest version. */
  readonly token: string;
  /**
   * The number of the newest version, 1 after the first publishing. Its page and data are found in
   * libraryVersions under this number.
   */
  readonly version: number;
  /** The folder of its pictures; empty for none. */
  readonly cover: string;
  readonly installs: number;
  /**
   * 0 or 1. An entry with 0 is left out of the list and the categories, but can still be opened by
   * its id.
   */
  readonly isListed: number;
  readonly created: number;
  /** Null where the account is gone, and for what comes with the service. */
  readonly creator: string | null;
  /**
   * The team it belongs to. With the scope of a team and null here, `maySee` lets nobody in.
   */
  readonly company: string | null;
}

/** A published copy never changes. */
export interface PublishedVersion extends Omit<WrittenArtifact, 'uses3d'> {
  /**
   * Stored as 0 or 1; whatever hands a version on turns it into a boolean first.
   */
  readonly uses3d: number;
  readonly token: string;
}

/** The application of a tile, by what the tile stores of it. */
export interface TileSource {
  readonly sourceCid: string;
  readonly sourceToken: string;
  readonly sourceRev: number;
  readonly sourceDataRev: number;
}

export interface LibraryQuery {
  /**
   * With `team` come entries of that scope from the user's teams; with `all` come the public ones
   * and whatever belongs to those teams.
   */
  readonly tab: 'team' | 'all';
  readonly limit: number;
  readonly offset: number;
  readonly sort?: string | undefined;
  readonly category?: string | undefined;
  readonly excludeCategory?: string | undefined;
  readonly search?: string | undefined;
  /**
   * An entry in one of these categories counts as found, even if its words do not match `search`.
   */
  readonly searchCats?: readonly string[] | undefined;
}

/**
 * The shape that the model's text for a card has to fit.
 */
const meta = z.object({ description: z.string().min(1).max(300), tags: z.array(z.string().min(1).max(20)).min(2).max(6) });
const gone = 'This artifact is no longer in the library.';
/** The pictures of cards: whoever sees an entry knows where its own lies. */
export const coverFolder = 'artifactcovers';
/**
 * Widths in pixels. The keys become file names in the folder of a cover, and the route that serves
 * covers accepts just these two names, so another size has to be added there as well.
 */
const sizes = { small: 480, large: 1280 } as const;

/** Applications that people have published: for their team, or for everybody. */
export class ArtifactLibrary {
  /** What comes with the service is brought up to date with it. */
  constructor(private readonly service: Service) {
    const { database } = service;
    database.transaction(() => {
      for (const { id, page, isListed, ...details } of shipped) {
        const written = readWrittenArtifact(page);
        const known = this.row(id);
        // Page and data alone decide whether a new version is due. Name, description and tags are
        // written along with it, so a start with unchanged pages writes nothing.
        const last = known && this.version(id, known.version);
        if (known && last?.page === written.page && last.data === written.data) continue;
        // The order of the spreads matters: a known entry keeps its installs, cover and date,
        // while creator and company are null in any case.
        const row = { installs: 0, cover: '', created: Date.now(), ...known, creator: null, company: null };
        const token = createSecret();
        this.write({
          ...row,
          ...details,
          token,
          id,
          tags: JSON.stringify(details.tags),
          scope: 'public',
          isListed: Number(isListed),
          version: (known?.version ?? 0) + 1,
        });
        // Comes after the entry, to which the version refers. An entry known at version 3 gets 4,
        // a new one 1.
        this.keep(id, (known?.version ?? 0) + 1, token, written);
      }
    });
  }

  list(
    user: UserRow,
    { tab, limit, offset, sort = '', category = '', excludeCategory = '', search = '', searchCats = [] }: LibraryQuery,
  ): ArtifactEntry[] {
    // The sort becomes part of the SQL text, so it is only a key to these fixed clauses.
    // `Object.hasOwn` also turns away inherited names such as `toString`; an unknown sort falls
    // back to the number of installs.
    const orders: Readonly<Record<string, string>> = { new: 'created DESC', name: 'name COLLATE NOCASE' };
    // The rowid breaks ties, such as many entries with no installs, so that pages taken by limit
    // and offset neither repeat nor skip an entry while nothing changes. A category of `all`
    // filters nothing.
    const rows = this.service.database.all<Row>(
      `SELECT * FROM libraryArtifacts WHERE isListed
         AND (company IN (SELECT value FROM json_each($teams)) ${tab === 'team' ? "AND scope = 'team'" : "OR scope = 'public'"})
         AND ($category IN ('', 'all') OR category = $category) AND category <> $excludeCategory
         AND (category IN (SELECT value FROM json_each($searchCats)) OR hasWords(name || ' ' || description || ' ' || tags, $search))
       ORDER BY ${Object.hasOwn(orders, sort) ? orders[sort] : 'installs DESC'}, rowid LIMIT $limit OFFSET $offset`,
      {
        category,
        excludeCategory,
        search,
        limit,
        offset,
        teams: JSON.stringify(this.service.use(TeamMembers).teamsOf(user)),
        searchCats: JSON.stringify(searchCats),
      },
    );
    return rows.map((row) => this.describe(user, row));
  }

  /** The categories in which the user finds something. */
  categories(user: UserRow): string[] {
    const sql = `SELECT DISTINCT category FROM libraryArtifacts WHERE isListed
       AND (scope = 'public' OR company IN (SELECT value FROM json_each(?)))`;
    return this.service.database
      .all<{ category: string }>(sql, JSON.stringify(this.service.use(TeamMembers).teamsOf(user)))
      .map(({ category }) => category);
  }

  get(user: UserRow, id: string): ArtifactEntry {
    return this.describe(user, this.find(user, id));
  }

  countInstall(user: UserRow, id: string): void {
    // Refuses an entry that the user may not see, before anything is counted. The sum is done in
    // SQL, so that installs at the same time all count.
    this.find(user, id);
    this.service.database.run('UPDATE libraryArtifacts SET installs = installs + 1 WHERE id = ?', id);
  }

  /** What boards load: whoever has the token may read it. Each version has its own, so that whoever has left reads none that comes later. */
  published(id: string, version: number, token: string): PublishedVersion | undefined {
    // Neither scope nor `isListed` is looked at: a board goes on loading a public entry that was
    // taken out of the list.
    const found = this.version(id, version);
    return found?.token === token ? found : undefined;
  }

  /** The code of an entry, for a user who has it changed in a project: that of another team may have been installed there. */
  async source(user: UserRow, id: string, version: number, projectId: string): Promise<WrittenArtifact | undefined> {
    const row = this.row(id);
    const found = row && this.version(id, version);
    // The rights are asked first, as the search through the pages of a project costs far more.
    const isOpen = found && (this.maySee(user, row) || (await this.isInstalled(found, projectId)));
    return isOpen ? { ...found, uses3d: Boolean(found.uses3d) } : undefined;
  }

  /** Only who could see an entry has its token, and puts it on a page. */
  private async isInstalled({ token }: PublishedVersion, projectId: string): Promise<boolean> {
    const { database, edits } = this.service;
    // The token may lie in three places: in the plain data of a page, in edits that are not saved
    // yet, or in packed data. Since it is the token of one version, a page with version 1 does not
    // open version 2.
    const sql = 'SELECT eid, instr(data, $token) > 0 AS isNamed FROM pages WHERE projectid = $projectId AND deleteDate IS NULL';
    const pages = database.all<{ eid: string; isNamed: number }>(sql, { token, projectId });
    if (pages.some(({ eid, isNamed }) => isNamed || JSON.stringify(edits.unsaved(projectId, eid)).includes(token))) return true;
    // The packed pages come last and are read one by one, so that a find ends the search before
    // the rest is loaded and unpacked.
    for (const { eid } of pages) {
      const packed = "SELECT compressedData AS text FROM pages WHERE projectid = ? AND eid = ? AND compressedData <> ''";
      const text = database.get<{ text: string }>(packed, projectId, eid)?.text;
      // This pattern can match in an empty text alone, so the token is what decides.
      const wanted = { words: [token], pattern: /$^/g };
      if (text && (await this.service.use(Beside).run('namesInPackedPage', { text, ...wanted })).length > 0) return true;
    }
    return false;
  }

  /** Publishes the application of a tile: as a new entry, or as another version of one that the user may change. */
  async publish(
    caller: Caller,
    projectId: string,
    id: string | undefined,
    details: ArtifactDetails,
    source: TileSource,
    shot = '',
  ): Promise<ArtifactEntry> {
    const { user, service } = caller;
    // Called twice: at first to refuse early, before a picture is made, and again after the wait.
    // Both calls check the right to change the entry.
    const find = () => (id === undefined ? undefined : this.change(user, id));
    const hasCover = Boolean(find()?.cover);
    const project = caller.project(projectId, 'Editor');
    // Read before the wait, so what gets published is the tile as it was when the user asked.
    const written = this.written(source);
    // A shot is used only for an entry without a cover; one that was drawn or stored earlier
    // stays.
    const cover = shot && !hasCover ? await this.keepCover(caller, shot) : '';
    // The entry may have changed meanwhile.
    const known = find();
    // Later spreads win. The defaults serve a new entry; a known one brings its own id, installs,
    // date, creator and team; the details replace what the card says. The new cover goes in only
    // if there is still none, and the token is fresh for each version.
    const row: Row = {
      id: `art_${randomUUID()}`,
      installs: 0,
      isListed: 1,
      created: Date.now(),
      version: 0,
      cover,
      creator: user.username,
      company: service.use(TeamMembers).teamAt(user, project.company),
      ...known,
      ...fieldsOf(details),
      ...(cover && !known?.cover && { cover }),
      token: createSecret(),
    };
    // Nothing waits between the second `find` and the transaction. Two windows that publish over
    // version 1 at once therefore get 2 and 3, not 2 twice.
    const version = row.version + 1;
    // Entry and version go in together, as an entry that names a version without a row would show
    // neither size nor data.
    service.database.transaction(() => {
      this.write({ ...row, version });
      this.keep(row.id, version, row.token, written);
    });
    // Another window was sooner.
    if (cover && row.cover !== cover) service.files.deleteFolder(cover);
    return this.get(user, row.id);
  }

  save(user: UserRow, id: string, details: ArtifactDetails): ArtifactEntry {
    // Changes the card and the scope, but neither version nor token, so boards load the same copy
    // as before.
    this.write({ ...this.change(user, id), ...fieldsOf(details) });
    return this.get(user, id);
  }

  /** Boards keep what everybody could have; that of a team goes with its entry. */
  remove(user: UserRow, id: string): void {
    const { scope, cover } = this.change(user, id);
    const { database, files } = this.service;
    if (scope === 'public') {
      // Versions and cover stay in place, and with them what boards load by token.
      database.run('UPDATE libraryArtifacts SET isListed = 0 WHERE id = ?', id);
      return;
    }
    // The versions go too, by the cascade of their foreign key. The cover lies among the files and
    // has to be deleted separately.
    database.run('DELETE FROM libraryArtifacts WHERE id = ?', id);
    if (cover) files.deleteFolder(cover);
  }

  /** Has a cover drawn, in the user's words or after a picture. */
  async drawCover(caller: Caller, id: string, look: string, sourceImage: string, signal: AbortSignal): Promise<ArtifactEntry> {
    const row = this.change(caller.user, id);
    if (row.scope !== 'public') throw new Refusal('Store covers are for public gallery entries.');
    const words = [`A wide, friendly cover without any text for a small application called "${row.name}".`, row.description, look].join(
      '\n',
    );
    // Takes off the head of a data URL, up to the first comma; the rest is base64.
    const picture = sourceImage ? Buffer.from(sourceImage.replace(/^data:[^,]*,/, ''), 'base64') : undefined;
    const { content } = await new Pictures().draw({ words, ...(picture && { pictures: [picture] }), signal });
    // Whoever has cancelled gets no cover stored, even if the picture still arrived.
    signal.throwIfAborted();
    const cover = await this.keepCover(caller, content);
    // Read again, as drawing takes a while: changes made meanwhile are kept, and the cover to
    // delete is the one that is really being replaced.
    const known = this.change(caller.user, id);
    this.write({ ...known, cover });
    // Only after the entry names the new folder, so that it never points to one that is gone.
    if (known.cover) this.service.files.deleteFolder(known.cover);
    return this.get(caller.user, id);
  }

  /** Has the model write what a card says. */
  async describeWithAI(
    { user }: Caller,
    { name, purpose, artifactId, ...source }: { name: string; purpose: string; artifactId?: string | undefined } & Partial<TileSource>,
    signal: AbortSignal,
  ): Promise<z.output<typeof meta>> {
    // For a known entry its newest stored version is read, and the tile is ignored. Otherwise the
    // tile is read, if both its id and token are given; with neither, the model gets only name and
    // purpose.
    const row = artifactId === undefined ? undefined : this.find(user, artifactId);
    const { sourceCid, sourceToken, sourceRev = 0, sourceDataRev = 0 } = source;
    const written = row
      ? this.version(row.id, row.version)
      : sourceCid && sourceToken && this.written({ sourceCid, sourceToken, sourceRev, sourceDataRev });
    // Styles and scripts go with their content, other tags alone: `<style>p{}</style><p>Vote</p>`
    // leaves `Vote` once the spaces are trimmed.
    const shown = written
      ? inTime(() => written.page.replaceAll(/<(style|script)\b[\s\S]*?<\/\1>/gi, ' ').replaceAll(/<[^>]*>/g, ' '))
      : '';
    // The text of the page stands first and shares the 3000 characters with the data, so a long
    // page leaves less of the data or none.
    const content = [shown.replaceAll(/\s+/g, ' ').trim(), written ? written.data : ''].join('\n').slice(0, 3000).trim();
    const words = `The application "${name}". ${purpose}`.trim();
    return this.service.use(Requests).model.fill(meta, { ...(await modelInstructions('artifact-card')), words, content, signal });
  }

  private written({ sourceCid: cid, sourceToken: token, sourceRev: rev, sourceDataRev: dataRev }: TileSource): WrittenArtifact {
    // Finds the code by exactly what the tile names, revisions included, and refuses when there is
    // none, so callers need no check.
    const found = this.service.use(Artifacts).named({ cid, token, rev, dataRev });
    if (!found) throw new Refusal('This artifact is not there any more.', 404);
    return found;
  }

  /** Stores a cover in two sizes. Answers their folder. */
  private async keepCover(caller: Caller, picture: string | Uint8Array): Promise<string> {
    // A shot from a window is a data URL, a drawn picture comes as bytes.
    const content = typeof picture === 'string' ? Buffer.from(picture.replace(/^data:[^,]*,/, ''), 'base64') : picture;
    // A new folder each time: the pictures are served as unchanging, so another cover needs
    // another address.
    const folder = `${coverFolder}/${randomUUID()}`;
    for (const [name, width] of Object.entries(sizes)) {
      // Small pictures are not blown up: one 600 wide is stored 480 and 600 wide. A failure to
      // read or convert it becomes a refusal, whereas one of the storage below passes through as
      // it is.
      const shrunk = await withPicture(caller.user, () =>
        sharp(content).resize({ width, withoutEnlargement: true }).webp({ quality: 82 }).toBuffer(),
      ).catch(() => {
        throw new Refusal('This picture cannot be read.');
      });
      await this.service.files.save(`${folder}/${name}`, 'image/webp', shrunk);
    }
    return folder;
  }

  /**
   * Makes the entry that windows see. What is named here but not put back, such as installs,
   * creator and company, stays in the service; the rest of the row goes out, including the token
   * that boards need.
   */
  private describe(
    user: UserRow,
    { tags, cover, installs: _, isListed: _l, created: _c, creator, company, version, ...row }: Row,
  ): ArtifactEntry {
    const { data = '', width = 0, height = 0, uses3d = 0 } = this.version(row.id, version) ?? {};
    // Without a cover both addresses are empty.
    const at = (name: string) => (cover ? `${this.service.url}files/${cover}/${name}` : '');
    return {
      ...row,
      tags: JSON.parse(tags),
      version: String(version),
      entry: 'index.html',
      hasData: data !== '',
      uses3d: Boolean(uses3d),
      width,
      height,
      thumbnailUrl: at('small'),
      largeThumbnailUrl: at('large'),
      canEdit: this.service.use(Packs).mayChangeEntry(user, { creator, company }),
    };
  }

  private maySee(user: UserRow, { scope, company }: Row): boolean {
    return scope === 'public' || (company !== null && this.service.use(TeamMembers).isInTeam(user, company));
  }

  private find(user: UserRow, id: string): Row {
    const row = this.row(id);
    // The same answer for an entry that does not exist and one the user may not see.
    if (!row || !this.maySee(user, row)) throw new Refusal(gone, 404);
    return row;
  }

  /**
   * The gate before each change: first the entry must be visible, else 404, then the user must
   * have the right to change it, else 403.
   */
  private change(user: UserRow, id: string): Row {
    const row = this.find(user, id);
    if (!this.service.use(Packs).mayChangeEntry(user, row))
      throw new Refusal('Only who has published this artifact and admins may change it.', 403);
    return row;
  }

  private row(id: string): Row | undefined {
    return this.service.database.get<Row>('SELECT * FROM libraryArtifacts WHERE id = ?', id);
  }

  private version(id: string, version: number): PublishedVersion | undefined {
    return this.service.database.get<PublishedVersion>('SELECT * FROM libraryVersions WHERE libId = ? AND version = ?', id, version);
  }

  /**
   * A plain insert: the primary key makes a second copy under the same number fail instead of
   * replacing the first.
   */
  private keep(libId: string, version: number, token: string, { page, data, title, width, height, uses3d }: WrittenArtifact): void {
    this.service.database.run(
      `INSERT INTO libraryVersions (libId, version, token, page, data, title, width, height, uses3d)
        VALUES ($libId, $version, $token, $page, $data, $title, $width, $height, $uses3d)`,
      { libId, version, token, page, data, title, width, height, uses3d: Number(uses3d) },
    );
  }

  /**
   * Serves new entries and changed ones alike, so callers pass a whole row, not just the fields
   * that differ.
   */
  private write(row: Row): void {
    this.service.database.save('libraryArtifacts', columns, row);
  }
}

/**
 * Has to name each column of the entry that `write` stores. It may stand below the class, as it is
 * read only when a method runs.
 */
const columns = 'id, name, description, tags, category, scope, token, version, cover, installs, isListed, created, creator, company';

/**
 * What the user may set of an entry. Repeated tags are dropped, and a category that is not in the
 * list becomes `general`.
 */
const fieldsOf = ({ name, description, tags, category, scope }: ArtifactDetails) => ({
  name,
  description,
  tags: JSON.stringify([...new Set(tags)]),
  scope,
  category: artifactCategories.some(({ v }) => v === category) ? category : 'general',
});
