import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { recordingOf } from '#contract/records/PinEntry.ts';

/**
 * The recordings in a project folder whose comments no text of it has any more, by their paths. The folder keeps them, as undoing may bring
 * the comment back, but no file takes them along.
 */
export async function findDeletedRecordings(folder: string): Promise<ReadonlySet<string>> {
  const names = await readdir(join(folder, 'images')).catch(() => []);
  const recordings = names.flatMap((name) => {
    const { commentid } = recordingOf(name) ?? {};
    return commentid ? [{ path: join('images', name), commentid }] : [];
  });
  let deleted = recordings;
  const files = recordings.length > 0 ? await readdir(folder, { recursive: true }) : [];
  for (const file of files.filter((path) => /\.(?:xml|json)$/.test(path))) {
    const text = await readFile(join(folder, file), 'utf8');
    deleted = deleted.filter(({ commentid }) => !text.includes(commentid));
  }
  return new Set(deleted.map(({ path }) => path));
}
