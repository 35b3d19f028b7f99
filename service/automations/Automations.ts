/*
 * Keeps the automations of users as rows: the settings as JSON in one column, and beside it
 * whether the automation is on, why it was paused and when it comes next. Saving and turning on
 * share the same check of the settings, then the next time is worked out from a row that is read
 * anew. Turning off and pausing also drop what Runs holds for the automation. Rows are looked up
 * by id together with username, so whoever changes one by id alone has to have found it that way
 * first.
 */
import { randomUUID } from 'node:crypto';
import type { KeptAutomation } from '#contract/automations/calls.ts';
import type { Catalogue } from '#contract/automations/catalogue.ts';
import { longest } from '#contract/automations/limits.ts';
import { placeFits } from '#contract/automations/places.ts';
import { quazelEvents } from '#contract/automations/quazel-events.ts';
import type { Automation, SavedAutomation } from '#contract/automations/record.ts';
import { goneWatch, missingThenField, missingWatch } from '#contract/automations/saving.ts';
import { sentence } from '#contract/automations/sentence.ts';
import { contentTypes, madeTypeOf, placeable } from '#contract/automations/types.ts';
import { cutBetweenWords, withCapitalFirst } from '#contract/automations/words.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { Apps } from './apps.ts';
import { nextTime } from './next-time.ts';
import { ownerOf } from './owner.ts';
import { checkPlace, placeWithTitles } from './places.ts';
import { Runs } from './Runs.ts';
import { Templates } from './Templates.ts';

export interface AutomationRow {
  readonly id: string;
  readonly username: string;
  /** JSON. */
  readonly record: string;
  /**
   * 1 while it is on, otherwise 0. Saving leaves it as it is.
   */
  readonly active: number;
  /**
   * Set by a pause and cleared by the next toggle in either direction. Saving keeps it, and goOn
   * reads it to see what the automation waits for.
   */
  readonly pausedReason: string | null;
  /** When it comes next. */
  readonly next: number | null;
}

/** The most automations that a user can have. */
const most = 200;

/** Somebody has deleted it, or it is another user's. */
class GoneRefusal extends Refusal {
  readonly isGone = true;

  constructor() {
    super('That automation was deleted, or it is not yours.', 404);
  }
}

/** What the users have made. Each belongs to its owner alone, and works with the owner's rights. */
export class Automations {
  constructor(private readonly service: Service) {}

  /** All that an automation can use. */
  get catalogue(): Catalogue {
    const { list: apps } = this.service.use(Apps);
    return { apps, types: contentTypes, placeable, quazelEvents, templateIndex: { fits: this.service.use(Templates).fits } };
  }

  list({ username }: UserRow): KeptAutomation[] {
    // Newest first. Saving updates a row in place and keeps its rowid, so an edited automation
    // does not move in the list.
    const rows = this.service.database.all<AutomationRow>('SELECT * FROM automations WHERE username = ? ORDER BY rowid DESC', username);
    return rows.map((row) => this.toRecord(row));
  }

  /** Where the results of the user's automations go, or of one of them. */
  placesOf({ username }: UserRow, id: string | null = null): SavedAutomation['in'][] {
    // With null for the id, coalesce compares each id with itself, so all rows of the user match.
    // An id of another user gives an empty list, not a refusal.
    const sql = 'SELECT record FROM automations WHERE username = ? AND id = coalesce(?, id)';
    return this.service.database.all<AutomationRow>(sql, username, id).map((row) => readRecord(row).in);
  }

  find({ username }: UserRow, id: string): AutomationRow {
    const row = this.service.database.get<AutomationRow>('SELECT * FROM automations WHERE id = ? AND username = ?', id, username);
    if (!row) throw new GoneRefusal();
    return row;
  }

  save(user: UserRow, given: SavedAutomation): KeptAutomation {
    const { database } = this.service;
    this.check(user, given);
    const before = given.id ? this.find(user, given.id) : undefined;
    // A name that comes back just as it was made does not count as written by the user. If the
    // kept madeName is "Notes, every Monday" and the same text is given, the name is made again
    // from the changed parts; "My notes" would stay as it is. An empty name is always made.
    const isNamed = given.name !== '' && given.name !== (before && readRecord(before).madeName);
    const madeName = isNamed ? undefined : this.nameOf(user, given);
    const record = { ...given, name: madeName ?? given.name, madeName };
    // One that is off may be saved without its thing to watch, as toggle asks for it later. One
    // that is on has no such later check.
    if (before?.active) this.checkWatch(given);
    const id = before?.id ?? randomUUID();
    database.transaction(() => {
      // Counted in the same transaction as the insert. With 199 the new one still fits, with 200
      // it is refused; changing one that exists is never held back by the limit.
      if (!before && this.count(user) >= most) throw new Refusal(`You have ${most} automations. Delete one first.`);
      database.run(
        `INSERT INTO automations (id, username, record, active, createDate) VALUES ($id, $username, $record, 0, $now)
         ON CONFLICT DO UPDATE SET record = excluded.record`,
        { id, username: user.username, record: JSON.stringify({ ...record, id }), now: Date.now() },
      );
      // The schedule may have changed, so the row is read again for its new record.
      this.plan(this.find(user, id));
    });
    // Only after the transaction, as goOn can turn the automation on and a refusal there must not
    // undo the saving.
    return (before && this.goOn(user, before)) ?? this.toRecord(this.find(user, id));
  }

  /** One that waits for another thing to watch has it now. */
  private goOn(user: UserRow, before: AutomationRow): KeptAutomation | undefined {
    const { id, pausedReason } = before;
    const reason = pausedReason ?? '';
    const gone = goneWatch({ when: readRecord(before).when, pausedReason: reason });
    const { when } = readRecord(this.find(user, id));
    // Stays paused if no watched thing had gone, or if the new record still watches that same one.
    if (!gone || (when.kind === 'app' && when.watch?.id === gone.id)) return undefined;
    try {
      return this.toggle(user, id, true);
    } catch (error) {
      // The changes are saved already, so a refusal only means that the automation stays off.
      if (error instanceof Refusal) return undefined;
      throw error;
    }
  }

  /** Turns an automation on or off. Turning it on forgets why it was paused, as its owner has mended that. */
  toggle(user: UserRow, id: string, isOn: boolean): KeptAutomation {
    // This refuses an id that is not the user's, so the statements below can go by id alone.
    const record = readRecord(this.find(user, id));
    if (isOn) {
      // All checks come before the update: a refusal leaves the row and its reason for the pause
      // untouched.
      this.check(user, record);
      this.checkWatch(record);
      this.checkApps(user, record);
    }
    this.service.database.run('UPDATE automations SET active = ?, pausedReason = NULL WHERE id = ?', Number(isOn), id);
    if (!isOn) {
      this.service.use(Runs).drop(id);
      // What happens while its owner wants nothing of it starts nothing later.
      this.service.database.run('DELETE FROM automationWatches WHERE automation = ?', id);
    }
    // Has to see the new value of active: turned off, the next time becomes null.
    this.plan(this.find(user, id));
    return this.toRecord(this.find(user, id));
  }

  /** Turns it off until its owner has mended the reason. */
  pause(id: string, reason: string): void {
    // Clears the next time itself, without plan. Unlike toggle, it leaves the rows of
    // automationWatches.
    this.service.database.run('UPDATE automations SET active = 0, next = NULL, pausedReason = ? WHERE id = ?', reason, id);
    this.service.use(Runs).drop(id);
  }

  /** The copy is off. */
  duplicate(user: UserRow, id: string): KeptAutomation {
    const { madeName: _, ...record } = readRecord(this.find(user, id));
    // The 5 characters kept free are those of " copy". Without an id, save makes a new row that is
    // off, with the same checks and limit. The name counts as written, so it no longer follows the
    // parts.
    return this.save(user, { ...record, id: null, name: `${cutBetweenWords(record.name, longest.name - 5)} copy` });
  }

  delete(user: UserRow, id: string): void {
    this.service.database.run('DELETE FROM automations WHERE id = ?', this.find(user, id).id);
  }

  /** Notes when it comes next. */
  plan(row: AutomationRow, after = Date.now()): void {
    const { when, timezone } = readRecord(row);
    // Null for one that is off or that starts by something other than a schedule. The row must be
    // fresh, since active and the record are taken from it.
    const next = row.active && when.kind === 'schedule' ? nextTime(when, timezone, after) : undefined;
    this.service.database.run('UPDATE automations SET next = ? WHERE id = ?', next ?? null, row.id);
  }

  toRecord(row: AutomationRow): KeptAutomation {
    // The made name stays inside: callers see only the name, and save compares it with the kept
    // one.
    const { in: place, madeName: _, ...record } = readRecord(row);
    return {
      ...record,
      id: row.id,
      active: row.active === 1,
      in: placeWithTitles(this.service, ownerOf(this.service, row), place),
      runs: this.service.use(Runs).list(row.id, '', 10),
      ...(row.pausedReason && { pausedReason: row.pausedReason }),
      ...(row.next && { nextRun: new Date(row.next).toISOString() }),
    };
  }

  /** Refuses what could not run. Its owner may have lost the place since it was picked. */
  check(user: UserRow, record: SavedAutomation): void {
    const { catalogue } = this;
    const automation: Automation = record;
    if (!madeTypeOf(record.make.type)) throw new Refusal('Pick what the automation makes.');
    const { when } = record;
    if (when.kind === 'quazel' && !quazelEvents.some(({ id }) => id === when.event)) throw new Refusal('Pick when the automation runs.');
    if (!placeFits(automation, record.in, catalogue)) throw new Refusal('Pick where the result goes.');
    const field = missingThenField(automation, catalogue);
    if (field) throw new Refusal(`Add ${field.label.toLowerCase()} for the last step.`);
    checkPlace(ownerOf(this.service, user), record.in);
  }

  /** Refuses an event without the thing to watch: the automation would never run. */
  private checkWatch(record: SavedAutomation): void {
    const missing = missingWatch(record, this.catalogue);
    if (missing) throw new Refusal(missing);
  }

  /** Refuses with the first app that its owner is not signed in to. */
  checkApps(user: UserRow, { sourceApp, then }: Pick<SavedAutomation, 'sourceApp' | 'then'>): void {
    // The source comes before the last step, so with both apps unconnected the refusal names the
    // source. Steps without an app are skipped.
    for (const id of [sourceApp, then?.app]) {
      if (!id) continue;
      const connector = this.service.use(Apps).connectors.get(id);
      if (!connector) throw new Refusal('This app is no longer there. Pick another one.');
      if (!connector.isConnected(user)) throw new ConnectRefusal(id, connector.app.name);
    }
  }

  private count({ username }: UserRow): number {
    const sql = 'SELECT count(*) AS count FROM automations WHERE username = ?';
    return this.service.database.get<{ count: number }>(sql, username)?.count ?? 0;
  }

  private nameOf(user: UserRow, record: SavedAutomation): string {
    const place = placeWithTitles(this.service, ownerOf(this.service, user), record.in);
    const { make, place: where, when } = sentence({ ...record, in: place }, this.catalogue);
    // The title that the user gave comes first, then what is made, then where it goes.
    const start = record.make.title.trim() || make || where;
    // Only the opening word loses its capital, as it now follows a comma: the title "Notes" with
    // "Every Monday" gives "Notes, every Monday".
    const name = `${start}, ${when.replace(/^When /, 'when ').replace(/^(Every|On) /, (word) => word.toLowerCase())}`;
    return cutBetweenWords(withCapitalFirst(name), longest.name);
  }
}

/**
 * Carries the id of the app beside the message, so that a receiver need not read it out of the
 * words.
 */
class ConnectRefusal extends Refusal {
  constructor(
    readonly needsConnect: string,
    name: string,
  ) {
    super(`Connect ${name}. Then turn the automation on.`);
  }
}

interface KeptRecord extends SavedAutomation {
  /** The name, where nobody has written one: it follows the parts. */
  readonly madeName?: string;
}

/**
 * Needs no more than the record column, so the short query of placesOf will do.
 */
export const readRecord = ({ record }: Pick<AutomationRow, 'record'>): KeptRecord => JSON.parse(record);
