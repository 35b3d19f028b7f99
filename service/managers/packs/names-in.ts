import { decodeMarkup } from '#contract/markup.ts';
import { countValues, mostValues } from '#contract/plain-data.ts';
import { readArtifact } from '#contract/powerups/artifact/record.ts';
import { decodeDocument } from '#contract/powerups/document.ts';
import { readPrototype } from '#contract/powerups/prototype.ts';
import type { ArtifactName } from '../artifacts/Artifacts.ts';

const artifact = /(<property name="artifactData"[^<>]*>)([^<]+)(?=<)/g;
const prototype = /(<property name="prototypeData"[^<>]*>)([^<]+)(?=<)/g;

/** How many values people share in all applications of a page at most. */
const mostShared = 4 * mostValues;

/** No page shows more pictures than that, and whoever names more keeps everybody waiting. */
const mostNames = 10_000;

/** What the second group of the pattern finds in components. */
export function namesIn(data: string, pattern: RegExp): string[] {
  const names = new Set<string>();
  for (const [, , name = ''] of data.matchAll(pattern)) if (names.add(name).size >= mostNames) break;
  return [...names];
}

/** The names of the applications and prototypes that components run. `seen` counts over several texts. */
export function artifactsNamedIn(data: string, seen = { values: 0 }): ArtifactName[] {
  const recordsIn = (pattern: RegExp) =>
    namesIn(data, pattern)
      .map(decodeMarkup)
      .filter((record) => {
        seen.values += countValues(record, mostShared);
        return seen.values <= mostShared;
      });
  return [
    ...recordsIn(artifact).map((record) => nameOf(readArtifact(record).pointer)),
    ...recordsIn(prototype).flatMap((record) => nameOfPrototype(record) ?? []),
  ];
}

const nameOf = ({ cid, token, rev, dataRev }: ArtifactName): ArtifactName => ({ cid, token, rev, dataRev });

function nameOfPrototype(record: string): ArtifactName | undefined {
  try {
    const { pointer } = readPrototype(decodeDocument(record));
    return pointer && { cid: pointer.cid, token: pointer.token, rev: Number(pointer.version), dataRev: 0 };
  } catch {
    return undefined;
  }
}
