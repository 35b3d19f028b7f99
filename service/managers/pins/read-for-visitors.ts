import { recordsIn } from '#contract/plain-data.ts';
import { readBoardTable, tableForm } from '#contract/powerups/boardtable/document.ts';
import { decodeSession, type SessionItem, type SessionParticipant } from '#contract/powerups/code-session/record.ts';
import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import { readTally, voterId } from '#contract/rooms/tally.ts';

/** Gives what a property holds as visitors get it. One that cannot be read is empty. */
type Read = (text: string) => string;

const safely =
  (read: Read): Read =>
  (text) => {
    try {
      return read(text);
    } catch {
      return '';
    }
  };

/** As many votes as there are, by people who have only a number. */
const votes = safely((text) => {
  const numbers = new Map<string, string>();
  const numberOf = (userId: string) => numbers.get(userId) ?? String(numbers.set(userId, String(numbers.size)).size - 1);
  const anonymous = Array.from(readTally(text), ([key, voters]) => [
    key,
    voters.map((voter) => (typeof voter === 'string' ? numberOf(voter) : { ...voter, userId: numberOf(voterId(voter)), userName: '' })),
  ]);
  return JSON.stringify(Object.fromEntries(anonymous));
});

const reactions = safely((text) => {
  const { cid, reactions } = JSON.parse(text);
  return JSON.stringify({ cid, reactions: reactions?.map(({ id }: { id: string }, index: number) => ({ id, username: String(index) })) });
});

const ideas = safely((text) =>
  JSON.stringify(JSON.parse(text, (key, value) => (key === 'submitterId' || key === 'submitterName' ? undefined : value))),
);

/** A cell shows as much of an address as is left. */
const table = safely((text) => {
  if (!text.includes('@')) return text;
  const read = readBoardTable(tableForm.read(text));
  const fields = read.cols.filter(({ type }) => type === 'person' || type === 'votes');
  for (const { cells } of read.rows)
    for (const { id } of fields) {
      const value = cells[id];
      if (typeof value === 'string') cells[id] = nameIn(value);
      else if (Array.isArray(value)) cells[id] = value.map((_, index) => String(index));
    }
  return tableForm.write(read);
});

/** Cards, tasks, events and frames without what the team says about them. Who works on them has a name, and no address. */
const planned = safely((text) => {
  const read = (key: string, value: unknown) => {
    if (key === 'comments') return [];
    if (key === 'assignees') return recordsIn(value).map(({ name, email, id }) => ({ name: name || nameIn(String(id || email)) }));
    return value;
  };
  return encodeURIComponent(JSON.stringify(decodeDocument(text), read));
});

/** What was said with a coding agent, without what it has read, run and written. Keys say whose an address is to whoever guesses it. */
const session = safely((text) => {
  const read = decodeSession(text);
  if (!read) return '';
  const { seq, mode, status, host, repo, items, queue, context } = read;
  const named = ({ name, color }: SessionParticipant) => ({ key: '-', name, color });
  return encodeDocument({
    seq,
    ...(mode && { mode }),
    status,
    ...(host && { host: named(host) }),
    ...(repo && { repo: { fullName: repo.fullName } }),
    items: items.map((item) => (item.k === 'prompt' ? { ...item, by: named(item.by) } : withoutDetails(item))),
    queue: queue.map((prompt) => ({ ...prompt, by: named(prompt.by), mentions: [] })),
    context,
  });
});

/** Visitors read the questions of an agent and how they were answered, and which tool it has used. */
function withoutDetails(item: SessionItem): SessionItem {
  if (item.k === 'tool') {
    const { id, k, toolId, name, ok } = item;
    return { id, k, toolId, name, summary: '', ok };
  }
  if (item.k !== 'ask') return item;
  const { input, by: _, ...rest } = item;
  return item.kind === 'question' ? { ...rest, ...(input && { input }) } : { ...rest, summary: '', description: '' };
}

const nameIn = (address: string) => address.replace(/@.*/, '');

/** The properties in which members of the team stand, by their names. */
export const readForVisitors: Readonly<Record<string, Read>> = {
  reactionJson: reactions,
  votesJson: votes,
  handsJson: votes,
  spinsJson: votes,
  ideasJson: ideas,
  /** What was asked of the AI. */
  historyJson: () => '[]',
  /** How an assistant or a prompt box is to answer. */
  systemPrompt: () => '',
  sessionData: session,
  /** No visitor has this name. */
  ownerUserId: () => '-',
  tableData: table,
  kanbanData: planned,
  ganttData: planned,
  swimlaneData: planned,
  timelineData: planned,
  calendarData: planned,
  storyboardData: planned,
};
