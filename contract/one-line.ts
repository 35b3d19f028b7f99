/**
 * A name or a title as it stands among the words of others. Whoever has written it begins no line of their own there, turns nothing around,
 * and moves nothing out of sight by letters that are blank. A single blank stays as wide as it was typed, as in "議事録　2027".
 */
export const inOneLine = (text: string): string =>
  text
    .replaceAll(/[\u202a-\u202e\u2066-\u2069]/g, '')
    .replaceAll(/[\s\p{Cc}\u115f\u1160\u2800\u3164\uffa0]+/gu, (blank) => (/^\p{Zs}$/u.test(blank) ? blank : ' '))
    .trim();
