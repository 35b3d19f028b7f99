import type { Page, Request } from 'playwright';

/** What never ends by itself, or says nothing about the page. */
const passing = new Set(['websocket', 'eventsource', 'media', 'ping']);

/** Knows what a page still fetches, so that nobody has to guess how long that takes. */
export class Fetches {
  private readonly open = new Set<Request>();
  private lastEnd = 0;

  constructor(private readonly page: Page) {
    page.on('request', (request) => {
      if (passing.has(request.resourceType()) || request.url().includes('socket.io')) return;
      this.open.add(request);
    });
    page.on('requestfinished', (request) => this.end(request));
    page.on('requestfailed', (request) => this.end(request));
    page.on('framenavigated', (frame) => frame === page.mainFrame() && this.open.clear());
  }

  /** Waits until nothing has been drawn or fetched for a moment. What is fetched again and again counts only for a while. */
  async rest(): Promise<void> {
    for (let tries = 0; tries < 50; tries++) {
      const quiet = await this.page.evaluate(() => finder.rest());
      if (this.open.size === 0 && Date.now() - this.lastEnd >= quiet) return;
    }
  }

  private end(request: Request): void {
    if (this.open.delete(request)) this.lastEnd = Date.now();
  }
}
