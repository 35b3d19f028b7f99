import { setTimeout as wait } from 'node:timers/promises';
import type { WindowBounds } from '#contract/main/windows.ts';
import type { ProtocolRecord, ProtocolSession } from './protocol.ts';

/** In milliseconds. One that takes longer to paint, or to answer at all, hangs. */
const patience = 10_000;
/** In seconds of processor time: one that hangs uses more meanwhile, unless the machine is too busy to tell it from a slow one. */
const leastWork = 3;

/** When the third frame of the browser begins, what stood there in the first has been painted. */
const painted = `new Promise((resolve) => {
  const wait = (frames) => requestAnimationFrame(() => (frames > 1 ? wait(frames - 1) : resolve()));
  wait(3);
})`;

/** The frames of a window that show other sites. Each is painted by a process of its own, only while it is in view, and maybe long after the page. */
export class Frames {
  /** The ids of the frames, by those of their sessions. */
  private readonly open = new Map<string, string>();
  /** The sessions of those that have not answered. */
  private readonly hanging = new Set<string>();

  constructor(
    private readonly page: ProtocolSession,
    private readonly browser: ProtocolSession,
  ) {
    page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.open.set(sessionId, targetInfo.targetId));
    page.on('Target.detachedFromTarget', ({ sessionId }) => {
      this.open.delete(sessionId);
      this.hanging.delete(sessionId);
    });
  }

  get areThere(): boolean {
    return this.open.size > 0;
  }

  /** Ends when one of them hangs, or once the signal has come. One that is only slow answers now and then, or gets no time to. */
  async whenHanging(over: AbortSignal): Promise<void> {
    while (!over.aborted) {
      const before = await this.workDone();
      const asked = [...this.open.keys()];
      const answers = await Promise.all(asked.map((session) => this.answers(session)));
      // One that has gone meanwhile is awaited no more.
      const silent = asked.filter((session, index) => !answers[index] && this.open.has(session));
      const work = silent.length > 0 ? await this.workDone() : before;
      if ([...work].some(([id, time]) => time - (before.get(id) ?? 0) > leastWork)) {
        for (const session of silent) this.hanging.add(session);
        return;
      }
      await wait(200);
    }
  }

  private answers(session: string): Promise<boolean> {
    const asked = this.page.session(session).send('Runtime.evaluate', { expression: '0' });
    return inTime(
      Promise.allSettled([asked]).then(() => true),
      false,
    );
  }

  /** The seconds of processor time that each process with pages has used. Nobody learns which of them has a frame. */
  private async workDone(): Promise<Map<number, number>> {
    const { processInfo } = await this.browser.send('SystemInfo.getProcessInfo');
    const pages = processInfo.filter(({ type }: ProtocolRecord) => type === 'renderer');
    return new Map(pages.map(({ id, cpuTime }: ProtocolRecord) => [id, cpuTime]));
  }

  /** Ends when all in this part of the window have painted what they show by now; with false where one has not in time. */
  async whenPainted(part: WindowBounds): Promise<boolean> {
    const paintFrame = async ([session, id]: [string, string]) => {
      if (!this.hanging.has(session) && (await this.liesIn(part, id))) await paint(this.page.session(session));
    };
    const all = async () => {
      // By then the frames know that they are in view.
      await paint(this.page);
      // One that has gone meanwhile is awaited no more.
      await Promise.allSettled([...this.open].map(paintFrame));
      return this.hanging.size === 0;
    };
    return inTime(all(), false);
  }

  /** One that is hidden lies nowhere. */
  private async liesIn({ left, top, width, height }: WindowBounds, frameId: string): Promise<boolean> {
    const { backendNodeId } = await this.page.send('DOM.getFrameOwner', { frameId });
    const { quads } = await this.page.send('DOM.getContentQuads', { backendNodeId });
    return quads.some((quad: number[]) => {
      const [across, down] = [0, 1].map((axis) => quad.filter((_, index) => index % 2 === axis)) as [number[], number[]];
      const isAcross = Math.min(...across) < left + width && Math.max(...across) > left;
      return isAcross && Math.min(...down) < top + height && Math.max(...down) > top;
    });
  }
}

async function inTime<Result>(work: Promise<Result>, otherwise: Result): Promise<Result> {
  const over = new AbortController();
  try {
    return await Promise.race([work, wait(patience, otherwise, over)]);
  } finally {
    over.abort();
  }
}

const paint = (session: ProtocolSession) => session.send('Runtime.evaluate', { expression: painted, awaitPromise: true });
