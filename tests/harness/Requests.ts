import type { BrowserContext, Page } from 'playwright';

export interface Message {
  id: number;
  method: string;
  sessionId?: string;
}

/**
 * Playwright has a browser tell it of every request, which takes a tenth of all that a window costs to open. Here the browser tells of them only
 * once a test listens for requests or answers some itself.
 */
export class Requests {
  private areHeard = false;
  /** What Playwright has said to hear of requests: a message for each page and frame. */
  private readonly unheard: Message[] = [];
  /** In these a test speaks to the browser itself, and gets what it asks for. */
  private readonly sessionsOfTests = new Set<string>();

  constructor(private readonly pass: (message: Message) => void) {}

  /** Playwright attaches itself to a page only for a test: the browser does so for all others. */
  learn({ result }: { result?: { sessionId?: string } }): void {
    if (result?.sessionId) this.sessionsOfTests.add(result.sessionId);
  }

  send(message: Message): void {
    if (message.method === 'Fetch.enable') this.hear();
    const isUnheard = message.method === 'Network.enable' && !this.areHeard && !this.sessionsOfTests.has(message.sessionId ?? '');
    if (isUnheard) this.unheard.push(message);
    this.pass(isUnheard ? { ...message, method: 'Network.disable' } : message);
  }

  watch(context: BrowserContext): void {
    this.watchListeners(context);
    for (const page of context.pages()) this.watchListeners(page);
    context.on('page', (page) => this.watchListeners(page));
  }

  /** As any emitter of Node's, these tell of new listeners. */
  private watchListeners(emitter: BrowserContext | Page): void {
    (emitter as unknown as NodeJS.EventEmitter).on('newListener', (event) => {
      if (/^re(quest|sponse)/.test(String(event))) this.hear();
    });
  }

  private hear(): void {
    this.areHeard = true;
    // Playwright takes the answer to 0 for an event that nobody awaits.
    for (const message of this.unheard.splice(0)) this.pass({ ...message, id: 0 });
  }
}
