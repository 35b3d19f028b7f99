import { zipSync } from 'fflate';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { pictureFile } from '#editor/canvas/sheets/draw-sheet.ts';
import type { Job } from '../Job.ts';

/** The picture of a single page, or an archive of them. */
export async function writePictures(job: Job): Promise<Blob> {
  const drawn = await job.draw('png');
  const [first, second] = drawn;
  if (first && !second) return pictureFile(first);
  const names = fileNames(drawn.map(({ page }) => page.pageName));
  const files = Object.fromEntries(drawn.map(({ bytes }, index) => [`${names[index]}.png`, bytes]));
  return new Blob([zipSync(files, { level: 0 }) as Uint8Array<ArrayBuffer>], { type: 'application/zip' });
}

/** None is a path, and no two are the same, also where a file system does not tell capitals from small letters. */
export function fileNames(pageNames: readonly string[]): string[] {
  const taken = new Set<string>();
  return pageNames.map((pageName) => {
    // A name has 255 bytes at most, and a letter up to four.
    const stem = sanitizeFilename([...pageName.normalize().trim()].slice(0, 60).join(''), 'Page');
    let name = stem;
    for (let count = 2; taken.has(name.toLowerCase()); count++) name = `${stem} (${count})`;
    taken.add(name.toLowerCase());
    return name;
  });
}
