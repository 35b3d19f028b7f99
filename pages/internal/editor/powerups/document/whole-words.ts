import { joinOps, type Op } from '#contract/powerups/rich-text.ts';

/** A word, or a number with its signs. */
const word = /[\p{L}\p{M}\p{N}]+(?:[.,][\p{N}]+)*/gu;

interface Letters {
  text: string;
  /** The look of each letter, as JSON. */
  readonly looks: string[];
}

/** The runs of text between objects. */
function runsOf(ops: readonly Op[]): (Letters | Op)[] {
  const runs: (Letters | Op)[] = [];
  let run: Letters | undefined;
  for (const op of ops) {
    const { insert, attributes = {} } = op;
    if (typeof insert !== 'string') {
      runs.push(op);
      run = undefined;
      continue;
    }
    if (!run) {
      run = { text: '', looks: [] };
      runs.push(run);
    }
    const look = JSON.stringify(attributes);
    run.text += insert;
    while (run.looks.length < run.text.length) run.looks.push(look);
  }
  return runs;
}

const mixedIn = ({ text, looks }: Letters) =>
  [...text.matchAll(word)].flatMap(({ 0: found, index }) => {
    const own = looks.slice(index, index + found.length);
    return new Set(own).size > 1 ? [{ found, index, own }] : [];
  });

/** Gives each word one look, as the new letters of "900" have none beside the red ones of "800". Words that had several in `known` keep them. */
export function withWholeWords(ops: readonly Op[], known: readonly (readonly Op[])[]): Op[] {
  const mixed = new Set(
    known.flatMap((each) => runsOf(each).flatMap((run) => ('looks' in run ? mixedIn(run).map(({ found }) => found) : []))),
  );
  const whole = runsOf(ops).flatMap((run): Op[] => {
    if (!('looks' in run)) return [run];
    for (const { found, index, own } of mixedIn(run)) {
      if (mixed.has(found)) continue;
      const countOf = (look: string) => own.filter((each) => each === look).length;
      const [look = ''] = own.toSorted((one, other) => countOf(other) - countOf(one) || other.length - one.length);
      run.looks.fill(look, index, index + found.length);
    }
    const starts = run.looks.flatMap((look, index) => (look === run.looks[index - 1] ? [] : index));
    return starts.map((start, index) => ({
      insert: run.text.slice(start, starts[index + 1]),
      attributes: JSON.parse(run.looks[start] ?? '{}'),
    }));
  });
  return joinOps(whole);
}
