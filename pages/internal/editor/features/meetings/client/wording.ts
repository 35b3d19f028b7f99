import type { MeetingStats } from '#contract/rooms/signalling.ts';

export type MicProblem = 'denied' | 'insecure' | 'missing' | 'failed';
export type Quality = 'good' | 'fair' | 'poor';

const refusals: Record<string, string> = {
  forbidden: 'You have no access to this meeting',
  room_full: 'This meeting is full',
};

/** The message for the `error` with which the service refuses to let somebody join. */
export const statusMessage = (error: string): string => refusals[error] ?? 'Could not join the meeting';

export const noRelay = 'No relay server is set up';

/** The service answers, but its sound and pictures do not get through. */
export const blockedMessage = (hasRelay: boolean): string =>
  `Sound and video cannot get through on this network. ${hasRelay ? 'The relay server does not help' : noRelay}`;

export function micError(error: unknown): MicProblem {
  const { name } = error as Error;
  if (!navigator.mediaDevices) return 'insecure';
  if (name === 'NotAllowedError') return 'denied';
  return name === 'NotFoundError' ? 'missing' : 'failed';
}

export function captureMessage(error: unknown): string {
  const problem = micError(error);
  if (problem === 'insecure') return 'Open the board over https or on localhost to use the microphone';
  return problem === 'failed' ? 'Could not start media for this meeting' : 'Microphone access was blocked';
}

/** The quality of a connection, judged by what speech tolerates, which is far more than video does. */
export function qualityOf({ packetLoss, rtt }: MeetingStats): Quality {
  if (packetLoss > 0.15 || rtt > 600) return 'poor';
  return packetLoss > 0.06 || rtt > 300 ? 'fair' : 'good';
}
