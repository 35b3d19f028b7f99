/*
 * Keeps team templates as rows in the database, with a folder of files for each. `find` is the
 * gate: `remove` and `load` go through it before they touch a row, while `list` limits its query
 * to the user's teams. `add` does not check membership itself, so its caller must pass a company
 * that the user belongs to. A saved template has its own copies of the assets, and `load` hands
 * them on to a project.
 */
import { randomUUID } from 'node:crypto';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import { boardMode } from '#contract/store.ts';
import type { TeamFields, TeamTemplateRow } from '#contract/team-templates.ts';
import type { Caller } from '../../base/Caller.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { copyAssets, findAssets, loadSaved } from '../packs/assets.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';

interface Row {
  id: string;
  company: string;
  name: string;
  type: string;
  creator: string | null;
  createDate: number;
}

/**
 * Holds the preview and the copied assets of one template. `remove` deletes it whole, so nothing
 * that must outlive the template belongs in it.
 */
export const teamTemplateFolder = (id: string): string => `app/lattico/store/team/${id}`;

/**
 * The order counts: `add` puts `data` and `assets` after these and gives its values by position.
 */
const columns = 'id, company, name, type, creator, createDate';

/** The boards that a team keeps for itself. Its members are those who share its packs; the staff of the store never see them. */
export class TeamTemplates {
  constructor(private readonly service: Service) {}

  /** Nothing for somebody who is not in its team. */
  find(user: UserRow, id: string): Row | undefined {
    const row = this.service.database.get<Row>(`SELECT ${columns} FROM teamTemplates WHERE id = ?`, id);
    // An unknown id and a template of another team both give undefined, so a caller can't tell
    // them apart.
    return row && this.service.use(TeamMembers).isInTeam(user, row.company) ? row : undefined;
  }

  /** Lists the templates of all teams that the user is in, the newest first. */
  list(user: UserRow, { q, offset, limit }: Required<TeamFields<'list'>>): TeamTemplateRow[] {
    const { database, url, accounts } = this.service;
    // The teams go in as one JSON array, because a placeholder holds a single value. For a user
    // without teams it is empty and matches no row.
    const rows = database.all<Row>(
      `SELECT ${columns} FROM teamTemplates
       WHERE company IN (SELECT value FROM json_each($teams))
         AND hasWords(name, $q)
       ORDER BY teamTemplates.rowid DESC LIMIT $limit OFFSET $offset`,
      {
        teams: JSON.stringify(this.service.use(TeamMembers).teamsOf(user)),
        q,
        limit,
        offset,
      },
    );
    return rows.map(({ id, name, type, creator, createDate }) => {
      // `creator` is null once that account is deleted. The author is then blank and `mine` is
      // false.
      const maker = creator ? accounts.find(creator) : undefined;
      const picture = `${url}files/${teamTemplateFolder(id)}/preview`;
      return {
        id,
        name,
        type,
        itemType: 'template',
        modeType: boardMode,
        thumbnailURL: picture,
        imageURL: picture,
        author: maker ? `${maker.firstName} ${maker.lastName}`.trim() : '',
        mine: maker?.username === user.username,
        createDate: new Date(createDate).toISOString(),
      };
    });
  }

  /** Saves a template with copies of its pictures, files and fonts. Answers its id. */
  async add(caller: Caller, company: string, { name, category, data, picture }: TeamFields<'save'>): Promise<string> {
    const { service } = this;
    // Checked before anything is written. The text must begin with the library element and have a
    // component somewhere after it, so an empty library is refused.
    if (!/^<library[\s>].*<component\s/s.test(data)) throw new Refusal('A template needs components.');
    const id = randomUUID();
    // The preview comes first, so an unreadable picture stops the save before assets are copied.
    // The row comes last: nobody can list the template until its files are there.
    await service.files.save(`${teamTemplateFolder(id)}/preview`, 'image/webp', await toPreview(caller.user, picture));
    const assets = copyAssets(service, findAssets(caller, data), teamTemplateFolder(id));
    service.database.run(
      `INSERT INTO teamTemplates (${columns}, data, assets) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      company,
      name,
      category,
      caller.user.username,
      Date.now(),
      data,
      JSON.stringify(assets),
    );
    return id;
  }

  remove(user: UserRow, id: string): void {
    // Any member of the team may remove a template, not only its creator.
    if (!this.find(user, id)) throw new Refusal('Your team no longer has this template.', 404);
    this.service.database.run('DELETE FROM teamTemplates WHERE id = ?', id);
    this.service.files.deleteFolder(teamTemplateFolder(id));
  }

  /** The components of a template; the project gets the files that they need. */
  async load(caller: Caller, id: string, projectId: string | null | undefined): Promise<DBComponentRecord | null> {
    const sql = 'SELECT name, data, assets FROM teamTemplates WHERE id = ?';
    // The row is read only after `find` has let the user through; otherwise the answer is null.
    const kept = this.find(caller.user, id) && this.service.database.get<{ name: string; data: string; assets: string }>(sql, id);
    return kept ? loadSaved(caller, { id, ...kept }, projectId) : null;
  }
}

async function toPreview(user: UserRow, base64: string): Promise<Buffer> {
  try {
    // A picture of 2560 by 1000 becomes 1280 by 500, and a smaller one keeps its size. Decoding
    // happens only in `toBuffer`, so the promise must be awaited inside the `try` for its failure
    // to become a refusal.
    const picture = sharp(Buffer.from(base64, 'base64')).resize(1280, 800, { fit: 'inside', withoutEnlargement: true });
    return await withPicture(user, () => picture.webp().toBuffer());
  } catch {
    throw new Refusal('The picture of the template cannot be read.');
  }
}
