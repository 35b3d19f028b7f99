/*
 * Keeps the personas of teams and of the public shelf in one table, where a null company marks the
 * public ones. Reads of a single persona go through find, which checks who may see it, and changes
 * go through change, which also checks who may edit it. Rows hold questions as JSON and icons as
 * paths; describe turns both into what callers get. Saving or removing tells the users concerned
 * to look again, and keywords follow later from a model.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { type PersonaDraft, type PersonaRow, type PersonaShelf, personaCategories, personaGone } from '#contract/personas.ts';
import { skillIconFolders } from '#contract/skills.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import { Requests } from '../../ai/Requests.ts';
import { modelInstructions } from '../../ai/writers.ts';
import type { Caller } from '../../base/Caller.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { Packs } from '../packs/Packs.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { skillIconPath } from '../skills/skill-icon-path.ts';
import { startingPersonas } from './public-shelf.ts';

interface Row extends Omit<PersonaRow, 'starterQuestions' | 'canEdit'> {
  /** As JSON. */
  readonly starterQuestions: string;
  /** Null where the account is gone, and for the public shelf. */
  readonly creator: string | null;
  /** Null for the public shelf. */
  readonly company: string | null;
}

/**
 * Shared by the reads and by write, so a new column has to be added here as well as to Row and the
 * table.
 */
const columns =
  'id, name, description, category, builderRole, systemPrompt, iconUrl, iconStyleGuide, starterQuestions, matchKeywords, usageCount, creator, company';

/**
 * The shape a model's answer must have: 3 to 12 words of 2 to 20 characters each.
 */
const keywords = z.object({ words: z.array(z.string().min(2).max(20)).min(3).max(12) });

/** The personas that can be picked. A team has its own; the public shelf is there for everybody. */
export class PersonaLibrary {
  /** What staff have changed or removed stays so. */
  constructor(private readonly service: Service) {
    const { database } = service;
    database.transaction(() => {
      // The mark in stockedItems outlasts the persona: once persona-games is marked, later starts
      // ignore the insert and skip the write. The transaction keeps mark and persona together,
      // since a mark left alone by a failure would keep that persona out for good.
      for (const { starterQuestions, ...row } of startingPersonas)
        if (database.run('INSERT OR IGNORE INTO stockedItems (id) VALUES (?)', `persona-${row.id}`))
          this.write({ ...row, starterQuestions: JSON.stringify(starterQuestions), usageCount: 0, creator: null, company: null });
    });
  }

  /** Lists personas, those that are used most first. */
  list(
    user: UserRow,
    { shelf, category, search, limit, offset }: { shelf: PersonaShelf; category: string; search: string; limit: number; offset: number },
  ): PersonaRow[] {
    const { database } = this.service;
    const teams = this.service.use(TeamMembers).teamsOf(user);
    // The teams arrive as one JSON list that json_each unfolds, so a user without teams gets an
    // empty team shelf. An empty category or 'all' switches that filter off. The rowid settles
    // equal usage counts, which keeps the order fixed from one page to the next.
    const rows = database.all<Row>(
      `SELECT ${columns} FROM personas
       WHERE ${shelf === 'public' ? 'company IS NULL' : 'company IN (SELECT value FROM json_each($teams))'}
         AND ($category IN ('', 'all') OR category = $category)
         AND hasWords(name || ' ' || builderRole || ' ' || description, $search)
       ORDER BY usageCount DESC, rowid LIMIT $limit OFFSET $offset`,
      {
        category,
        search,
        limit,
        offset,
        teams: JSON.stringify(teams),
      },
    );
    return rows.map((row) => this.describe(user, row));
  }

  /** All of one that is about to be used, which counts. */
  take(user: UserRow, id: string): PersonaRow {
    const row = this.find(user, id);
    // The row was read before this, so the answer still has the count from before this use.
    this.service.database.run('UPDATE personas SET usageCount = usageCount + 1 WHERE id = ?', id);
    return this.describe(user, row);
  }

  /** Saves a persona; without an id a new one, for the team of the project. */
  save(caller: Caller, projectId: string, id: string | undefined, draft: PersonaDraft): PersonaRow {
    const { user } = caller;
    const before = id === undefined ? undefined : this.change(user, id);
    // The order of the spreads matters. An existing row replaces the fresh id, count, creator and
    // team, then the draft replaces what the user wrote, and the last three fields are tidied. A
    // category of 'nonsense' becomes 'general', and the questions 'Which toy?' and ' ' are stored
    // as the first one only.
    const row: Row = {
      id: randomUUID(),
      usageCount: 0,
      matchKeywords: '',
      creator: user.username,
      company: this.service.use(TeamMembers).teamIn(caller.user, projectId),
      ...before,
      ...draft,
      category: Object.hasOwn(personaCategories, draft.category) ? draft.category : 'general',
      iconUrl: skillIconPath(draft.iconUrl),
      starterQuestions: JSON.stringify(draft.starterQuestions.map((question) => question.trim()).filter(Boolean)),
    };
    this.write(row);
    this.tellChange(row);
    // Not awaited, so the save answers at once. A failure is swallowed because the persona is
    // complete without new keywords.
    void this.findKeywords(row).catch(() => {});
    return this.describe(user, row);
  }

  /** Words that people use for what it does, so that their ideas find it. Without a model it is found by its own. */
  private async findKeywords(row: Row): Promise<void> {
    const { id, name, builderRole, description } = row;
    const words = [name, builderRole, description].filter(Boolean).join('\n');
    const request = { ...(await modelInstructions('keywords')), words, signal: AbortSignal.timeout(120_000) };
    const answer = await this.service.use(Requests).model.fill(keywords, request);
    // The model may take up to two minutes, and the persona can change meanwhile. Comparing all
    // three texts drops late words: if Pia has become Pim by then, no row matches.
    this.service.database.run(
      'UPDATE personas SET matchKeywords = ? WHERE id = ? AND name = ? AND builderRole = ? AND description = ?',
      answer.words.join(' '),
      id,
      name,
      builderRole,
      description,
    );
    this.tellChange(row);
  }

  /** Draws an icon in the user's words. Answers its address. */
  async drawIcon(caller: Caller, styleGuide: string, signal: AbortSignal): Promise<string> {
    const words = `A simple square icon that fills its picture, without any text. ${styleGuide}`;
    const { content } = await new Pictures().draw({ words, signal });
    // By default sharp crops to fill the size, so a picture that is not square loses its edges
    // instead of being squeezed.
    const icon = await withPicture(caller.user, () => sharp(content).resize(256, 256).png().toBuffer());
    // The resizing does not watch the signal, so this keeps a cancelled drawing from leaving a
    // file behind.
    signal.throwIfAborted();
    const path = `${skillIconFolders.recipeicon}/${randomUUID()}`;
    await this.service.files.save(path, 'image/png', icon);
    return `${this.service.url}files/${path}`;
  }

  /** Deletes a persona from the library. Boards that have it keep it. */
  remove(user: UserRow, id: string): void {
    // Read before the delete, because the row's company decides who is told.
    const row = this.change(user, id);
    this.service.database.run('DELETE FROM personas WHERE id = ?', id);
    this.tellChange(row);
  }

  /** The windows that may have listed it look again. */
  private tellChange({ company }: Row): void {
    const { database, notices } = this.service;
    // A function, so that all users are read only for a change to the public shelf.
    const all = () => database.all<{ username: string }>('SELECT username FROM users').map(({ username }) => username);
    for (const username of company === null ? all() : this.service.use(TeamMembers).teamOf(company))
      notices.tell(username, () => ({ cmd: 'conceptbuilders_changed', sessionID: '' }));
  }

  /**
   * Creator and company are taken out of the answer and serve only to work out canEdit. An empty
   * icon stays empty instead of becoming an address without a file.
   */
  private describe(user: UserRow, { starterQuestions, creator, company, iconUrl, ...row }: Row): PersonaRow {
    return {
      ...row,
      starterQuestions: JSON.parse(starterQuestions),
      iconUrl: iconUrl && `${this.service.url}files/${iconUrl}`,
      canEdit: this.service.use(Packs).mayChangeEntry(user, { creator, company }),
    };
  }

  private find(user: UserRow, id: string): Row {
    const row = this.service.database.get<Row>(`SELECT ${columns} FROM personas WHERE id = ?`, id);
    // A persona of another team is refused just like one that does not exist, so the answer does
    // not give away that the id is in use.
    const maySee = row && (row.company === null || this.service.use(TeamMembers).isInTeam(user, row.company));
    if (!maySee) throw new Refusal(personaGone, 404);
    return row;
  }

  /**
   * Goes through find first: what the user may not see is refused with 404, and what they see but
   * may not change with 403.
   */
  private change(user: UserRow, id: string): Row {
    const row = this.find(user, id);
    if (!this.service.use(Packs).mayChangeEntry(user, row)) throw new Refusal('Only who has made this Rozuduv Edidori may change it.', 403);
    return row;
  }

  private write(row: Row): void {
    this.service.database.save('personas', columns, row);
  }
}
