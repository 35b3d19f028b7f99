import { randomUUID } from 'node:crypto';
import type { AssistantStep } from '#contract/ai/assistant.ts';
import type { QueryAnswer, QueryName } from '#contract/rooms/queries.ts';
import type { Reader } from '../../base/Beside.ts';

/** The window whose user asks. */
export interface Window {
  ask(name: QueryName, fields: object): Promise<QueryAnswer>;
  tell(step: AssistantStep & { phase: 'start' | 'end' }): void;
  /** What the user has sent along, if anything. */
  picture?(): Promise<Uint8Array | undefined>;
  /** Whether pictures can be drawn for it, where that does not follow from the settings here. */
  readonly canDraw?: boolean;
  /** Where web pages are read, if not in this thread. */
  readonly beside?: Reader;
}

/** Shows some of the work while it goes on. */
export async function showStep<Result>(
  window: Pick<Window, 'tell'>,
  label: string,
  detail: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const [step, start] = [{ stepId: `${label} ${randomUUID()}`, label, detail }, performance.now()];
  window.tell({ phase: 'start', ...step });
  let ok = false;
  try {
    const result = await work();
    ok = Object(result).ok !== false;
    return result;
  } finally {
    window.tell({ phase: 'end', ...step, ok, elapsedMs: performance.now() - start });
  }
}
