import type { Page, Request } from 'playwright';

/** What never ends by itself, or says nothing about the page. */
const passing = new Set(['websocket', 'eventsource', 'media', 'ping']);

/** Knows what a page still fetches, so that nobody has to guess how long that takes. */
export class Fetches {
  private readonly open = new Set<Request>();
  private begun = 0;

  constructor(private readonly page: Page) {
    page.on('request', (request) => {
      if (passing.has(request.resourceType()) || request.url().includes('socket.io')) return;
      this.begun++;
      this.open.add(request);
    });
    page.on('requestfinished', (request) => this.open.delete(request));
    page.on('requestfailed', (request) => this.open.delete(request));
    page.on('framenavigated', (frame) => frame === page.mainFrame() && this.open.clear());
  }

  /** Waits until nothing is drawn or fetched any more. What is fetched again and again counts only for a while. */
  async rest(): Promise<void> {
    for (let tries = 0; tries < 50; tries++) {
      const { begun } = this;
      await this.page.evaluate(() => finder.rest());
      if (this.open.size === 0 && begun === this.begun) return;
    }
  }
}
