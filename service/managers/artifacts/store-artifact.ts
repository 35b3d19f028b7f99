/*
 * Stores an artifact's files as sent from outside, whole or merged into what is already stored,
 * and answers the fields of its tile. Everything happens inside one Artifacts.change for the cid:
 * the present version is looked up, the sent files are read over it, and the result is added. A
 * change that answers nothing means the cid is taken, which becomes a refusal.
 */
import { randomUUID } from 'node:crypto';
import type { z } from 'zod';
import type { ArtifactFiles } from '#contract/ai/agent-frames.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { Caller } from '../../base/Caller.ts';
import { inTime } from '../../base/in-time.ts';
import { parseJSON } from '../../base/parse-json.ts';
import { Refusal } from '../../Refusal.ts';
import { Artifacts, type StoredArtifact, type WrittenArtifact } from './Artifacts.ts';
import { faultIn } from './faults.ts';
import { type artifactChange, readWrittenArtifact, tileFields } from './write-artifact.ts';

interface Stored extends z.output<typeof artifactChange> {
  readonly files: ArtifactFiles;
  /** Files that are not sent stay as they are. */
  readonly merge: boolean;
}

/** Keeps what a user's own agent has written. Answers the fields of its tile, or refuses with the exact fault. */
export async function storeArtifact({ service }: Caller, projectId: string, stored: Stored): Promise<Record<string, unknown>> {
  const artifacts = service.use(Artifacts);
  const { cid = randomUUID(), files, merge } = stored;
  const answer = await artifacts.change(cid, async () => {
    const before = artifacts.present(projectId, cid, stored);
    if (merge && !before) throw new Refusal('there is nothing stored to merge into');
    const written = inTime(() => read(files, merge ? before : undefined));
    return tileFields(artifacts.add(projectId, cid, written, before), before);
  });
  if (!answer) throw new Refusal('somebody else is modifying this artifact right now');
  return answer;
}

function read({ 'index.html': page, 'data.json': data }: ArtifactFiles, before?: StoredArtifact): WrittenArtifact {
  if (!page && !before) throw new Refusal('index.html is missing');
  // An empty index.html counts as not sent. In a merge the stored page then stays, with its title,
  // width and height.
  const written = page || !before ? readWrittenArtifact(page ?? '') : before;
  const fault = faultIn(written.page);
  if (fault) throw new Refusal(fault);
  // Without data.json, the data found in the page wins over the stored data. A data.json that is
  // sent decides alone: "{}" or an empty text gives '' and so clears what was stored.
  return { ...written, data: data === undefined ? written.data || before?.data || '' : dataOf(data) };
}

function dataOf(text: string): string {
  try {
    const data: unknown = parseJSON(text || '{}');
    if (!isRecord(data)) throw new Error('it has to be an object');
    return Object.keys(data).length > 0 ? JSON.stringify(data) : '';
  } catch (error) {
    throw new Refusal(`data.json cannot be read: ${(error as Error).message}`);
  }
}
