import { access, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inject } from 'vitest';
import { soon } from './patience.ts';

/** A folder for all test files of this run: the first that needs it fills it, and the others wait for that. */
export async function madeOnce(name: string, make: (folder: string) => Promise<void>): Promise<string> {
  const folder = join(inject('shared'), name);
  const mark = `${folder}.made`;
  const isFirst = await mkdir(folder).then(
    () => true,
    () => false,
  );
  if (isFirst) await make(folder).then(() => writeFile(mark, ''));
  await soon(() => access(mark));
  return folder;
}
