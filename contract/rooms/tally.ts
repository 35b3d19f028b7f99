import { countValues, mostValues } from '../plain-data.ts';
import { tableAfterVote } from '../powerups/boardtable/votes.ts';
import type { Act, Voter, Votes } from './acts.ts';

/** The voters for each thing, in the order in which the votes came. */
export type Tally = ReadonlyMap<string, readonly Voter[]>;

/** How a kind keeps its votes. */
export interface TallyRules {
  /** The property that holds them. */
  readonly name: string;
  /** A user may vote for several things. */
  readonly isMultiple?: boolean;
  /** The only keys that there are; they stand in the text also without votes. */
  readonly keys?: readonly string[];
  /** The property with the options: the keys are positions among them. */
  readonly list?: string;
  /** Nobody votes before `startPoll` is set. */
  readonly isStartedByOwner?: boolean;
  /** The votes lie in the cells of a table, which says how many each user may give. */
  readonly isTable?: boolean;
}

/** The kinds that collect votes. Windows and service count alike. */
export const tallyRules = {
  QZ_Poll_ID: { name: 'votesJson', list: 'pollDataJson', isStartedByOwner: true },
  QZ_UpvoteIdeas_ID: { name: 'votesJson', isMultiple: true },
  QZ_SpinningWheel_ID: { name: 'spinsJson', list: 'wheelDataJson' },
  QZ_AllHandsMeeting_ID: { name: 'handsJson', keys: ['up', 'down'], isStartedByOwner: true },
  QZ_BoardTable_ID: { name: 'tableData', isTable: true },
} satisfies Record<string, TallyRules>;

/** The properties that only the owner of such a widget writes. */
export const ownersOwn = ['startPoll', 'pollEnded', 'pollDataJson', 'pollOptions', 'ownerUserId', 'ownerCid'];

export const voterId = (voter: Voter): string => (typeof voter === 'string' ? voter : voter.userId);

/** Whether such a widget is this user's. One without an owner is everybody's. */
export const isOwnedBy = (ownerUserId: string | undefined, userId: string | undefined): boolean => !ownerUserId || ownerUserId === userId;

/** The members of the JSON object in a text; none where it cannot be read. */
export function readObject(text: unknown): Readonly<Record<string, unknown>> {
  try {
    const value = typeof text === 'string' && text !== '' && countValues(text) <= mostValues && JSON.parse(text);
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : {};
  } catch {
    return {};
  }
}

export function readTally(text: string, { keys = [] }: Pick<TallyRules, 'keys'> = {}): Map<string, Voter[]> {
  const isVoter = (each: unknown) => typeof each === 'string' || typeof Object(each).userId === 'string';
  const tally = new Map(keys.map((key): [string, Voter[]] => [key, []]));
  for (const [key, list] of Object.entries(readObject(text))) if (Array.isArray(list)) tally.set(key, list.filter(isVoter));
  return tally;
}

export const votesOf = (tally: Tally): Votes => [...tally].flatMap(([key, voters]) => voters.map((voter) => [key, voter] as const));

/** The first key that a user stands under. */
export const choiceOf = (tally: Tally, userId?: string): string | undefined =>
  votesOf(tally).find(([, voter]) => voterId(voter) === userId)?.[0];

export function tallyAfter(text: string, act: Act<'vote' | 'recount'>, rules: TallyRules): string {
  if (rules.isTable) return act.type === 'vote' ? tableAfterVote(text, act) : text;
  const tally = act.type === 'vote' ? afterVote(readTally(text, rules), act, rules) : recount(text, act, rules).tally;
  // Votes and recounts meet in any order: whatever that was, nothing is left of who has gone.
  return JSON.stringify(Object.fromEntries([...tally].filter(([key, voters]) => voters.length > 0 || rules.keys?.includes(key))));
}

function afterVote(tally: Map<string, Voter[]>, { by, key, isWithdrawn, spin }: Act<'vote'>, { keys, isMultiple }: TallyRules): Tally {
  if (keys && !keys.includes(key)) return tally;
  for (const each of isMultiple ? [key] : tally.keys()) takeOut(tally, each, by);
  if (!isWithdrawn) putIn(tally, key, spin ? { userId: by, userName: spin.userName, timestamp: spin.timestamp } : by);
  return tally;
}

/** The votes afterwards, with those that it has cost and those that it has brought back. A newer vote of the same user outranks one. */
export function recount(text: string, { removed = [], moved = [], restored = [] }: Act<'recount'>, rules: TallyRules) {
  const before = readTally(text, rules);
  const lost = removed === 'all' ? [...votesOf(before)] : removed.filter(([key, voter]) => takeOut(before, key, voterId(voter)));
  const [tally, newKeys] = [readTally('', rules), new Map(moved)];
  for (const [key, voters] of removed === 'all' ? [] : before) {
    const next = newKeys.get(key);
    if (next === null) lost.push(...voters.map((voter) => [key, voter] as const));
    else for (const voter of voters) putIn(tally, next ?? key, voter);
  }
  const regained = restored.filter(([key, voter]) => {
    const rivals = rules.isMultiple ? (tally.get(key) ?? []) : [...tally.values()].flat();
    const isFree = !rivals.some((other) => voterId(other) === voterId(voter));
    if (isFree) putIn(tally, key, voter);
    return isFree;
  });
  return { tally, lost, regained };
}

const putIn = (tally: Map<string, Voter[]>, key: string, voter: Voter) => tally.set(key, [...(tally.get(key) ?? []), voter]);

function takeOut(tally: Map<string, Voter[]>, key: string, userId: string): boolean {
  const voters = tally.get(key) ?? [];
  const others = voters.filter((voter) => voterId(voter) !== userId);
  if (others.length < voters.length) tally.set(key, others);
  return others.length < voters.length;
}
