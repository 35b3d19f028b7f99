import { make } from '#contract/ai/board-work.ts';
import { noModelFor } from '#contract/ai/missing-models.ts';
import { type MadeName, thingOf } from '#contract/ai/things.ts';
import { shapeInWords } from '../layouts/shape-in-words.ts';
import { Media } from '../media/Media.ts';
import { Pictures } from '../pictures/Pictures.ts';
import { findWriter, modelInstructions, writerOf } from '../writers.ts';
import type { Workplace } from './Workplace.ts';

/** The class of a component, or the `aitype`, by which a thing is asked for. */
export const askedFor = (kind: MadeName, isBoard: boolean): string => {
  const { onBoard, comp, aitype = '' } = thingOf(kind);
  return (isBoard && onBoard) || comp || aitype;
};

/** Why such a thing cannot be made there, which takes a server of its own or the service. */
export function lackOf(kind: MadeName, { window, query: { inFile } }: Pick<Workplace, 'window' | 'query'>): string | undefined {
  if (inFile && (kind === 'artifact' || thingOf(kind).needsServer)) return 'The service stores these: a local file cannot hold one.';
  if (kind === 'image') return (window.canDraw ?? new Pictures().isThere) ? undefined : noModelFor('pictures');
  // What else the service can make, the program of a user does not know.
  if (window.canDraw !== undefined) return undefined;
  if (kind === 'sound') return new Media().lackOf('sound');
  return kind === 'model3d' ? new Media().lackOf('model') : undefined;
}

/** Each kind that can be made there, with the form of its content and what its writer is told. What takes a server of its own is only described. */
export async function kindsInWords(isBoard: boolean, workplace: Pick<Workplace, 'window' | 'query'>): Promise<string> {
  const kinds = make.shape.kind.options.filter((kind) => lackOf(kind, workplace) === undefined);
  const told = kinds.map(async (kind) => {
    const { label, means = label.toLowerCase() } = thingOf(kind);
    const asked = askedFor(kind, isBoard);
    const name = findWriter(asked);
    const writer = writerOf(asked);
    if (!name || !writer) return `- ${kind} (${means}): { brief: string }`;
    const isSilent = kind === 'video' && workplace.window.canDraw === undefined && new Media().lackOf('voice') !== undefined;
    const lack = isSilent && 'Nobody can read its lines aloud here: say so where the user wants to hear them.';
    const rules = [(await modelInstructions(name)).instructions, writer.told?.({ asked, data: {} }), lack].filter(Boolean).join(' ');
    return `- ${kind} (${means}): ${shapeInWords(writer.answers)}\n${rules}`;
  });
  return (await Promise.all(told)).join('\n');
}
