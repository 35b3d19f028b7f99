import { mkdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Page } from 'playwright';
import { expect } from 'vitest';

type Look = 'dark' | 'light';

/** Takes pictures of a page for people to look at, where "QZ_PHOTOS=FOLDER" asks for them. The page then looks as before. */
export async function photograph(page: Page, name: string, looks: readonly Look[] = ['dark', 'light']): Promise<void> {
  if (!process.env.QZ_PHOTOS) return;
  const isDark = await page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches);
  for (const colorScheme of looks) {
    await page.emulateMedia({ colorScheme });
    await keepToLookAt(`${name}-${colorScheme}.png`, await page.screenshot({ animations: 'disabled' }));
  }
  await page.emulateMedia({ colorScheme: isDark ? 'dark' : 'light' });
}

/** Keeps a file that a test has made, beside its pictures. */
export async function keepToLookAt(name: string, bytes: Uint8Array): Promise<void> {
  if (!process.env.QZ_PHOTOS) return;
  const folder = join(process.env.QZ_PHOTOS, basename(expect.getState().testPath ?? '', '.test.ts'));
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, name), bytes);
}
