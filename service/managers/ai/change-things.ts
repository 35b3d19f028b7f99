import { edit } from '#contract/ai/board-work.ts';
import { editInShort } from '../../ai/assistant/edit-in-short.ts';
import { piecesIn, pieceWords } from '../../ai/layouts/frame-lines.ts';
import type { AnyAsking } from '../../ai/Requests.ts';

const instructions =
  'You change things on a board or a screen as the user asks. Each has a number, its kind, its words, its place (left, top, width × height) and its colour. Answer only what changes; what is new gets its place among them.';

/** Changes some things of a page, which come as a layout in the short form. Answers what changes, by their ids. */
export async function changeThings({ model, data, signal }: AnyAsking): Promise<Record<string, unknown>> {
  const { layout, userPrompt: words = data.prompt, instructions: skill, modeltype } = data;
  const things = piecesIn(layout);
  const content = things.map((thing, index) => {
    const { t, x, y, w, h, fc, fontColor } = thing;
    const kind = String(t)
      .slice(0, 100)
      .replace(/^QZ_|\d*(_(?:ID|html))?$/g, '');
    const colours = [[fc].flat()[0], fontColor && `letters ${fontColor}`].filter(Boolean).join(', ');
    return `${index + 1} ${kind} ${JSON.stringify(pieceWords(thing))} ${x}, ${y}, ${w} × ${h} ${colours}`.trim();
  });
  const answer = await model.fill(edit.omit({ at: true }), {
    instructions: [instructions, skill].filter(Boolean).join('\n\n'),
    words,
    content: content.join('\n'),
    signal,
    ...(modeltype && { model: modeltype }),
  });
  const named = (id: number) => {
    const { id: cid, t } = things[id - 1] ?? {};
    return { cid: String(cid ?? ''), type: String(t) };
  };
  const { c, removed } = editInShort({ ...answer, at: 'exact' }, named);
  return { generatedui: JSON.stringify({ c, removed: removed.map((id) => ({ id })) }) };
}
