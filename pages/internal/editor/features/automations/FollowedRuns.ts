import type { AutomationRun } from '#contract/automations/run.ts';
import { endedWith, type Watched, watchedWith } from '#contract/automations/runs.ts';
import { RunWatch } from './RunWatch.ts';

/** The card of a run: how it goes on, or how it has ended. */
export interface ShownRun {
  readonly automation: string;
  readonly watched: Watched;
  readonly ended?: AutomationRun;
}

interface Followed extends ShownRun {
  readonly watch: RunWatch;
  /** What is sent from the history has its row there. */
  readonly hasCard: boolean;
}

interface Page {
  /** Hears of each new state of a run, the last one too. */
  keepRun(automation: string, run: AutomationRun): void;
  runEnded(): void;
  tick(): void;
}

/** The runs that this window has started or sent on. Each is followed until it ends, whatever the user looks at. */
export class FollowedRuns {
  private readonly runs = new Map<string, Followed>();
  private clock = 0;

  constructor(
    private readonly page: Page,
    lifetime: AbortSignal,
  ) {
    lifetime.addEventListener('abort', () => clearInterval(this.clock));
  }

  has = (run: string): boolean => this.runs.has(run);

  /** The one that goes on, or else the one that was begun last. */
  of(automation: string | null | undefined): ShownRun | undefined {
    const shown = Array.from(this.runs.values()).filter((each) => each.hasCard && each.automation === automation);
    return shown.find(({ ended }) => !ended) ?? shown.at(-1);
  }

  follow(automation: string, run: AutomationRun, hasCard = true): void {
    const now = Date.now();
    const before = this.runs.get(run.id);
    before?.watch.stop();
    this.runs.delete(run.id);
    const watch = new RunWatch();
    const watched = watchedWith({ start: now, took: before?.watched.took ?? {} }, run, now);
    this.runs.set(run.id, { automation, watched, watch, hasCard: hasCard || before?.hasCard === true });
    void watch.watchRun(
      automation,
      run.id,
      (last) => this.end(run.id, last),
      (next) => this.move(run.id, next),
    );
    clearInterval(this.clock);
    this.clock = window.setInterval(() => this.tick(), 1000);
    this.page.keepRun(automation, run);
  }

  /** How runs have ended, but for those of this automation. */
  forget(automation: string | null = null): void {
    for (const [id, each] of this.runs) if (each.ended && each.automation !== automation) this.runs.delete(id);
  }

  private tick(): void {
    if (Array.from(this.runs.values()).every(({ ended }) => ended)) clearInterval(this.clock);
    else this.page.tick();
  }

  private move(id: string, run: AutomationRun): void {
    const followed = this.runs.get(id);
    if (!followed) return;
    this.runs.set(id, { ...followed, watched: watchedWith(followed.watched, run, Date.now()) });
    this.page.keepRun(followed.automation, run);
  }

  private end(id: string, run?: AutomationRun): void {
    const followed = this.runs.get(id);
    if (followed && run) {
      this.runs.set(id, { ...followed, watched: endedWith(followed.watched, run, Date.now()), ended: run });
      this.page.keepRun(followed.automation, run);
    }
    // Deleted elsewhere, it has no card any more.
    else this.runs.delete(id);
    this.page.runEnded();
  }
}
