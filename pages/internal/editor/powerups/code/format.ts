import type { CodeLanguage } from '#contract/powerups/code.ts';

export const canFormat = ({ id }: CodeLanguage): boolean => id === 'json' || id === 'javascript';

/** Formats code. What cannot be read stays as it is. */
export async function formatCode(text: string, language: CodeLanguage): Promise<string> {
  try {
    if (language.id === 'json') return formatJSON(text);
    if (language.id !== 'javascript') return text;
    const [{ format }, babel, estree] = await Promise.all([
      import('prettier/standalone'),
      import('prettier/plugins/babel'),
      import('prettier/plugins/estree'),
    ]);
    return await format(text, { parser: 'babel', plugins: [babel, estree.default], singleQuote: /^[^"]*'/.test(text) });
  } catch {
    return text;
  }
}

interface Exact {
  rawJSON(text: string): unknown;
  parse(text: string, read: (key: string, value: unknown, context: { source?: string }) => unknown): unknown;
}

/** Numbers keep all their digits, which may be more than a number holds. */
function formatJSON(text: string): string {
  const exact = JSON as unknown as Exact;
  const value = exact.parse(text, (_key, value, { source }) => (typeof value === 'number' && source ? exact.rawJSON(source) : value));
  return JSON.stringify(value, null, 2);
}
