// A run of an automation, as the service tells it. Dates are texts.

export type RunStatus = 'queued' | 'running' | 'done' | 'skipped' | 'failed';

export type RunStage = 'reading' | 'waiting' | 'making' | 'placing' | 'drawing' | 'picture' | 'sending';

/** How it is with the last step, which sends what was made. A step that waits for its owner's tap is "waiting". */
export type ThenStatus = 'waiting' | 'sending' | 'sent' | 'failed';

/** What has started it. */
export const triggerKinds = { schedule: 'On schedule', app: 'By the app', quazel: 'By Quazel', manual: 'By hand' } as const;
export type TriggerKind = keyof typeof triggerKinds;

export interface AutomationRun {
  readonly id: string;
  readonly status: RunStatus;
  readonly stage?: RunStage;
  readonly thenStatus?: ThenStatus;
  readonly thenReason?: string;
  /** The run was cut off while it was sending, so the result may have arrived. */
  readonly mayHaveArrived?: boolean;
  /** The address at which one sees what was sent. */
  readonly thenRef?: string;
  /** Why it was skipped, or did not finish. */
  readonly reason?: string;
  readonly createdAt: string;
  readonly startedAt?: string;
  readonly finishedAt?: string;
  readonly boardId?: string;
  readonly boardTitle?: string;
  readonly itemIds?: readonly string[];
  readonly triggerKind: TriggerKind;
  /** The AI credits that it has used. */
  readonly credits: number;
}

export const isUnderWay = ({ status, thenStatus }: Pick<AutomationRun, 'status' | 'thenStatus'>): boolean =>
  status === 'queued' || status === 'running' || thenStatus === 'sending';
