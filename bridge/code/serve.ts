/*
 * Runs coding sessions in a child process that talks with its parent over the IPC channel of Node.
 * Messages name a window, whose Port takes the requests to the sessions and sends events back
 * under that name.
 */
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { FromAgents, ToAgents } from '#service/code-sessions/CloudAgents.ts';
import { CodeSessions, type CodeWindow } from './CodeSessions.ts';

/** A window that the service speaks for. */
class Port implements CodeWindow {
  isOpen = true;

  constructor(private readonly window: string) {}

  tellCode(sid: string, event: CodeEvent): void {
    if (process.connected) process.send?.({ window: this.window, sid, event } satisfies FromAgents);
  }
}

/** The service has started this program for one session, and passes on what windows ask. */
export function serve(command: string): void {
  const ports = new Map<string, Port>();
  const end = () => {
    sessions.endAll();
    process.exit();
  };
  // The delay gives messages already handed to `process.send` time to go out, as `process.exit`
  // does not wait for them.
  const sessions = new CodeSessions<Port>({ command, folder: process.cwd(), ended: () => setTimeout(end, 100) });
  process.on('message', (said: ToAgents) => {
    // A window keeps one Port until it leaves, so `leave` gets the same object that `take` got.
    const port = ports.get(said.window) ?? new Port(said.window);
    ports.set(said.window, port);
    if ('request' in said) sessions.take(port, '', said.request);
    else {
      port.isOpen = false;
      ports.delete(said.window);
      sessions.leave(port);
    }
  });
  process.once('disconnect', end);
}
