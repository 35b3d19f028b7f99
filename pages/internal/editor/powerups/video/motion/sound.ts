import { rounded } from '#contract/powerups/design/fields.ts';
import type { DesignDocument, DesignPage } from '#contract/powerups/design.ts';
import { clipLength } from '#contract/powerups/video.ts';

import { scenes } from './scenes.ts';

/** How loud a sound is: seconds of the video, each with its gain. */
export type GainEnvelope = readonly (readonly [time: number, gain: number])[];

export interface SoundItem {
  readonly src: string;
  /** When it starts in the video, and for how long it plays. */
  readonly at: number;
  readonly dur: number;
  /** Seconds into the sound at that start. */
  readonly off: number;
  readonly env: GainEnvelope;
}

/** Music under a voice has this much of its volume. */
const ducked = 0.25;
/** In seconds, how long music takes to make way. */
const duckTime = 0.3;
/** In seconds, at the end of the video. */
const fadeTime = 1;

export function gainAt(envelope: GainEnvelope | undefined, time: number): number {
  const [first, last] = [envelope?.[0], envelope?.at(-1)];
  if (!envelope || !first || !last) return 1;
  if (time <= first[0]) return first[1];
  const next = envelope.findIndex(([at]) => at >= time);
  const [before, after] = [envelope[next - 1], envelope[next]];
  if (!before || !after) return last[1];
  return after[0] === time ? after[1] : before[1] + ((after[1] - before[1]) * (time - before[0])) / (after[0] - before[0]);
}

/** Which sounds play when: what is read aloud, the recordings, and the music over all of it. */
export function audioPlan(document: Pick<DesignDocument, 'pages' | 'video'>): { items: SoundItem[] } {
  const played = scenes(document);
  const length = played.reduce((sum, { dur }) => sum + dur, 0);
  const level = document.video?.voice?.vol ?? 1;
  const constant = (at: number, dur: number, gain: number): GainEnvelope => [
    [at, gain],
    [at + dur, gain],
  ];
  const voices = played.flatMap(({ i, t0, dur }): SoundItem[] => {
    const { src, at = 0, dur: spoken = 0 } = document.pages[i]?.vo ?? {};
    const start = t0 + Math.min(at, dur);
    // A voice that is longer than its scene is heard to its end, as its captions show.
    const heard = Math.min(spoken, length - start);
    return src && heard > 0 ? [{ src, at: start, dur: heard, off: 0, env: constant(start, heard, level) }] : [];
  });
  const recordings = played.flatMap(({ i, t0, dur }) =>
    (document.pages[i]?.els ?? []).flatMap((element): SoundItem[] => {
      if (element.type !== 'clip' || !element.src || element.hidden || element.vol === 0) return [];
      const heard = Math.min(dur, clipLength(element) || dur);
      return heard > 0
        ? [{ src: element.src, at: t0, dur: heard, off: element.trim?.[0] ?? 0, env: constant(t0, heard, element.vol ?? 1) }]
        : [];
    }),
  );
  return { items: [...voices, ...recordings, ...musicOver(document, voices, length)] };
}

/** The music, which begins anew until the video ends. */
function musicOver({ video }: Pick<DesignDocument, 'video'>, voices: readonly SoundItem[], length: number): SoundItem[] {
  const music = video?.music;
  if (!music || length <= 0) return [];
  const { src, vol, duck } = music;
  const round = music.dur || length;
  const env: [number, number][] = [[0, vol]];
  for (const { at, dur } of duck ? voices : []) {
    const last = env.at(-1) as [number, number];
    // Between two voices that follow closely it stays low.
    if (last[0] > at - duckTime && env.length > 1) env.pop();
    else env.push([Math.max(0, at - duckTime), vol], [at, vol * ducked]);
    env.push([at + dur, vol * ducked], [at + dur + duckTime, vol]);
  }
  const fadeFrom = Math.max(0, length - fadeTime);
  const end = gainAt(env, fadeFrom);
  const faded: GainEnvelope = [...env.filter(([at]) => at < fadeFrom), [fadeFrom, end], [length, 0]];
  return Array.from({ length: Math.ceil(length / round) }, (_, index) => ({
    src,
    at: index * round,
    dur: Math.min(round, length - index * round),
    off: 0,
    env: faded,
  }));
}

/** How long a scene must be for what is read in it. */
export const voFit = ({ vo }: Pick<DesignPage, 'vo'>): number => (vo?.src ? rounded(vo.at + (vo.dur ?? 0)) : 0);
