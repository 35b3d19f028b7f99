import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { thingNames, thingOf } from '#contract/ai/things.ts';
import { functionList } from '#contract/powerups/simulator/functions.ts';
import type { Example } from './model/Model.ts';
import type { Settings } from './model/servers.ts';

const texts = new Map(
  Object.entries(import.meta.glob<string>('./{writers,assistant,coding}/*.md', { eager: true, query: '?raw', import: 'default' })).map(
    ([path, text]) => [basename(path, '.md'), text],
  ),
);

export interface Instructions {
  readonly instructions: string;
  readonly examples: readonly Example[];
}

/** Those of the service, or a file of that name in the folder that is set. */
export async function instructionsOf(name: string, { QZ_AI_PROMPTS: folder }: Settings = process.env): Promise<Instructions> {
  const own = folder && (await readFile(join(folder, `${name}.md`), 'utf8').catch(() => undefined));
  return readInstructions(own || (texts.get(name) ?? ''));
}

/** As in "Wednesday, 30 December 2026 (2026-12-30)". */
export const todayInWords = (now = new Date()): string =>
  `${now.toLocaleDateString('en-GB', { dateStyle: 'full' })} (${now.toLocaleDateString('sv')})`;

/** Each by its name, with the words that users have for it. */
const thingList = thingNames.map((name) => `${name} (${thingOf(name).means ?? thingOf(name).label.toLowerCase()})`).join(', ');

/**
 * A quoted paragraph holds what was asked, the code after it the answer. Before the first stand the instructions. `{{today}}` becomes the
 * date, `{{things}}` all that can be made.
 */
function readInstructions(markdown: string): Instructions {
  const filled = markdown
    .replaceAll('{{things}}', () => thingList)
    .replaceAll('{{functions}}', () => functionList)
    .replaceAll('{{today}}', () => todayInWords());
  const example = /^((?:>.*\n)+)\n```json\n([\s\S]*?)\n```/gm;
  const examples = Array.from(filled.matchAll(example), ([, quoted = '', answer = '']) => {
    const asked = quoted.replaceAll(/^> ?/gm, '').trim();
    const [, content, words = asked] = /^<content>\n([\s\S]*)\n<\/content>\n+([\s\S]*)$/.exec(asked) ?? [];
    return { words, ...(content && { content }), answer: JSON.parse(answer) as unknown };
  });
  const [instructions = ''] = filled.split(/^>/m);
  return { instructions: instructions.trim(), examples };
}
