/** The most letters of one note, and of each if there are several, and the most notes: what is longer stands better in a text. */
const most = { letters: 280, lettersOfLine: 120, notes: 60 };

/** Whether a pasted text is a list of ideas, one a line. Paragraphs, markup and code belong together. */
export function areNotes(text: string): boolean {
  const lines = text.split(/\r\n?|\n/);
  const written = lines.filter((line) => line.trim());
  if (written.length < 2) return text.length <= most.letters;
  const isShort = written.length <= most.notes && written.every((line) => line.trim().length <= most.lettersOfLine);
  return isShort && !isSource(written) && !areParagraphs(lines);
}

const listItem = /^\s*(?:[-*•–+]|\d{1,2}[.)])\s/;
const sourceSigns = [
  // Markdown: a heading, a fence, a rule, a quote, a table, a link, and what is bold.
  /^#{1,6} /,
  /^(?:`{3}|~{3}|(?:-\s?){3,}$|={3,}$|> |\|.*\|$)/,
  /\]\(\S+\)|\*\*\S.*\*\*/,
  // Tags, and the lines of a program.
  /^<[!?/a-z][^<]*|\/>$|<\/[a-z][\w-]*>$/i,
  /[{};]$|^[{}\])]|=>|^(?:\/\/|\/\*|#!|@\w+\()/,
  /^(?:import|from|export|const|let|var|function|def|class|return|SELECT|INSERT|CREATE)\s.*[({=;:'"*]/,
];

/** One line may look so by chance; the first, or several, do not. */
function isSource(lines: readonly string[]): boolean {
  const signs = lines.map((line) => sourceSigns.some((sign) => sign.test(line.trim())));
  const depths = lines.map((line) => /^\s*/.exec(line)?.[0].length ?? 0);
  const isIndented = lines.some((line, index) => !listItem.test(line) && (depths[index] ?? 0) > Math.min(...depths) + 1);
  return signs[0] === true || signs.filter(Boolean).length > 1 || isIndented;
}

/**
 * Whether the lines are like those of a letter: a greeting, several sentences in a line between empty ones, or lines that were broken where
 * they became too long.
 */
function areParagraphs(lines: readonly string[]): boolean {
  return lines.some((line, index) => {
    const next = lines[index + 1] ?? '';
    const isGreeting = index === 0 && /,\s*$/.test(line) && !next.trim();
    const hasSentences = /[.!?]["”’)]?\s+\p{Lu}/u.test(line.replace(listItem, '')) && lines.some((other) => !other.trim());
    const isBroken = line.trim().length > 50 && /[\p{L}\d,]\s*$/u.test(line) && /^\p{Ll}/u.test(next);
    return isGreeting || hasSentences || isBroken;
  });
}
