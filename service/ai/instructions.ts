import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { functionList } from '#contract/powerups/simulator/functions.ts';
import { dayOf, timeZone } from '../base/time-zone.ts';

const texts = new Map(
  Object.entries(import.meta.glob<string>('./{writers,assistant,coding}/*.md', { eager: true, query: '?raw', import: 'default' })).map(
    ([path, text]) => [basename(path, '.md'), text],
  ),
);

/** The instructions for a model by their name: those of the service, or a file of that name in the folder that is set. */
export async function modelInstructions(name: string): Promise<{ readonly instructions: string }> {
  const { QZ_AI_PROMPTS: folder } = process.env;
  const own = folder && (await readFile(join(folder, `${name}.md`), 'utf8').catch(() => undefined));
  return { instructions: filled(own || (texts.get(name) ?? '')) };
}

/** The current day in words, as "Wednesday, 30 December 2026 (2026-12-30)". */
export const todayInWords = (now = new Date()): string =>
  `${now.toLocaleDateString('en-GB', { dateStyle: 'full', timeZone: timeZone() })} (${dayOf(now)})`;

/** `{{today}}` becomes the date, `{{functions}}` what formulas know. */
const filled = (markdown: string): string =>
  markdown
    .replaceAll('{{functions}}', () => functionList)
    .replaceAll('{{today}}', () => todayInWords())
    .trim();
