import type { ToolSet } from 'ai';
import type { z } from 'zod';
import type { Question } from '#contract/ai/assistant.ts';
import { wishes } from '#contract/ai/hands.ts';
import { PageHands } from '#service/ai/assistant/PageHands.ts';
import { tellPage } from '#service/ai/assistant/page-in-words.ts';
import { readOpenPage } from '#service/ai/assistant/read-open-page.ts';
import type { Window } from '#service/ai/assistant/Window.ts';
import type { Board } from './Board.ts';

/** A turn in which an agent may use the tools of a board. */
export interface AgentTurn extends Pick<Window, 'tell'> {
  readonly board: Board;
  readonly signal: AbortSignal;
  /** What Veka can do there. A program that only works on the board gets it with its first call. */
  hands?: PageHands;
}

/** Agents have other ways for these, or nobody who would see them. */
export const notForAgents: readonly string[] = ['make', 'illustrate', 'plan', 'artwork', 'pictures', 'buttons', 'guide'];

type PageTool = ToolSet[string] & { readonly description: string; readonly inputSchema: z.ZodType; execute(given: unknown): unknown };

const windowOf = ({ board, signal, tell }: AgentTurn): Window => ({
  tell,
  ask: async (name, fields) => ({ ...Object(await board.call('query', { name, query: { ...fields } }, signal)) }),
});

async function handsOf(turn: AgentTurn): Promise<PageHands> {
  if (turn.hands) return turn.hands;
  const window = windowOf(turn);
  const query: Question = { reqid: '', sessionid: '', question: '', can: [...wishes] };
  const numbers = new Map<string, number>();
  const numberOf = (cid: string) => numbers.get(cid) ?? numbers.set(cid, numbers.size + 1).size;
  const { things } = await readOpenPage(window, numberOf);
  // Their work is done with the end of a turn, of which there is none.
  const without = [...notForAgents, 'ask', 'show', 'undo', 'rename', 'rebuild'];
  turn.hands = new PageHands({ things, numberOf, window, isBoard: true, role: 'agent', query, words: '', about: '', without });
  return turn.hands;
}

/** What Veka does on a board at the end of a turn, an agent does call by call: it hears what came of each. */
export async function pageTools(turn: AgentTurn): Promise<readonly (readonly [name: string, tool: PageTool])[]> {
  return Object.entries((await handsOf(turn)).tools) as [string, PageTool][];
}

export async function usePageTool(turn: AgentTurn, { execute }: PageTool, given: unknown): Promise<unknown> {
  const hands = await handsOf(turn);
  const answer = await execute(given);
  const steps = hands.takeSteps();
  if (steps.length === 0) return answer;
  const { text, looks } = Object(await turn.board.call('work', { steps }, turn.signal)) as { text: string; looks?: unknown };
  const added = (await hands.readAgain()).map(({ cid, label, title = '' }) => `${hands.numberOf(cid)} ${label} ${title}`.trim());
  return { text: added.length > 0 ? `${text}\nNew on the board: ${added.join(', ')}` : text, looks };
}

/** Tells an agent all that stands on the open page now. */
export async function tellAll(turn: AgentTurn): Promise<string> {
  const hands = await handsOf(turn);
  await hands.readAgain();
  return tellPage(hands, hands.numberOf, new Set(), Number.POSITIVE_INFINITY);
}

/** The id of a component that an agent names by its number. */
export const cidOf = async (turn: AgentTurn, id: number): Promise<string> => (await handsOf(turn)).find(id).cid;
