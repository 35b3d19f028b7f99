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

/** Their numbers keep them in their order. None is a path. */
export function fileNames(pageNames: readonly string[]): string[] {
  const digits = Math.max(2, String(pageNames.length).length);
  return pageNames.map((pageName, index) => {
    // A name has 255 bytes at most, and a letter up to four.
    const name = sanitizeFilename([...pageName.normalize().trim()].slice(0, 60).join(''), 'Page');
    return `${String(index + 1).padStart(digits, '0')} ${name}`;
  });
}
