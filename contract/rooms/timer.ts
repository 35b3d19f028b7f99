/** The countdown of a board. Times of day are milliseconds, durations whole seconds, but for `pausedTime`. */
export interface TimerState {
  title: string;
  totalTime: number;
  originalTime: number;
  remainingTime: number;
  /** The timer has begun and not ended; it may be paused. */
  isRunning: boolean;
  isPaused: boolean;
  isCompleted: boolean;
  /** When it was last started or resumed. */
  startTime: number;
  /** The milliseconds that it had run before that. */
  pausedTime: number;
  settings: { sound: boolean; position: string };
}

export const timerCommands = [
  'starttimer',
  'pausetimer',
  'resumetimer',
  'stoptimer',
  'closetimer',
  'completetimer',
  'restarttimer',
] as const;
export type TimerCommand = (typeof timerCommands)[number];

export interface TimerSync {
  data: { type: TimerCommand; timerObj: TimerState };
  /** An addition: the service's clock as it sent this, by which `startTime` is then to be read. */
  serviceTime?: number;
}

export const idleTimer: TimerState = {
  title: '',
  totalTime: 0,
  originalTime: 0,
  remainingTime: 0,
  startTime: 0,
  pausedTime: 0,
  isRunning: false,
  isPaused: false,
  isCompleted: false,
  settings: { sound: true, position: 'top-right' },
};

/** The whole seconds that are left. */
export function remainingOf({ isRunning, isPaused, totalTime, startTime, pausedTime }: TimerState, now: number): number {
  const elapsed = pausedTime + (isPaused ? 0 : Math.max(0, now - startTime));
  return isRunning ? Math.max(0, totalTime - Math.floor(elapsed / 1000)) : 0;
}

/** What a command makes of a timer, in a window and in the service alike. One that does not fit answers the very same state. */
export function timerAfter(type: TimerCommand, timer: TimerState, now: number): TimerState {
  const { isRunning, isPaused, originalTime, startTime, pausedTime } = timer;
  const ended = { ...timer, isRunning: false, isPaused: false, isCompleted: true, remainingTime: 0 };
  switch (type) {
    case 'starttimer':
    case 'restarttimer': {
      const times = { totalTime: originalTime, remainingTime: originalTime, startTime: now, pausedTime: 0 };
      return originalTime > 0 ? { ...timer, ...times, isRunning: true, isPaused: false, isCompleted: false } : timer;
    }
    case 'pausetimer': {
      const held = { isPaused: true, pausedTime: pausedTime + now - startTime, remainingTime: remainingOf(timer, now) };
      return isRunning && !isPaused ? { ...timer, ...held } : timer;
    }
    case 'resumetimer':
      return isRunning && isPaused ? { ...timer, isPaused: false, startTime: now } : timer;
    case 'completetimer':
      return isRunning ? ended : timer;
    case 'stoptimer':
      return isRunning ? { ...ended, pausedTime: 0 } : timer;
    case 'closetimer':
      return { ...ended, isCompleted: false, pausedTime: 0 };
  }
}
