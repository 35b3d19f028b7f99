import { type CodeType, codeTypeOf } from '#contract/code-types.ts';
import type { CodeMetadata } from '#contract/records/CodeFileRecord.ts';
import { Refusal } from '../../Refusal.ts';
import { tokensIn } from '../assistant/Memory.ts';
import { withContent } from '../model/Model.ts';
import { tooLong, unusable } from '../model/problems.ts';
import type { Asking } from '../Requests.ts';
import { instructionsOf } from '../writers.ts';

/** So often the windows hear how far the code is, in milliseconds. */
const pause = 150;

/** What the code may need, beside what it is made from, in tokens. */
const leastRoom = 1500;

/** Has the model write the code of a file. `tell` hears it grow. Code that breaks off is an error. */
export async function writeCode({ model, data, signal }: Asking, metadata: string, tell: (code: string) => void): Promise<string> {
  const { convertType, version, outline = '', pageFonts = [] }: CodeMetadata = JSON.parse(metadata);
  const type = codeTypeOf(convertType);
  const { instructions, examples } = await instructionsOf('code-files');
  const release = version && version !== 'Latest' ? `, version ${version}` : '';
  const ask = (content: string) =>
    ({ role: 'user', content: withContent({ content, words: `Write this as ${type.language}${release}.` }) }) as const;
  const own = examples.filter(({ words }) => words === type.id);
  // What is written for one kind of device helps with the others of its maker.
  const shown = own.length > 0 ? own : examples.filter(({ words }) => codeTypeOf(words).format === type.format);
  const earlier = shown.flatMap(({ content = '', answer }) => [ask(content), { role: 'assistant', content: String(answer) } as const]);
  const fonts = pageFonts.length > 0 ? `\nFonts: ${pageFonts.join(', ')}` : '';
  const history = [...earlier, ask(outline + fonts)];
  const request = { model: data.modeltype, signal };
  const needed = history.reduce((sum, { content }) => sum + tokensIn(content), tokensIn(instructions)) + leastRoom;
  if (needed > (await model.context(request))) throw new Refusal(tooLong);
  let text = '';
  let told = 0;
  for await (const said of model.talk({ ...request, instructions, history })) {
    if (said.type !== 'text') continue;
    text += said.text;
    if (performance.now() - told < pause) continue;
    told = performance.now();
    tell(codeIn(text));
  }
  const code = codeIn(text);
  if (!isCode(code)) throw new Refusal(unusable);
  return withStyles(code, type, pageFonts);
}

/** A page loads the styles of its framework once, whether the model has thought of them or not. */
export function withStyles(code: string, { head: framework }: CodeType, fonts: readonly string[] = []): string {
  if (!framework) return code;
  const head = framework + fontsIn(fonts);
  const loaded = /[ \t]*<(?:link|script)\b[^>]*(?:tailwind|bootstrap|bulma)[^>]*>(?:\s*<\/script>)?[ \t]*\n?/gi;
  const bare = code.replaceAll(loaded, '');
  if (/<\/head>/i.test(bare)) return bare.replace(/([ \t]*)<\/head>/i, (end, indent: string) => `${indent}  ${head}\n${end}`);
  const whole = `<head>${head}</head>\n`;
  return /<body\b/i.test(bare) ? bare.replace(/<body\b/i, (body) => whole + body) : whole + bare;
}

/** The style sheets of the page's own fonts, in regular and bold. The first is that of its texts. */
function fontsIn(families: readonly string[]): string {
  const named = families.map((family) => family.replaceAll(/[^\p{L}\d -]/gu, '')).filter(Boolean);
  const sheets = named.flatMap((family) =>
    [400, 700].map((weight) => `<link rel="stylesheet" href="${shelf}/${family.toLowerCase().replaceAll(' ', '-')}/${weight}.css">`),
  );
  return named.length > 0 ? `${sheets.join('')}<style>body { font-family: "${named[0]}", sans-serif }</style>` : '';
}

const shelf = 'https://cdn.jsdelivr.net/npm/@fontsource';

/** A small model now and then only says that it cannot help. Every language here has tags or braces. */
const isCode = (text: string) => /[<{]/.test(text);

/** Models put fences around code, and words before and after them. */
export function codeIn(text: string): string {
  const [, fenced] = /```[\w+#-]*\n([\s\S]*?)(?:\n?```|$)/.exec(text) ?? [];
  return fenced ?? (text.trimStart().startsWith('```') ? '' : text);
}
