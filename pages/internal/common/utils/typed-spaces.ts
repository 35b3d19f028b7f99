/** Tags within a line. */
const inline = '\\/?(?:a|b|code|em|font|i|s|small|span|strike|strong|sub|sup|u)\\b';
const space = '(?:&nbsp;|[ \\u00a0])';
/** What no letter stands for: such tags, and the signs of a caret. */
const nothing = `(?:[\\uE000\\uE001]|<${inline}[^<>]*>)`;
/** The beginning of a line with its blanks, which are passed over at once: looked for from each blank they would take very long. */
const start = `((?:\\n|<(?!${inline})[^<>]*>|^)(?:${nothing}|${space})*)`;
const isLast = `(?=${nothing}*(?:$|\\n| |<(?!${inline})))`;

const runs = new RegExp(`${start}|${space}+`, 'g');
const lost = new RegExp(`${start}| ${isLast}`, 'g');

/**
 * The browser writes a typed space as a fixed one while it is the last of its line, and replaces it when a letter follows. To compare
 * texts they are the same; one that somebody has put between two words stays.
 */
export function withPlainSpaces(text: string): string {
  return text.replace(runs, (run: string, beginning: string | undefined, offset: number) => {
    if (beginning !== undefined) return beginning;
    const next = text[offset + run.length] ?? '<';
    return /^(?:&nbsp;|\u00a0)$/.test(run) && !/[<\n\uE000\uE001]/.test(next)
      ? run
      : run.replaceAll('&nbsp;', ' ').replaceAll('\u00a0', ' ');
  });
}

/** Replaces each plain space that would not show by the sign of a fixed one. */
export const withFixedSpaces = (text: string, sign: string): string => text.replace(lost, (_, beginning?: string) => beginning ?? sign);
