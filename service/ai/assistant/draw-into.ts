import { isDeepStrictEqual } from 'node:util';
import type { WorkStep } from '#contract/ai/board-work.ts';
import { madeNames, thingOf } from '#contract/ai/things.ts';
import { htmlEncode } from '#contract/markup.ts';
import { type PageThing, writerFor } from './page-in-words.ts';
import type { TurnPlace } from './page-turn.ts';

interface Illustrated {
  readonly step: WorkStep;
  /** Why some pictures are missing. */
  readonly problem?: string | undefined;
}

/** Draws the pictures that a thing lacks. All else stays as its people have made it. */
export async function drawInto(
  { cid, type, content }: PageThing,
  things: readonly PageThing[],
  illustrate: NonNullable<TurnPlace['illustrate']>,
): Promise<Illustrated> {
  const empty = things.filter(({ section, type, text, shows }) => section === cid && type === 'QZ_ImageComp' && text && !shows);
  if (empty.length > 0) return fillFrame(empty, illustrate);
  const kind = madeNames.find((name) => {
    const { hasPictures, comp, also = [] } = thingOf(name);
    return hasPictures && [comp, ...also].includes(type);
  });
  if (kind === 'video') throw new Error('A video is arranged around its pictures: make it anew with them, and remove this one.');
  const changing = writerFor({ type, content })?.changes;
  if (!kind || changing?.as !== 'lines') throw new Error('This has no place for a picture.');
  const present = changing.write(changing.read(content), structuredClone(content));
  const { problem, ...written } = await illustrate(type, present);
  if (isDeepStrictEqual(written, present)) throw new Error(String(problem ?? 'This has no place for another picture.'));
  return { step: { do: 'fill', cid, data: written, removed: [] }, ...(problem !== undefined && { problem: String(problem) }) };
}

/** What lies in a frame are things of their own, and the empty pictures say what they are to show. */
async function fillFrame(empty: readonly PageThing[], illustrate: NonNullable<TurnPlace['illustrate']>): Promise<Illustrated> {
  const c = empty.map(({ cid, type, text = '' }) => ({ t: type, id: cid, text: htmlEncode(text) }));
  const { generatedui, problem } = await illustrate('genmoodboard', { generatedui: JSON.stringify({ c }) });
  const pieces: Record<string, unknown>[] = JSON.parse(String(generatedui)).c;
  const drawn = pieces.flatMap(({ id, iid, oes }) => (iid ? { id, iid, oes, showAltText: false } : []));
  if (drawn.length === 0) throw new Error(String(problem));
  return { step: { do: 'edit', c: drawn, removed: [], isFree: true }, ...(problem !== undefined && { problem: String(problem) }) };
}
