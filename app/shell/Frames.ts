import { setTimeout as wait } from 'node:timers/promises';
import type { Bounds } from '#contract/main/windows.ts';
import type { ProtocolSession } from './protocol.ts';

/** In milliseconds. One that takes longer to paint hangs. */
const patience = 10_000;

/** When the third frame of the browser begins, what stood there in the first has been painted. */
const painted = `new Promise((resolve) => {
  const wait = (frames) => requestAnimationFrame(() => (frames > 1 ? wait(frames - 1) : resolve()));
  wait(3);
})`;

/** The frames of a window that show other sites. Each is painted by a process of its own, only while it is in view, and maybe long after the page. */
export class Frames {
  /** Their ids, by those of their sessions. */
  private readonly open = new Map<string, string>();

  constructor(private readonly page: ProtocolSession) {
    page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.open.set(sessionId, targetInfo.targetId));
    page.on('Target.detachedFromTarget', ({ sessionId }) => this.open.delete(sessionId));
  }

  get areThere(): boolean {
    return this.open.size > 0;
  }

  /** Ends when all in this part of the window have painted what they show by now; with false where one has not in time. */
  async whenPainted(part: Bounds): Promise<boolean> {
    const paintFrame = async ([session, id]: [string, string]) => (await this.liesIn(part, id)) && paint(this.page.session(session));
    const all = async () => {
      // By then the frames know that they are in view.
      await paint(this.page);
      // One that has gone meanwhile is awaited no more.
      await Promise.allSettled([...this.open].map(paintFrame));
      return true;
    };
    const over = new AbortController();
    try {
      return await Promise.race([all(), wait(patience, false, over)]);
    } finally {
      over.abort();
    }
  }

  /** One that is hidden lies nowhere. */
  private async liesIn({ left, top, width, height }: Bounds, frameId: string): Promise<boolean> {
    const { backendNodeId } = await this.page.send('DOM.getFrameOwner', { frameId });
    const { quads } = await this.page.send('DOM.getContentQuads', { backendNodeId });
    return quads.some((quad: number[]) => {
      const [across, down] = [0, 1].map((axis) => quad.filter((_, index) => index % 2 === axis)) as [number[], number[]];
      const isAcross = Math.min(...across) < left + width && Math.max(...across) > left;
      return isAcross && Math.min(...down) < top + height && Math.max(...down) > top;
    });
  }
}

const paint = (session: ProtocolSession) => session.send('Runtime.evaluate', { expression: painted, awaitPromise: true });
