import type { WindowCall, WindowCalls } from '#contract/ai/hands.ts';
import type { ChatComponent, HandoffMessage } from '#contract/rooms/chat.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { getCompText } from '../../components/base/layers.ts';
import type { Carried } from './QZ_QuazelActionController.ts';

/** How long after the last component more may come for the same request, in milliseconds. */
const patience = 4000;

/** The handoff of what Veka has placed on the page for a request from the team chat. */
export class Handoff {
  /** What is being made now was asked for there, and is shown there. */
  isMaking = false;
  private open: { readonly token: string; readonly cids: Set<string>; readonly problems: string[]; hasEnded: boolean } | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly editor: EditorController) {
    editor.lifetime.addEventListener('abort', () => clearTimeout(this.timer));
  }

  /** Does what a request has come to. `execute` answers what has gone wrong. */
  async follow({ handoff, state, functions = [] }: HandoffMessage, execute: (call: WindowCall) => Promise<Carried>): Promise<void> {
    if (state === 'start') {
      this.begin(handoff);
      return;
    }
    this.isMaking = true;
    try {
      for (const call of functions) {
        // Places that were found are shown where somebody asked for them.
        if (call.name === 'show') for (const { cid } of (call.result as WindowCalls['show']).components) this.note(cid);
        else {
          const said = await execute(call);
          const problem = typeof said === 'object' ? said.instead : said;
          if (problem) this.fail(problem);
        }
      }
    } catch (error) {
      this.fail((error as Error).message);
    } finally {
      this.isMaking = false;
      this.end(handoff);
    }
  }

  /** Begins a request, to which what is placed from now on belongs. */
  begin(token: string): void {
    if (this.open) this.report();
    this.open = { token, cids: new Set(), problems: [], hasEnded: false };
  }

  /** Nothing is placed for it any more, but what is on its way already. */
  end(token: string): void {
    if (this.open?.token !== token) return;
    this.open.hasEnded = true;
    this.reportSoon();
  }

  note(cid: string): void {
    if (!cid || !this.open) return;
    this.open.cids.add(cid);
    if (this.open.hasEnded) this.reportSoon();
  }

  /** What could not be done stands in the chat too, below the answer. */
  private fail(problem: string): void {
    this.open?.problems.push(problem);
  }

  private reportSoon(): void {
    clearTimeout(this.timer);
    // A request that has placed nothing ends with its answer.
    this.timer = setTimeout(() => this.report(), this.open?.cids.size === 0 ? 0 : patience);
  }

  private report(): void {
    clearTimeout(this.timer);
    const { open, editor } = this;
    this.open = null;
    if (!open) return;
    const components = (editor.page?.childComponents.data ?? [])
      .filter(({ cid }) => open.cids.has(cid))
      .map((component): ChatComponent => ({ cid: component.cid, type: component.NAME, label: getCompText(component) }));
    const problem = open.problems.join('\n\n');
    qz_main.rtc?.sendChatMsg('teamchathandoff', { handoff: open.token, state: 'done', components, ...(problem && { problem }) });
  }
}
