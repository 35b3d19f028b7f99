import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import type { AgentWork } from '#contract/automations/agent-work.ts';
import type { Model } from '#service/ai/model/Model.ts';
import { sentenceOf } from '#service/Refusal.ts';

/** How long it rests when the service cannot be reached, in milliseconds. */
const rest = 5000;

type Done = { readonly id: string; readonly answer: string } | { readonly id: string; readonly error: string };

/** Writes what the automations of a user make, for as long as the program runs: no board has to be open. */
export class AutomationWork {
  private readonly life = new AbortController();
  private waiting = new AbortController();

  constructor(private readonly model: Model) {}

  /** One service at a time, with the newest token. What is being written already is finished and handed over. */
  signIn(server: string, token: string): void {
    this.waiting.abort();
    this.waiting = new AbortController();
    void this.work(new URL('/call/api/automations/agentwork', server), token, this.waiting.signal).catch(() => {});
  }

  end(): void {
    this.waiting.abort();
    this.life.abort();
  }

  private async work(address: URL, token: string, waiting: AbortSignal): Promise<void> {
    let done: Done | undefined;
    while (done || !waiting.aborted) {
      const signal = done ? this.life.signal : waiting;
      const body = JSON.stringify({ token, ...(done && { done }) });
      const headers = { 'content-type': 'application/json' };
      const response = await fetch(address, { method: 'POST', headers, body, signal }).catch(() => undefined);
      // The next window that is paired brings another token.
      if (response?.status === 401) return;
      if (!response?.ok) {
        await wait(rest, undefined, { signal });
        continue;
      }
      const { work } = (await response.json()) as { work?: Omit<AgentWork, 'username'> };
      done = work && (await this.write(work));
    }
  }

  private async write({ id, schema, ...asked }: Omit<AgentWork, 'username'>): Promise<Done> {
    try {
      const answer = await this.model.fill(z.fromJSONSchema(JSON.parse(schema)), { ...asked, signal: this.life.signal } as never);
      return { id, answer: JSON.stringify(answer) };
    } catch (error) {
      return { id, error: sentenceOf(error as Error) };
    }
  }
}
