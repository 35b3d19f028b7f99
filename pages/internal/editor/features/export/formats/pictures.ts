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
  return new Blob([zipSync(files, { level: 0 })], { type: 'application/zip' });
}

/** The second of two equal names gets a number. None is a path. */
export function fileNames(pageNames: readonly string[]): string[] {
  const taken = new Set<string>();
  return pageNames.map((pageName) => {
    // A name has 255 bytes at most, and a letter up to four.
    const name = sanitizeFilename([...pageName.normalize().trim()].slice(0, 60).join(''), 'Page');
    let unique = name;
    for (let number = 2; taken.has(unique.toLowerCase()); number++) unique = `${name} ${number}`;
    taken.add(unique.toLowerCase());
    return unique;
  });
}
