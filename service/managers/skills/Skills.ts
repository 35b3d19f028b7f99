import { randomUUID } from 'node:crypto';
import type { GivenSkill, SkillListing } from '#contract/managers/QZ_WireframeStoreManager.ts';
import type { SkillRecord } from '#contract/records/SkillRecord.ts';
import { anything, type SkillSettings, skillCategories } from '#contract/skills.ts';
import type { Caller } from '../../base/Caller.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { isStaff } from '../packs/Store.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { outputTypes } from './output-types.ts';
import { skillIconPath } from './skill-icon-path.ts';
import { startingSkills } from './starting.ts';

interface Row extends Pick<SkillRecord, 'id' | 'name' | 'description' | 'category' | 'outputType' | 'titleIcon' | 'tags' | 'downloads'> {
  config: string;
  /** Null for what the library starts with, and where the account is gone. */
  creator: string | null;
  company: string | null;
  approved: number;
  isOffered: number;
  createDate: number;
}

const columns =
  'id, name, description, category, outputType, titleIcon, tags, downloads, creator, company, approved, isOffered, createDate, config';

/** The library of skills. A team has its own; what staff have approved is there for everybody. */
export class Skills {
  /** What staff have changed or removed stays so. */
  constructor(private readonly service: Service) {
    const { database } = service;
    database.transaction(() => {
      for (const { id, name, description, outputType, icon, tags, systemPrompt, placeholderText } of startingSkills) {
        if (!database.run('INSERT OR IGNORE INTO stockedItems (id) VALUES (?)', id)) continue;
        database.save('skills', columns, {
          id,
          name,
          description,
          outputType,
          tags,
          category: categoryOf(outputType),
          titleIcon: icon,
          config: JSON.stringify({ text: name, systemPrompt, placeholderText, outputType } satisfies SkillSettings),
          creator: null,
          company: null,
          approved: 1,
          isOffered: 1,
          downloads: 0,
          createDate: Date.now(),
        } satisfies Row);
      }
    });
  }

  /** Nothing for one that the user may not see. */
  find(user: UserRow, id: string): Row | undefined {
    const row = this.service.database.get<Row>(`SELECT ${columns} FROM skills WHERE id = ?`, id);
    return row && this.maySee(user, row) ? row : undefined;
  }

  /** The newest first; in the public library, those that are used most. */
  list(user: UserRow, { tab, category, outputTypes: keys, searchText }: SkillListing, start: number, count: number): SkillRecord[] {
    const { database } = this.service;
    const teams = this.service.use(TeamMembers).teamsOf(user);
    const isIn = {
      public: '(approved OR (isOffered AND $isStaff))',
      team: 'company IN (SELECT value FROM json_each($teams))',
      mine: 'creator = $username',
    }[tab];
    const rows = database.all<Row>(
      `SELECT ${columns} FROM skills
       WHERE ${isIn}
         AND ($category = '' OR category = $category)
         AND ($keys = '[]' OR outputType IN (SELECT value FROM json_each($keys)))
         AND hasWords(name || ' ' || description || ' ' || tags, $searchText)
       ORDER BY ${tab === 'public' ? 'approved, downloads DESC, rowid' : 'createDate DESC, rowid DESC'} LIMIT $count OFFSET $start`,
      {
        start,
        count,
        searchText,
        category: searchText ? '' : category,
        keys: JSON.stringify(keys),
        username: user.username,
        teams: JSON.stringify(teams),
        isStaff: Number(isStaff(user)),
      },
    );
    return rows.map((row) => ({ ...this.describe(user, row), configJson: '' }));
  }

  describe(user: UserRow, { config, creator, company, approved, isOffered, createDate, titleIcon, ...row }: Row): SkillRecord {
    const author = creator ? this.service.accounts.find(creator) : undefined;
    const isKnown =
      this.isOwn(user, creator) || isStaff(user) || (company !== null && this.service.use(TeamMembers).isInTeam(user, company));
    return {
      ...row,
      configJson: config,
      approved: Boolean(approved),
      isOffered: Boolean(isOffered),
      createDate: new Date(createDate),
      submitter: (isKnown && author?.username) || '',
      clientId: (isKnown && company) || '',
      submitterName: author ? `${author.firstName} ${author.lastName}`.trim() : company ? '' : 'Quazel',
      titleIcon: titleIcon && `${this.service.url}files/${titleIcon}`,
    };
  }

  /** Answers the skill as it is kept. What has been approved waits for its review again once its author changes it. */
  save({ user }: Caller, given: GivenSkill, projectId: string | null | undefined): SkillRecord {
    const found = given.id === undefined ? undefined : this.find(user, given.id);
    if (given.id !== undefined && !found) throw new Refusal('This skill is no longer available', 404);
    if (found && !this.mayChange(user, found)) throw new Refusal(notYours);
    const before = found && this.partOf(user, found);
    const { name, description, tags, configJson: config, category } = given;
    const { outputType = anything } = JSON.parse(config) as SkillSettings;
    const row: Row = {
      id: randomUUID(),
      creator: user.username,
      company: this.service.use(TeamMembers).teamIn(user, projectId ?? ''),
      downloads: 0,
      createDate: Date.now(),
      ...before,
      name,
      description,
      tags,
      config,
      outputType: outputType || anything,
      titleIcon: skillIconPath(given.titleIcon),
      category: category in skillCategories ? category : categoryOf(outputType),
      isOffered: Number(given.isOffered),
      approved: Number(isStaff(user) && given.isOffered && given.approved),
    };
    this.service.database.save('skills', columns, row);
    return this.describe(user, row);
  }

  /** False where there is none. */
  remove(user: UserRow, id: string): boolean {
    const row = this.find(user, id);
    if (row && !this.mayChange(user, row)) throw new Refusal(notYours);
    return row !== undefined && this.service.database.run('DELETE FROM skills WHERE id = ?', this.partOf(user, row).id) > 0;
  }

  countUse(user: UserRow, id: string): void {
    const row = this.find(user, id);
    if (row && !this.isOwn(user, row.creator)) this.service.database.run('UPDATE skills SET downloads = downloads + 1 WHERE id = ?', id);
  }

  private isOwn({ username }: UserRow, creator: string | null): boolean {
    return creator?.toLowerCase() === username.toLowerCase();
  }

  private maySee(user: UserRow, { approved, isOffered, creator, company }: Row): boolean {
    if (approved || this.isOwn(user, creator) || (isOffered && isStaff(user))) return true;
    return company !== null && this.service.use(TeamMembers).isInTeam(user, company);
  }

  /** Its author may, whoever looks after it in its team, and staff if it is public or is to be. */
  private mayChange(user: UserRow, { approved, isOffered, creator, company }: Row): boolean {
    if (this.isOwn(user, creator) || (isStaff(user) && (approved || isOffered))) return true;
    return company !== null && this.service.use(TeamMembers).looksAfter(user, { creator, company });
  }

  /**
   * What this user changes of a skill. Once its author has left the team, each has their own: the author keeps the words under another id, and
   * neither side reads or follows what the other writes from then on.
   */
  private partOf(user: UserRow, row: Row): Row {
    const { creator, company } = row;
    const { accounts, database } = this.service;
    const team = this.service.use(TeamMembers);
    const author = creator ? accounts.find(creator) : undefined;
    if (!author || !company || author.company === company || team.isInTeam(author, company)) return row;
    const isAuthor = this.isOwn(user, creator);
    // Staff look after what everybody has, and its author shows there.
    if (!isAuthor && !team.isInTeam(user, company)) return row;
    const ofAuthor = { ...row, id: randomUUID(), company: author.company, approved: 0, isOffered: 0 };
    const ofTeam = { ...row, creator: null };
    for (const part of [ofTeam, ofAuthor]) database.save('skills', columns, part);
    return isAuthor ? ofAuthor : ofTeam;
  }
}

const notYours = 'Only its author may change this skill.';

const categoryOf = (outputType = anything): string => outputTypes()[outputType]?.category ?? 'general';
