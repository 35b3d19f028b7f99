import { mergeOps } from '#common/utils/merge-ops.ts';
import type { Formats, Op } from '#contract/powerups/rich-text.ts';
import { readDocumentAnswer } from './read-document-answer.ts';
import { toMarkdown, withObjects } from './to-markdown.ts';

/** The words that a model is asked to write anew. Objects are not its business. */
export const markdownForModel = (ops: readonly Op[]): string => toMarkdown(ops).replace(/!\[[^\]]*\]\(#object-\d+\)/g, '');

/**
 * The answer of a model with the looks and objects of the words before. Markup stays that the model was not asked to take away, but has
 * left out altogether.
 */
export function withNewWords(answer: string, before: readonly Op[]): Op[] {
  const [asked, answered] = [markdownForModel(before), answer].map((text) => withObjects(readDocumentAnswer(text), before)) as [Op[], Op[]];
  const used = new Set(answered.flatMap(({ attributes = {} }) => Object.keys(attributes)));
  const known = asked.map(({ insert, attributes = {} }) => ({
    insert,
    attributes: Object.fromEntries(Object.entries(attributes).filter(([name]) => used.has(name))),
  }));
  return mergeOps(known, before, dressed(answered, before), true);
}

const word = /[\p{L}\p{N}]+/gu;

/** Each word looks as the same word did; one that is new, as all have looked. */
function dressed(ops: readonly Op[], before: readonly Op[]): Op[] {
  const looks = new Map<string, string>();
  for (const { insert, attributes = {} } of before) {
    const look = JSON.stringify(attributes);
    for (const [text] of typeof insert === 'string' ? insert.matchAll(word) : []) {
      const known = looks.get(text) ?? look;
      looks.set(text, known === look ? look : '{}');
    }
  }
  const [common = '{}', other] = new Set(looks.values());
  const lookOf = (text = ''): string => looks.get(text) ?? (other ? '{}' : common);
  return ops.flatMap(({ insert, attributes }) => {
    if (typeof insert !== 'string') return [{ insert, ...(attributes && { attributes }) }];
    const parts = insert.match(/\n|[\p{L}\p{N}]+|[^\p{L}\p{N}\n]+/gu) ?? [];
    return parts.map((part, index): Op => {
      // What parts two words looks like both.
      const [last, next] = part.match(word) ? [part, part] : [parts[index - 1], parts[index + 1]];
      const look: Formats = part !== '\n' && lookOf(last) === lookOf(next) ? JSON.parse(lookOf(last)) : {};
      return { insert: part, attributes: { ...attributes, ...look } };
    });
  });
}
