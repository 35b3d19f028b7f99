import { diff3Merge } from 'node-diff3';
import { joinOps, type Op } from './ops.ts';

/** What two people have made of one content: line by line, and where both changed a line, word by word. Of the same word both stay. */
export function mergeOps(base: readonly Op[], mine: readonly Op[], theirs: readonly Op[]): Op[] {
  const words = (lines: string[]) => lines.flatMap((line) => line.split('\n'));
  const merged = diff3Merge(linesOf(mine), linesOf(base), linesOf(theirs)).flatMap(({ ok = [], conflict }) =>
    conflict ? mergeWords(words(conflict.o), words(conflict.a), words(conflict.b)) : words(ok),
  );
  return joinOps(merged.map((word) => JSON.parse(word)));
}

const mergeWords = (base: string[], mine: string[], theirs: string[]) =>
  diff3Merge(mine, base, theirs).flatMap(({ ok = [], conflict }) => (conflict ? [...conflict.b, ...conflict.a] : ok));

/** Each line is the JSON texts of its words, with line feeds between them. */
function linesOf(ops: readonly Op[]): string[] {
  const lines: string[][] = [[]];
  for (const { insert, attributes } of ops) {
    for (const word of typeof insert === 'string' ? (insert.match(/\n|[^\S\n]*\S+|[^\S\n]+/g) ?? []) : [insert]) {
      lines.at(-1)?.push(JSON.stringify({ insert: word, attributes }));
      if (word === '\n') lines.push([]);
    }
  }
  return lines.filter((line) => line.length > 0).map((line) => line.join('\n'));
}
