import { type Catalogue, contentTypeOf } from './catalogue.ts';
import { modeOf } from './modes.ts';
import type { Automation } from './record.ts';
import { type AutomationRun, isUnderWay, type RunStage } from './run.ts';
import { fromOf, readApp } from './source.ts';
import { makeNoun, thenPhrase } from './wordings.ts';
import { withArticle } from './words.ts';

// What is told of runs: how one goes on, how it went, and what the last ones say of an automation.

export interface RunStep {
  readonly id: RunStage;
  readonly label: string;
  /** In seconds. */
  readonly expected: number;
}

/** The steps of a run, in their order. */
export function runSteps(automation: Automation, catalogue: Catalogue): RunStep[] {
  const { make, when, then } = automation;
  const app = readApp(automation, catalogue);
  const step = (id: RunStage, label: string, expected: number, isThere = true): RunStep[] => (isThere ? [{ id, label, expected }] : []);
  const reading = `Reading ${app?.name}`;
  const sending = step('sending', `Sending: ${thenPhrase(automation, catalogue)}`, 15, then !== null);
  if (make.build === 'place') {
    return [
      ...step('reading', reading, 30, modeOf(automation) === 'pick' && app !== undefined),
      ...step('placing', 'Adding it to the board', 10),
      ...sending,
    ];
  }
  const what = make.noun || (contentTypeOf(catalogue, automation) ? withArticle(makeNoun(automation, catalogue)) : 'it');
  const isLocal = make.agent === 'local';
  return [
    ...step('reading', reading, 30, app !== undefined && when?.kind !== 'quazel'),
    ...step('waiting', 'Waiting for your local agent', 15, isLocal),
    ...step('making', isLocal ? `Your local agent is writing ${what}` : `Making ${what}`, isLocal ? 90 : 70),
    ...step('drawing', 'Drawing it on the board', 40),
    ...step('picture', 'Taking a picture of it', 12, then !== null),
    ...sending,
  ];
}

/** A run that somebody watches. Times are in milliseconds. */
export interface Watched {
  readonly start: number;
  readonly stage?: RunStage;
  readonly stageStart?: number;
  /** What each finished stage took. */
  readonly took: Readonly<Partial<Record<RunStage, number>>>;
  readonly run?: AutomationRun;
}

/** A run that is being watched, with what the service says of it now. */
export function watchedWith(watched: Watched, run: AutomationRun, now: number): Watched {
  const stage = run.thenStatus === 'sending' ? 'sending' : run.stage;
  if (stage === watched.stage) return { ...watched, run };
  const { stage: ended, stageStart = watched.start } = watched;
  return { ...watched, run, stage, stageStart: now, took: { ...watched.took, ...(ended && { [ended]: now - stageStart }) } };
}

/** The last stage has taken its time too. */
export function endedWith(watched: Watched, run: AutomationRun, now: number): Watched {
  const last = watchedWith(watched, run, now);
  const { stage, stageStart = last.start, took } = last;
  return stage ? { ...last, took: { ...took, [stage]: now - stageStart } } : last;
}

/** The stages in the order in which they come. */
const stages: readonly RunStage[] = ['reading', 'waiting', 'making', 'placing', 'drawing', 'picture', 'sending'];

export interface RunView {
  readonly label: string;
  /** In whole percent. */
  readonly share: number;
  readonly time: number;
  readonly steps: readonly { readonly label: string; readonly state: 'done' | 'now' | 'todo'; readonly time?: number }[];
  /** What has been made can be looked at already. */
  readonly boardId?: string;
}

/** How far a run has come. Nobody knows how long a step takes: its share grows ever more slowly until the next one begins. */
export function runView({ start, stage, stageStart = start, took, run }: Watched, steps: readonly RunStep[], now: number): RunView {
  const total = steps.reduce((sum, { expected }) => sum + expected, 0);
  // A run that places items draws them in the step that adds them to the board.
  const index = stage ? steps.findLastIndex(({ id }) => stages.indexOf(id) <= stages.indexOf(stage)) : -1;
  const current = steps[index];
  const creep = (milliseconds: number, expected: number) => 1 - Math.exp(-milliseconds / 1000 / expected);
  const before = steps.slice(0, Math.max(0, index)).reduce((sum, { expected }) => sum + expected, 0);
  const waiting = (milliseconds: number) => total * 0.9 * creep(milliseconds, total) * 0.15;
  // However long it had to wait for its first step, the bar never goes back.
  const progress = current
    ? Math.max(waiting(stageStart - start), before + current.expected * 0.92 * creep(now - stageStart, current.expected))
    : waiting(now - start);
  const picture = steps.findIndex(({ id }) => id === 'picture');
  return {
    label: current?.label ?? (run?.status === 'queued' ? 'Waiting to start' : 'Starting'),
    share: Math.min(99, Math.round((progress / total) * 100)),
    time: now - start,
    steps: steps.map(({ id, label }, at) => {
      if (at === index) return { label, state: 'now', time: now - stageStart };
      return at < index ? { label, state: 'done', time: took[id] } : { label, state: 'todo' };
    }),
    ...(picture >= 0 && index >= picture && run?.boardId && { boardId: run.boardId }),
  };
}

export const durationOf = ({ startedAt, finishedAt }: AutomationRun): number | undefined =>
  startedAt && finishedAt ? Date.parse(finishedAt) - Date.parse(startedAt) : undefined;

/** The usual duration of a run in words. Undefined while too few have ended well. */
export function usualRun(runs: readonly AutomationRun[]): string | undefined {
  const durations = runs
    .filter(({ status }) => status === 'done')
    .map(durationOf)
    .filter((duration) => duration !== undefined)
    .sort((one, other) => one - other);
  if (durations.length < 3) return undefined;
  const [low = 0, high = 0] = [durations[Math.floor((durations.length - 1) / 2)], durations[Math.ceil((durations.length - 1) / 2)]];
  const seconds = (low + high) / 2000;
  return seconds < 90 ? `about ${Math.max(1, Math.round(seconds / 10) * 10)} sec` : `about ${Math.round(seconds / 60)} min`;
}

export type Tone = '' | 'live' | 'busy' | 'ok' | 'warn' | 'err' | 'off';

/** The state of an automation in a word or two. `saved` is what the service has of it. */
export function pillOf(
  saved: Pick<Automation, 'active' | 'pausedReason' | 'when'> | undefined,
  runs: readonly Pick<AutomationRun, 'status'>[],
  isWatched: boolean,
): { readonly text: string; readonly tone: Tone } {
  if (isWatched) return { text: 'Running', tone: 'busy' };
  if (!saved) return { text: 'Not saved', tone: '' };
  if (!saved.active && saved.pausedReason) return { text: 'Paused', tone: 'warn' };
  if (runs[0]?.status === 'failed') return { text: 'Last run failed', tone: 'err' };
  if (saved.when?.kind === 'manual') return { text: 'Runs when you press Run', tone: 'live' };
  return saved.active ? { text: 'On', tone: 'live' } : { text: 'Off', tone: '' };
}

const states: Readonly<Record<AutomationRun['status'], readonly [string, Tone]>> = {
  done: ['Made it', 'ok'],
  skipped: ['Skipped', 'warn'],
  failed: ['Failed', 'err'],
  running: ['Running', 'busy'],
  queued: ['Waiting', 'busy'],
};

export interface RecentRun {
  readonly when: string;
  readonly label: string;
  readonly tone: Tone;
  readonly detail: string;
  readonly took: number | undefined;
  readonly credits: number;
  readonly boardId: string | undefined;
  readonly itemIds: readonly string[];
  readonly boardTitle: string;
}

/** The latest three, as the builder lists them. */
export const recentRuns = (runs: readonly AutomationRun[]): RecentRun[] =>
  runs.slice(0, 3).map((run) => {
    const { status, createdAt, boardTitle, reason, credits, boardId, itemIds = [] } = run;
    // A newer service may know another state.
    const [label, tone] = Object.hasOwn(states, status) ? states[status] : ([status, 'off'] as const);
    const detail = (status === 'done' ? boardTitle : reason) ?? '';
    return {
      when: createdAt,
      label,
      tone,
      detail,
      took: durationOf(run),
      credits,
      boardId,
      itemIds,
      boardTitle: boardTitle || 'the board',
    };
  });

/** How a run went, in one sentence. */
export function runText(run: AutomationRun, automation: Pick<Automation, 'then'>, catalogue: Catalogue): string {
  const { status, thenStatus, thenReason, reason = '' } = run;
  if (status !== 'done') return `${status === 'skipped' ? 'Skipped' : 'Did not finish'}: ${reason}`;
  const phrase = thenPhrase(automation, catalogue);
  if (thenStatus === 'waiting') return `Made it. It waits for you to ${phrase}.`;
  if (thenStatus === 'sent') return `Made it, then did this: ${phrase}.`;
  return thenStatus === 'failed' ? `Made it, but it was not sent: ${thenReason ?? ''}` : 'Made it.';
}

/** The steps of a run that has ended, with what each took. What was not sent is not ticked. */
export const endedSteps = (steps: readonly RunStep[], { took }: Watched, { thenStatus }: AutomationRun): RunView['steps'] =>
  steps.map(({ id, label }) => ({ label, state: id === 'sending' && thenStatus !== 'sent' ? 'todo' : 'done', time: took[id] }));

/** Whether a run has ended, so that nothing is left to wait for. */
export const hasEnded = (run: AutomationRun): boolean => !isUnderWay(run);

/** What an automation starts with, an app, Quazel or the clock, as its picture shows it. */
export const startOf = (automation: Automation): string => {
  const from = fromOf(automation);
  return from?.kind === 'app' ? from.app : (from?.kind ?? 'none');
};
