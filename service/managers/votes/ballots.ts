import { setImmediate as letOthersIn } from 'node:timers/promises';
import { Parser } from 'htmlparser2';
import type { Change, CopiedItem } from '#contract/rooms/changes.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { readTally, type Tally, type TallyRules, tallyAfter, tallyRules } from '#contract/rooms/tally.ts';
import { shallow } from '../../base/shallow.ts';

/** A widget that collects votes, as far as the service looks into it. */
export interface Ballot {
  readonly cid: string;
  readonly eid: string;
  readonly rules: TallyRules;
  /** The properties as texts. */
  readonly properties: Map<string, string>;
  /** The positions of the votes' elements in the text that the ballot was read from. */
  readonly spans: [start: number, end: number][];
}

export type PropertyChange = Change<'propSingle' | 'propArray' | 'propObject'>;

/** Whether a change sets a property, whatever its type is called: windows merge it all the same. */
export const isPropertyChange = (change: Change): change is PropertyChange => 'propName' in change;

export const tallyOf = ({ properties, rules }: Ballot): Tally => readTally(properties.get(rules.name) ?? '', rules);

/** Reads the ballots in a text of components. */
export function readBallots(xml: string): Ballot[] {
  if (!mayHoldBallots(xml)) return [];
  const { parser, ballots } = ballotReader();
  parser.end(xml);
  return ballots;
}

/** Looks for all of them at once: a page may have hundreds of megabytes. */
const anyBallot = new RegExp(Object.keys(tallyRules).join('|'));

export const mayHoldBallots = (xml: string): boolean => anyBallot.test(xml);

/** How many characters of a page are read at a time. */
const piece = 2 ** 16;

/** Reads the ballots in pieces, while others are served. */
export async function readBallotsInPieces(xml: string): Promise<Ballot[]> {
  if (xml.length > piece) await letOthersIn();
  if (!mayHoldBallots(xml)) return [];
  const { parser, ballots } = ballotReader();
  for (let at = 0; at < xml.length; at += piece) {
    if (at > 0) await letOthersIn();
    parser.write(xml.slice(at, at + piece));
  }
  parser.end();
  return ballots;
}

/** A parser that gathers the ballots of what is written to it. */
export function ballotReader(): { parser: Parser; ballots: Ballot[] } {
  const around: (Ballot | undefined)[] = [];
  const ballots: Ballot[] = [];
  let property: { name: string; start: number; text: string } | undefined;
  const onopentag = (tag: string, { type = '', eid = '', cid = eid, name = '' }: Partial<Record<string, string>>) => {
    if (tag === 'property') property = { name, start: parser.startIndex, text: '' };
    if (tag !== 'component') return;
    const rules: TallyRules | undefined = Object.hasOwn(tallyRules, type) ? tallyRules[type as keyof typeof tallyRules] : undefined;
    around.push(rules && { cid, eid, rules, properties: new Map(), spans: [] });
  };
  const ontext = (text: string) => {
    if (property) property.text += text;
  };
  const onclosetag = (tag: string) => {
    const ballot = tag === 'component' ? around.pop() : around.at(-1);
    if (ballot && tag === 'component') ballots.push(ballot);
    if (tag !== 'property' || !property) return;
    ballot?.properties.set(property.name, property.text);
    if (property.name === ballot?.rules.name) ballot.spans.push([property.start, parser.endIndex + 1]);
    property = undefined;
  };
  const parser = new Parser(shallow({ onopentag, ontext, onclosetag }), {
    xmlMode: true,
    lowerCaseTags: true,
    lowerCaseAttributeNames: true,
  });
  return { parser, ballots };
}

/** The ballots that a change brings to the page. */
export function ballotsAddedBy(change: Change): Ballot[] {
  const items: CopiedItem[] = change.type === 'undoChange' ? JSON.parse(change.components) : [];
  return items.flatMap((item) => ('GROUP' in item ? [] : item.componentQueue.flatMap(({ componentXML }) => readBallots(componentXML))));
}

/** The ballots of a saved text after the edits that it lacks, by their `cid`. */
export function ballotsAfter(saved: readonly Ballot[], edits: readonly Edit[]): Map<string, Ballot> {
  const ballots = new Map(saved.map((ballot) => [ballot.cid, { ...ballot, properties: new Map(ballot.properties) }]));
  for (const edit of edits) {
    const change = edit.cmd === 'changesync' && edit.changeobj;
    if (!change) continue;
    for (const ballot of ballotsAddedBy(change)) ballots.set(ballot.cid, ballot);
    if (change.type === 'removeComponents') for (const cid of change.cids) ballots.delete(cid);
    if (!isPropertyChange(change)) continue;
    const ballot = changedBallot(change, ballots);
    ballot?.properties.set(change.propName, textAfter(ballot, change));
  }
  return ballots;
}

export const changedBallot = ({ cid, eid }: PropertyChange, ballots: ReadonlyMap<string, Ballot>): Ballot | undefined =>
  ballots.get(cid) ?? [...ballots.values()].find((ballot) => ballot.eid === eid);

/** What the windows make of the property. */
export function textAfter({ properties, rules }: Ballot, change: PropertyChange): string {
  const act = change.type === 'propSingle' && change.act;
  // A patch comes without the whole text where nobody votes in it.
  if (!act && change.propValue === undefined) return properties.get(change.propName) ?? '';
  if (!act) return typeof change.propValue === 'object' ? '' : String(change.propValue);
  if (act.type === 'list' && change.propName === rules.list) return act.text;
  const before = properties.get(change.propName) ?? '';
  return change.propName === rules.name && (act.type === 'vote' || act.type === 'recount') ? tallyAfter(before, act, rules) : before;
}
