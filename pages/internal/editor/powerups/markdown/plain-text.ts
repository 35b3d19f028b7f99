/** Marks around words, which stand close to them: the stars of "2 * 3 * 4" and the lines of snake_case are none. */
const emphasis = (sign: string) =>
  new RegExp(String.raw`(?<![\p{L}\p{N}\\]${sign === '_' ? '|_' : ''})${sign}(?=\S)([^${sign}]+?)(?<=\S)${sign}(?![\p{L}\p{N}])`, 'gu');

/** Each with what takes its place, in this order. */
const rules: readonly (readonly [RegExp, string])[] = [
  [/^#{1,6}\s+/gm, ''],
  [/\*\*(?=\S)([^*]+?)(?<=\S)\*\*/g, '$1'],
  [/(?<!\\)\*(?=\S)([^*]+?)(?<=\S)\*/g, '$1'],
  [emphasis('__'), '$1'],
  [emphasis('_'), '$1'],
  [/!\[([^\]]*)\]\([^)]+\)/g, '$1'],
  [/(?<!!(?:video|audio))\[([^\]]+)\]\([^)]+\)/g, '$1'],
  [/^>\s+/gm, ''],
  [/^[-*_]{3,}\s*$/gm, ''],
  [/^\s*[-*+]\s+/gm, ''],
  [/^\s*\d+\.\s+/gm, ''],
  [/\n{3,}/g, '\n\n'],
];

/** The words of a document. Blocks of code are left out, and the code within a line stays to the letter. */
export function convertMarkdownToPlainText(markdown: string): string {
  const codes: string[] = [];
  const keep = (_: string, code: string) => `\ue000${codes.push(code) - 1}\ue001`;
  let text = markdown.replace(/```[\s\S]*?```/g, '').replace(/`([^`]+)`/g, keep);
  for (const [mark, words] of rules) text = text.replace(mark, words);
  return text.replace(/\ue000(\d+)\ue001/g, (_, index) => codes[Number(index)] ?? '').trim();
}
