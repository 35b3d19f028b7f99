/*
 * Puts steps and calls into one line of English: an undo first, then one sentence of counts, then
 * a sentence for each rename. Parts with nothing to say are false or empty and are filtered out,
 * so the result can be empty.
 */
import type { WorkStep } from './board-work.ts';
import type { WindowCall } from './hands.ts';

/** What is done by these steps and calls, for an answer of a model that says nothing itself. */
export const sumUp = (steps: readonly WorkStep[], calls: readonly WindowCall[] = []): string =>
  [
    calls.some(({ name }) => name === 'undo') && 'I have taken that back.',
    sumUpSteps(steps),
    ...steps.map((step) => step.do === 'rename' && `“${step.name}” is called “${step.to}” now.`),
  ]
    .filter(Boolean)
    .join(' ');

function sumUpSteps(steps: readonly WorkStep[]): string {
  const titles = steps.flatMap((step) => (step.do === 'show' ? `“${step.title}”` : []));
  const drawn = steps.flatMap((step) => (step.do === 'edit' ? step.c : [])) as readonly { readonly id?: string; readonly t?: string }[];
  // A record of nothing but these keys is a move: { id, x } counts as moved, { id, x, text } as
  // changed.
  const isMove = (record: object) => Object.keys(record).every((key) => ['id', 'x', 'y'].includes(key));
  const arranged = steps.flatMap((step) => (step.do === 'arrange' ? step.groups.flatMap(({ items }) => items) : []));
  const written = steps.flatMap((step) => (step.do === 'fill' ? step.cid : []));
  // The keys are the verbs of the sentence, in its order. Sets count a thing once, however many
  // steps touch it.
  const counts = {
    added: drawn.filter(({ t }) => t).length,
    copied: steps.flatMap((step) => (step.do === 'copy' ? step.cids : [])).length,
    changed: new Set([...written, ...drawn.flatMap((record) => (record.t || isMove(record) ? [] : record.id))]).size,
    moved: new Set([...arranged, ...drawn.flatMap((record) => (isMove(record) ? record.id : []))]).size,
    removed: steps.flatMap((step) => (step.do === 'edit' ? step.removed : [])).length,
  };
  const list = new Intl.ListFormat('en');
  const told = Object.entries(counts).flatMap(([does, count]) => (count ? `${does} ${count === 1 ? '1 thing' : `${count} things`}` : []));
  if (titles.length > 0) told.unshift(`made ${list.format(titles)}`);
  return told.length > 0 ? `I have ${list.format(told)}.` : '';
}
