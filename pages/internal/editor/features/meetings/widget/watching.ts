import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { Peer } from '#contract/rooms/signalling.ts';
import type { Quality } from '../client/wording.ts';

/** The people who were announced in this page, so that somebody who comes back is not announced again. */
const seenPeers = new Set<string>();

/** Announces new participants; those who come together get one note. */
export class Arrivals {
  private pendingJoins: string[] = [];
  private timer = 0;
  private isFirst = true;

  constructor(
    private readonly projectId: string,
    private readonly lifetime: AbortSignal,
  ) {}

  note(others: readonly Peer[]): void {
    const keyOf = ({ clientid }: Peer) => `${this.projectId} ${clientid}`;
    const arrived = others.filter((peer) => !seenPeers.has(keyOf(peer)));
    for (const peer of arrived) seenPeers.add(keyOf(peer));
    if (!this.isFirst && arrived.length > 0) {
      this.pendingJoins.push(...arrived.map(({ displayName }) => displayName || 'Someone'));
      clearTimeout(this.timer);
      this.timer = window.setTimeout(() => this.lifetime.aborted || this.showJoinNote(), 1500);
    }
    this.isFirst = false;
  }

  private showJoinNote(): void {
    const names = this.pendingJoins.splice(0);
    display_ActionIndicator(`${names.length > 2 ? `${names[0]} and ${names.length - 1} others` : names.join(' and ')} joined`);
  }
}

/** A bad stretch is told once, and not at its first sample. */
export class QualityWatch {
  level: Quality | undefined;
  private poorSamples = 0;
  private noticeAt = Number.NEGATIVE_INFINITY;

  take(level: Quality): void {
    this.level = level;
    this.poorSamples = level === 'poor' ? this.poorSamples + 1 : 0;
    if (this.poorSamples !== 2 || Date.now() - this.noticeAt < 60_000) return;
    this.noticeAt = Date.now();
    display_ActionIndicator('Your connection is unstable');
  }
}

/** Tells whether somebody speaks into a stream. A cough or a chair is too short for it. */
export function watchSpeech(stream: MediaStream, lifetime: AbortSignal, hear: (isSpeaking: boolean) => void): void {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: 512 });
  context.createMediaStreamSource(stream).connect(analyser);
  const bins = new Uint8Array(analyser.frequencyBinCount);
  let loudSamples = 0;
  const timer = setInterval(() => {
    analyser.getByteFrequencyData(bins);
    loudSamples = bins.reduce((sum, bin) => sum + bin, 0) / bins.length > 18 ? loudSamples + 1 : 0;
    hear(loudSamples >= 2);
  }, 400);
  lifetime.addEventListener('abort', () => {
    clearInterval(timer);
    void context.close();
    hear(false);
  });
}
