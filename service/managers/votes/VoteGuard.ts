import { setImmediate as letOthersIn } from 'node:timers/promises';
import { limitFor } from '#contract/powerups/boardtable/votes.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { isOwnedBy, ownersOwn, readTally, type Tally, type TallyRules, tallyRules, voterId, votesOf } from '#contract/rooms/tally.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { Beside } from '../../base/Beside.ts';
import { Later, Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { StoredText } from '../../store/searched.ts';
import {
  type Ballot,
  ballotsAddedBy,
  ballotsAfter,
  changedBallot,
  isPropertyChange,
  mayHoldBallots,
  type PropertyChange,
  readBallots,
  readBallotsInPieces,
  tallyOf,
  textAfter,
} from './ballots.ts';

export const notAsOthers = 'You can only vote as yourself.';
const onlyOwner = 'Only the owner can change this vote.';

const guarded = new Set([...ownersOwn, ...Object.values(tallyRules).flatMap(({ name, list = name }: TallyRules) => [name, list])]);

/** What is remembered: pages, and characters of their texts. */
const [mostPages, mostRemembered] = [8, 2 ** 26];
/** Of one page: what is saved now, and what was before. */
const mostOfPage = 2;

/** How many widgets of a page are checked before others have their turn. */
const atOnce = 200;

/** The page on which somebody does something, and their name. */
interface Place {
  readonly project: ProjectRecord;
  readonly pageid: string;
  readonly username: string;
}

type PagePlace = Pick<Place, 'project' | 'pageid'>;

/** What the service remembers of a widget, also while it is deleted. */
interface History {
  readonly owner: string;
  /** Every vote that it has ever held, by `nameOf`. An undo may bring these back. */
  readonly votes: Set<string>;
  readonly isStored: boolean;
}

interface BallotRow {
  readonly cid: string;
  readonly owner: string;
  readonly votes: string;
}

/** The votes in a text of a page. They are parts of it, and hold it in memory. */
interface Reading {
  readonly page: string;
  readonly text: string;
  readonly ballots: readonly Ballot[];
}

/** What a page holds before a change of it: read once, and only if it is needed. */
type Standing = () => ReadonlyMap<string, Ballot>;

/** What stands between two places of a text instead. */
export type Mend = readonly [start: number, end: number, element: string];

/** Holds polls and other votes to their rules, whatever a window sends. One that is new to a page is a copy, and is taken as it comes. */
export class VoteGuard {
  /** What was read last, by its text. */
  private readonly lastRead = new Map<string, Reading>();
  private readonly underWay = new Map<string, Promise<{ readonly ballots: readonly Ballot[] }>>();

  constructor(private readonly service: Service) {}

  /** Refuses the change, or notes its votes. An act gets its true whole text, which versions that know no acts believe. */
  check(place: Place, change: Change): void {
    const standing = this.standing(place);
    for (const ballot of ballotsAddedBy(change).filter(isOfPeople))
      this.admit(place, ballot, tallyOf(ballot), this.historyOf(place, ballot, standing));
    if (!isPropertyChange(change) || !guarded.has(change.propName)) return;
    const act = change.type === 'propSingle' ? change.act : undefined;
    // The rest of a table is its editors' own.
    if (change.propName === tallyRules.QZ_BoardTable_ID.name && !act) return;
    const ballot = changedBallot(change, standing());
    if (!ballot) return;
    if (ballot.rules.isTable) {
      this.checkCell(ballot, change);
      return;
    }
    const options = ballot.properties.get(ballot.rules.list ?? '') ?? '';
    if (act && 'among' in act && act.among !== options) throw new Refusal('The options have changed meanwhile. Try again');
    const history = this.historyOf(place, ballot, standing);
    const isOwner = isOwnedBy(history.owner, place.username);
    const text = textAfter(ballot, change);
    if (change.propName !== ballot.rules.name) {
      if (isOwner || !ownersOwn.includes(change.propName)) return;
      if (text !== ballot.properties.get(change.propName)) throw new Refusal(onlyOwner);
      // Windows take a patch before the text beside it.
      if (change.type === 'propSingle') Object.assign(change, { patch: undefined });
      return;
    }
    const after = readTally(text, ballot.rules);
    checkCount(place, ballot, change, after, isOwner);
    this.admit(place, ballot, after, history);
    if (change.type === 'propSingle') Object.assign(change, { propValue: text, patch: undefined });
  }

  /** A table counts the votes of each field. */
  private checkCell(ballot: Ballot, change: PropertyChange): void {
    const act = change.type === 'propSingle' ? change.act : undefined;
    const before = ballot.properties.get(change.propName) ?? '';
    const limit = act?.type === 'vote' && limitFor(before, act);
    if (limit) throw new Refusal(`You have used all ${limit} of your votes in this column`);
    Object.assign(change, { propValue: textAfter(ballot, change), patch: undefined });
  }

  /** The text of a page without votes that nobody gave. To refuse it would cost the rest of its work. */
  async withoutForged(place: Place, xml: string): Promise<string> {
    let [text, done] = ['', 0];
    for (const [start, end, element] of await this.mendsFor(place, await this.readAhead(place, { data: xml }))) {
      text += xml.slice(done, start) + element;
      done = end;
    }
    return text + xml.slice(done);
  }

  /**
   * What takes the place of votes that nobody gave, in a text with these ballots. A large one takes a while, in which others are served, and
   * may vote or save it too: what one part holds is checked and noted in one go.
   */
  async mendsFor(place: Place, all: readonly Ballot[]): Promise<Mend[]> {
    const [ballots, standing] = [all.filter(isOfPeople), this.standing(place)];
    const mends: Mend[] = [];
    let isStoredRead = false;
    for (let at = 0; at < ballots.length; at += atOnce) {
      if (at > 0) await letOthersIn();
      const some = ballots.slice(at, at + atOnce);
      let rows = this.rowsOf(place, some);
      if (!isStoredRead && rows.length < some.length) {
        isStoredRead = true;
        await this.readAhead(place, this.storedText(place));
        rows = this.rowsOf(place, some);
      }
      mends.push(...this.service.database.transaction(() => this.mendsOf(place, some, rows, standing)));
    }
    return mends.sort(([one], [other]) => one - other);
  }

  private mendsOf(place: Place, ballots: readonly Ballot[], rows: readonly BallotRow[], standing: Standing): Mend[] {
    const rowOf = new Map(rows.map((row) => [row.cid, row]));
    return ballots.flatMap((ballot) => {
      const [history, tally] = [historyIn(rowOf.get(ballot.cid), ballot, standing), tallyOf(ballot)];
      const isTrue = trueVotes(place, ballot, history);
      if (votesOf(tally).every(([key, voter]) => isTrue(key, voterId(voter)))) {
        this.note(place, ballot, tally, history);
        return [];
      }
      const kept = new Map([...tally].map(([key, voters]) => [key, voters.filter((voter) => isTrue(key, voterId(voter)))]));
      this.note(place, ballot, kept, history);
      const element = writeProperty(ballot.rules.name, JSON.stringify(Object.fromEntries(kept)));
      return ballot.spans.map((span): Mend => [...span, element]);
    });
  }

  private admit(place: Place, ballot: Ballot, tally: Tally, history: History): void {
    const isTrue = trueVotes(place, ballot, history);
    if (!votesOf(tally).every(([key, voter]) => isTrue(key, voterId(voter)))) throw new Refusal(notAsOthers);
    this.note(place, ballot, tally, history);
  }

  private standing(place: Place): Standing {
    const { project, pageid } = place;
    let found: ReadonlyMap<string, Ballot> | undefined;
    return () => {
      found ??= ballotsAfter(this.read(place, this.storedText(place)), this.service.edits.unsaved(project.id, pageid).edits);
      return found;
    };
  }

  private storedText({ project, pageid }: Place): StoredText {
    return this.service.pages.find(project, pageid) ?? { data: '' };
  }

  /** A large page takes a while, in which others are served. */
  async readAhead(place: PagePlace, { data, compressedData }: StoredText): Promise<readonly Ballot[]> {
    const known = this.lastRead.get(compressedData ?? data)?.ballots;
    if (compressedData) return this.remember(place, compressedData, known ?? (await this.readPacked(compressedData)));
    const ballots = known ?? (await readBallotsInPieces(data));
    return ballots.length > 0 ? this.remember(place, data, ballots) : ballots;
  }

  /** Whoever asks meanwhile waits for the same answer. */
  private readPacked(compressedData: string): Promise<readonly Ballot[]> {
    const reading = this.underWay.get(compressedData) ?? this.service.use(Beside).run('readPackedPage', compressedData);
    this.underWay.set(compressedData, reading);
    return reading.then(({ ballots }) => ballots).finally(() => this.underWay.delete(compressedData));
  }

  /** A page that people vote on is read once, and not for each vote. */
  private read(place: PagePlace, { data, compressedData }: StoredText): readonly Ballot[] {
    const known = this.lastRead.get(compressedData ?? data)?.ballots;
    if (compressedData && !known) {
      this.readAhead(place, { data, compressedData }).catch(() => {});
      throw new Later('This page is so long that its votes are still being read. Your changes are kept in this window until then.');
    }
    return known || mayHoldBallots(data) ? this.remember(place, compressedData ?? data, known ?? readBallots(data)) : [];
  }

  /** What was read of a text, which is packed where it is very long. */
  remember({ project, pageid }: PagePlace, text: string, ballots: readonly Ballot[]): readonly Ballot[] {
    const reading = this.lastRead.get(text) ?? { page: `${project.id} ${pageid}`, text, ballots };
    this.lastRead.delete(text);
    // The same text may have come again: a second copy of it would stay beside the one that the ballots hold.
    this.lastRead.set(reading.text, reading);
    const ofPage = [...this.lastRead.values()].filter(({ page }) => page === reading.page);
    for (const earlier of ofPage.slice(0, -mostOfPage)) this.lastRead.delete(earlier.text);
    let length = [...this.lastRead.keys()].reduce((sum, text) => sum + text.length, 0);
    for (const text of this.lastRead.keys()) {
      if (this.lastRead.size === 1 || (this.lastRead.size <= mostPages && length <= mostRemembered)) break;
      this.lastRead.delete(text);
      length -= text.length;
    }
    return ballots;
  }

  private historyOf(place: Place, ballot: Ballot, standing: Standing): History {
    return historyIn(this.rowsOf(place, [ballot])[0], ballot, standing);
  }

  private rowsOf({ project, pageid }: Place, ballots: readonly Ballot[]): BallotRow[] {
    return this.service.database.all(
      'SELECT cid, owner, votes FROM ballots WHERE projectid = ? AND pageid = ? AND cid IN (SELECT value FROM json_each(?))',
      project.id,
      pageid,
      JSON.stringify(ballots.map(({ cid }) => cid)),
    );
  }

  private note({ project, pageid }: Place, { cid }: Ballot, tally: Tally, { owner, votes, isStored }: History): void {
    const names = namesOf(tally);
    if (isStored && names.every((name) => votes.has(name))) return;
    this.service.database.run(
      'INSERT INTO ballots (projectid, pageid, cid, owner, votes) VALUES (?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET votes = excluded.votes',
      project.id,
      pageid,
      cid,
      owner,
      JSON.stringify([...new Set([...votes, ...names])]),
    );
  }
}

/** The votes that were given so far. They begin with what the page holds of the widget, or else with the widget itself. */
function historyIn(row: BallotRow | undefined, ballot: Ballot, standing: Standing): History {
  if (row) return { owner: row.owner, votes: new Set(JSON.parse(row.votes)), isStored: true };
  const first = standing().get(ballot.cid) ?? ballot;
  return { owner: first.properties.get('ownerUserId') ?? '', votes: new Set(namesOf(tallyOf(first))), isStored: false };
}

/** Whether people alone give the votes. In a table they are a part of the cells, which editors fill as they like. */
const isOfPeople = ({ rules }: Ballot) => !rules.isTable;

const nameOf = (key: string, userId: string) => JSON.stringify([key, userId]);

const namesOf = (tally: Tally) => votesOf(tally).map(([key, voter]) => nameOf(key, voterId(voter)));

/** A vote is the sender's own, or the widget has held it. Where the owner moves options, their votes move along. */
function trueVotes(place: Place, { rules }: Ballot, history: History): (key: string, userId: string) => boolean {
  const movable = new Set(
    rules.list && isOwnedBy(history.owner, place.username) ? [...history.votes].map((name) => JSON.parse(name)[1]) : [],
  );
  return (key, userId) => userId === place.username || movable.has(userId) || history.votes.has(nameOf(key, userId));
}

/** Everybody votes once and only while it is open. The votes of others are taken away by the owner, or go with their idea. */
function checkCount({ username }: Place, ballot: Ballot, change: PropertyChange, after: Tally, isOwner: boolean): void {
  const { rules, properties } = ballot;
  const act = change.type === 'propSingle' ? change.act : undefined;
  const [had, has] = [new Set(namesOf(tallyOf(ballot))), new Set(namesOf(after))];
  const isOfOthers = (name: string) => JSON.parse(name)[1] !== username;
  const differing = [...had, ...has].filter((name) => had.has(name) !== has.has(name));
  const isOfIdea = rules.isMultiple && act?.type === 'recount' && !act.removed;
  const mayRecount = isOwner || isOfIdea;
  if (!mayRecount && differing.some(isOfOthers)) throw new Refusal(differing.every((name) => has.has(name)) ? notAsOthers : onlyOwner);
  const counted = (tally: Tally) => votesOf(tally).map(([key, voter]) => nameOf(rules.isMultiple ? key : '', voterId(voter)));
  const surplus = (tally: Tally) => counted(tally).length - new Set(counted(tally)).size;
  if (surplus(after) > surplus(tallyOf(ballot))) throw new Refusal('Everybody has one vote.');
  if (act?.type !== 'vote' && (mayRecount || differing.length === 0)) return;
  if (properties.get('pollEnded') === 'true') throw new Refusal('This vote has ended');
  if (rules.isStartedByOwner && properties.get('startPoll') !== 'true') throw new Refusal('Voting has not started yet');
}
