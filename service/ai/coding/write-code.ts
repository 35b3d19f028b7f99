import { type CodeType, codeTypeOf } from '#contract/code-types.ts';
import type { CodeMetadata } from '#contract/records/CodeFileRecord.ts';
import { tokensIn } from '../assistant/Memory.ts';
import { withContent } from '../model/Model.ts';
import { inPlaceOf, ModelRefusal } from '../model/problems.ts';
import type { WindowAsking } from '../Requests.ts';
import { modelInstructions } from '../writers.ts';

/** The time between two reports of the unfinished code to the windows, in milliseconds. */
const pause = 150;

/** Lets the model write the code of a file. `tell` hears it grow. Code that breaks off is an error. */
export async function writeCode({ model, data, signal }: WindowAsking, metadata: string, tell: (code: string) => void): Promise<string> {
  const { convertType, version, outline = '', pageFonts = [] }: CodeMetadata = JSON.parse(metadata);
  const type = codeTypeOf(convertType);
  const { instructions } = await modelInstructions('code-files');
  const release = version && version !== 'Latest' ? `, version ${version}` : '';
  const fonts = pageFonts.length > 0 ? `\nFonts: ${pageFonts.join(', ')}` : '';
  const content = withContent({ content: outline + fonts, words: `Write this as ${type.language}${release}.` });
  const history = [{ role: 'user', content } as const];
  const request = { model: data.modeltype, signal };
  // The code is about as long as what it is made from.
  const needed = tokensIn(instructions) + 2 * tokensIn(content);
  if (needed > (await model.context(request))) throw new ModelRefusal('tooLong');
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
  if (!isCode(code)) throw inPlaceOf(text);
  return withStyles(code, type, pageFonts);
}

/** A page loads the styles of its framework once, whether the model has thought of them or not. */
export function withStyles(code: string, { head: framework }: CodeType, fonts: readonly string[] = []): string {
  if (!framework) return code;
  const head = framework + fontsIn(fonts);
  const loaded = /(?<![ \t])[ \t]*<(?:link|script)\b(?=[^<>]*(?:tailwind|bootstrap|bulma))[^<>]*>(?:\s*<\/script>)?[ \t]*\n?/gi;
  const bare = code.replaceAll(loaded, '');
  if (/<\/head>/i.test(bare)) return bare.replace(/(?<![ \t])([ \t]*)<\/head>/i, (end, indent: string) => `${indent}  ${head}\n${end}`);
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

/** Whether an answer has code. Otherwise the model has said why there is none: every language here has tags or braces. */
const isCode = (text: string) => /[<{]/.test(text);

/** Models put fences around code, and words before and after them. */
export function codeIn(text: string): string {
  const [, fenced] = /```[\w+#-]*\n([\s\S]*?)(?:\n?```|$)/.exec(text) ?? [];
  return fenced ?? (text.trimStart().startsWith('```') ? '' : text);
}
