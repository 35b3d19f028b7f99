import { z } from 'zod';
import type { SpokenWord } from '#contract/ai/media.ts';
import { VOICES } from '#contract/powerups/design/scenes.ts';
import { namesInSetting } from './Media.ts';

/** What the server calls one of our voices. One that has fewer gives them in turn. */
export function serverVoice(voice: (typeof VOICES)[number]): string {
  const names = namesInSetting(process.env.QZ_AI_VOICES);
  return names[VOICES.indexOf(voice) % names.length] ?? voice;
}

const timed = z.object({ audio: z.base64(), words: z.array(z.object({ word: z.string(), start: z.number(), end: z.number() })) });

/** A server answers the file alone, or as JSON with the time of each word. */
export function readSpeech(answer: Uint8Array): { readonly content: Uint8Array; readonly words?: SpokenWord[] } {
  if (answer[0] !== '{'.charCodeAt(0)) return { content: answer };
  const { audio, words } = timed.parse(JSON.parse(Buffer.from(answer).toString()));
  return { content: Buffer.from(audio, 'base64'), words: words.map(({ word, start, end }) => [start, end, word.trim()]) };
}

/** How long the pauses between two words are, in letters that take as long. */
const pauses: readonly (readonly [RegExp, number])[] = [
  [/[.!?…]["'»”)]*$/, 6],
  [/[,;:–—]$/, 3],
];

/** Estimates when each word of a recording is said, from its length alone: long words take longer, and a sentence ends with a pause. */
export function timeWords(line: string, seconds: number): SpokenWord[] {
  const words = line.split(/\s+/).filter(Boolean);
  const lengths = words.map((word) => word.length + 1);
  const after = words.map((word, index) => (index < words.length - 1 ? (pauses.find(([end]) => end.test(word))?.[1] ?? 0) : 0));
  const letter = seconds / [...lengths, ...after].reduce((sum, each) => sum + each, 0);
  let at = 0;
  return words.map((word, index) => {
    const start = at;
    const end = start + (lengths[index] ?? 0) * letter;
    at = end + (after[index] ?? 0) * letter;
    return [round(start), round(end), word];
  });
}

const round = (time: number) => Math.round(time * 100) / 100;
