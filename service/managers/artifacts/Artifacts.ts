import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { Tables } from '../../store/Database.ts';
import { projectFolder, type StoredFile } from '../../store/Files.ts';
import { createSecret } from '../../store/secrets.ts';

export const artifactTables: Tables = {
  artifactVersions: `
    CREATE TABLE artifactVersions (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      cid TEXT NOT NULL,
      token TEXT NOT NULL,
      rev INTEGER NOT NULL,
      dataRev INTEGER NOT NULL,
      page TEXT NOT NULL,
      data TEXT NOT NULL,
      title TEXT NOT NULL,
      width INTEGER NOT NULL,
      height INTEGER NOT NULL,
      uses3d INTEGER NOT NULL,
      beforeRev INTEGER,
      beforeDataRev INTEGER,
      PRIMARY KEY (projectid, cid, rev, dataRev)
    );
    CREATE INDEX artifactTokens ON artifactVersions (cid, token);`,
  // Each screen of a prototype is marked so, and its runtime is not in its page.
  prototypeVersions: `
    ALTER TABLE artifactVersions ADD isPrototype INTEGER NOT NULL DEFAULT 0;
    UPDATE artifactVersions SET isPrototype = 1 WHERE instr(page, ' data-screen="') AND NOT instr(page, '<script');`,
  'each version has a token of its own': `
    ALTER TABLE artifactVersions ADD site TEXT NOT NULL DEFAULT '';
    UPDATE artifactVersions SET site = token;`,
};

/** What a model has written of an application. */
export interface WrittenArtifact {
  /** The page, without what every application has in front. */
  readonly page: string;
  /** JSON: the first values of what people share; empty for none. */
  readonly data: string;
  readonly title: string;
  readonly width: number;
  readonly height: number;
  readonly uses3d: boolean;
  readonly isPrototype: boolean;
}

export interface StoredArtifact extends WrittenArtifact {
  readonly cid: string;
  readonly token: string;
  /** All versions have this in common: under its host a prototype keeps what one types into it. Missing in what packs have kept for long. */
  readonly site?: string;
  readonly rev: number;
  readonly dataRev: number;
}

interface Row extends Omit<StoredArtifact, 'uses3d' | 'isPrototype'> {
  readonly uses3d: number;
  readonly isPrototype: number;
}

/** Names one version. */
export interface VersionName {
  readonly rev: number;
  readonly dataRev: number;
}

/** One version, as windows name it. */
interface ToldName {
  readonly artifactRev: number;
  readonly artifactDataRev: number;
  readonly artifactToken?: string | undefined;
}

/** One version, as a tile names it. */
export type ArtifactName = Pick<StoredArtifact, 'cid' | 'token' | 'rev' | 'dataRev'>;

/**
 * The applications of all projects. A version never changes: a tile that has been copied, or gone back to an earlier step, still finds its
 * own, also in another project. Its token names it, and opens it for nobody: `FrameKeys` says who may see it. Each version has one of its
 * own, so that whoever has left takes none along that is made later.
 */
export class Artifacts {
  /** The ids of the applications at which a model is working. */
  private readonly busy = new Set<string>();

  constructor(private readonly service: Service) {}

  /** The page of a version by its number, or else the newest. */
  page(cid: string, token: string, rev: number): StoredArtifact | undefined {
    return this.find('cid = $cid AND token = $token ORDER BY rev = $rev DESC, rev DESC, dataRev DESC', { cid, token, rev });
  }

  data(cid: string, token: string, dataRev: number): string | undefined {
    return this.find('cid = $cid AND token = $token AND dataRev = $dataRev', { cid, token, dataRev })?.data;
  }

  version(projectid: string, cid: string, { rev, dataRev }: VersionName): StoredArtifact | undefined {
    return this.find('projectid = $projectid AND cid = $cid AND rev = $rev AND dataRev = $dataRev', { projectid, cid, rev, dataRev });
  }

  /** The projects whose pictures an application may show: that in which it was made, and those that have copies of it. */
  projectsOf(cid: string, token: string): Pick<ProjectRecord, 'id' | 'company'>[] {
    const sql = `SELECT DISTINCT projects.id, projects.company FROM projects JOIN artifactVersions ON projects.id = projectid
      WHERE cid = ? AND token = ?`;
    return this.service.database.all(sql, cid, token);
  }

  /** What lies in the library of one of them, by its id. `admits` says of a project whether the asker may see into it now. */
  picture(cid: string, token: string, id: string, admits: (project: { id: string }) => boolean): StoredFile | undefined {
    for (const project of this.projectsOf(cid, token)) {
      const file = this.service.files.find(`${projectFolder(project)}/images/${id}`);
      if (file && admits(project)) return file;
    }
    return undefined;
  }

  /** What a tile names, whichever project has it. */
  named({ cid, token, rev, dataRev }: ArtifactName): StoredArtifact | undefined {
    return this.find('cid = $cid AND token = $token AND rev = $rev AND dataRev = $dataRev', { cid, token, rev, dataRev });
  }

  /** What several tiles name, each version once: a paste may name thousands. */
  allNamed(names: readonly ArtifactName[]): StoredArtifact[] {
    if (names.length === 0) return [];
    const same = ['cid', 'token', 'rev', 'dataRev'].map((column) => `${column} = json_extract(value, '$.${column}')`).join(' AND ');
    const sql = `SELECT artifactVersions.* FROM json_each(?) JOIN artifactVersions ON ${same}
      GROUP BY cid, token, rev, dataRev ORDER BY min(json_each.key)`;
    return this.service.database.all<Row>(sql, JSON.stringify(names)).map(toArtifact);
  }

  /** The version that a window wants changed. Its tile may have come from another project. */
  present(projectid: string, cid: string, { artifactRev: rev, artifactDataRev: dataRev, artifactToken: token = '' }: ToldName) {
    return this.version(projectid, cid, { rev, dataRev }) ?? this.page(cid, token, rev);
  }

  /** Gives a project the application of a tile that has come from another one, which may be deleted. */
  give(projectid: string, version: StoredArtifact): void {
    this.insert(projectid, version);
  }

  /** What the AI has made of `before`; without it, a new application. */
  add(projectid: string, cid: string, written: WrittenArtifact, before?: VersionName): StoredArtifact {
    const { database } = this.service;
    return database.transaction(() => {
      const known = database.get<Pick<Row, 'site' | 'isPrototype'>>(
        'SELECT site, isPrototype FROM artifactVersions WHERE projectid = ? AND cid = ?',
        projectid,
        cid,
      );
      if (known && Boolean(known.isPrototype) !== written.isPrototype) throw new Refusal('Something else has this name already.');
      // Copies of a project have the same ids, and go on counting from here.
      const last = database.get<VersionName>('SELECT max(rev) AS rev, max(dataRev) AS dataRev FROM artifactVersions WHERE cid = ?', cid);
      const old = before && this.version(projectid, cid, before);
      const rev = old?.page === written.page ? old.rev : (last?.rev ?? 0) + 1;
      const dataRev = written.data === '' ? 0 : old?.data === written.data ? old.dataRev : (last?.dataRev ?? 0) + 1;
      this.insert(projectid, { ...written, cid, token: createSecret(), site: known?.site ?? createSecret(), rev, dataRev }, old);
      // It may have been there before, under the token that its tiles have.
      return this.version(projectid, cid, { rev, dataRev }) as StoredArtifact;
    });
  }

  /** What the AI has made this version of. */
  previous(projectid: string, cid: string, name: VersionName): StoredArtifact | undefined {
    const sql = `SELECT beforeRev AS rev, beforeDataRev AS dataRev FROM artifactVersions
      WHERE projectid = ? AND cid = ? AND rev = ? AND dataRev = ? AND beforeRev IS NOT NULL`;
    const before = this.service.database.get<VersionName>(sql, projectid, cid, name.rev, name.dataRev);
    return before && this.version(projectid, cid, before);
  }

  /** One at a time changes an application. Answers undefined while somebody else has it changed. */
  async change<Result>(cid: string, work: () => Promise<Result>): Promise<Result | undefined> {
    if (this.busy.has(cid)) return undefined;
    this.busy.add(cid);
    try {
      return await work();
    } finally {
      this.busy.delete(cid);
    }
  }

  copy(from: string, to: string): void {
    this.service.database.copyRows('artifactVersions', from, to);
  }

  private insert(projectid: string, version: StoredArtifact, before?: VersionName): void {
    this.service.database.run(
      `INSERT INTO artifactVersions (projectid, cid, token, site, rev, dataRev, page, data, title, width, height, uses3d, isPrototype,
          beforeRev, beforeDataRev)
        VALUES ($projectid, $cid, $token, $site, $rev, $dataRev, $page, $data, $title, $width, $height, $uses3d, $isPrototype,
          $beforeRev, $beforeDataRev)
        ON CONFLICT DO NOTHING`,
      {
        ...version,
        projectid,
        site: version.site ?? version.token,
        uses3d: Number(version.uses3d),
        isPrototype: Number(version.isPrototype),
        beforeRev: before?.rev ?? null,
        beforeDataRev: before?.dataRev ?? null,
      },
    );
  }

  private find(where: string, values: Readonly<Record<string, string | number>>): StoredArtifact | undefined {
    const row = this.service.database.get<Row>(`SELECT * FROM artifactVersions WHERE ${where} LIMIT 1`, values);
    return row && toArtifact(row);
  }
}

const toArtifact = (row: Row): StoredArtifact => ({ ...row, uses3d: Boolean(row.uses3d), isPrototype: Boolean(row.isPrototype) });
