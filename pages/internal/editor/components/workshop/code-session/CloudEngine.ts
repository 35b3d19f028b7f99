/*
 * Carries the session protocol over the room's connection: requests go out as `codesession`
 * messages, and events handed to take() reach the listener of the session opened last.
 */
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { CodeRequest } from '#contract/ai/code-requests.ts';
import type { Engine } from './SharedSession.ts';

/** Agents that the service runs. It is asked over the room. */
export class CloudEngine implements Engine {
  private hear: ((event: CodeEvent) => void) | undefined;

  isConnected(): boolean {
    return qz_main.rtc?.socket?.connected === true;
  }

  readonly openCodeSession: Engine['openCodeSession'] = (sid, options, onFrame) => {
    // Without a connection nothing is sent, the earlier listener stays, and `false` tells the
    // caller.
    if (!this.isConnected()) return false;
    this.hear = onFrame;
    this.ask({ t: 'code-open', sid, ...options });
    return true;
  };

  /**
   * The operation becomes part of the type: `stop` would go out as `code-stop`.
   */
  readonly sendCodeSession: Engine['sendCodeSession'] = ({ op, ...fields }) => this.ask({ t: `code-${op}`, ...fields } as CodeRequest);

  take(event: CodeEvent): void {
    this.hear?.(event);
  }

  private ask(request: CodeRequest): void {
    qz_main.rtc?.send('codesession', { request });
  }
}
