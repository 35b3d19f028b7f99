/** Letters that are no other letter with an accent, and what people type for them. */
const others: Readonly<Record<string, string>> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' };

/** A text as searches compare it, without capitals, accents and the vowel signs of Hebrew and Arabic. */
export function plainLetters(text: string): string {
  const small = text.toLowerCase();
  if (/^[\0-\x7f]*$/.test(small)) return small;
  return (
    small
      .normalize('NFKD')
      .replace(/[\u0300-\u036f\u0591-\u05bd\u05bf-\u05c7\u0640\u064b-\u065f\u0670]/g, '')
      .replace(/[ßæœøłđðþı]/g, (letter) => others[letter] as string)
      // Japanese letters with a voicing sign are others than those without.
      .normalize('NFC')
  );
}

/** Whether a text has what somebody searches for: "muller" finds "Müller". */
export const matchesSearch = (text: string | null | undefined, sought: string): boolean =>
  plainLetters(text ?? '').includes(plainLetters(sought.trim()));
