/** Words that nearly every sentence of a language has one of. */
const common = {
  en: /\b(?:the|our|your|my|we|you|is|are|of|for|with|and|to|how|what|this|about|all|new|off|happy)\b/gi,
  de: /\b(?:der|die|das|dem|den|ein|eine|einen|unser|unsere|wir|ihr|ist|sind|und|für|mit|zum|zur|im|am|von|über|wie)\b/gi,
} as const;

const named = /\b(?:in|auf) (?:\p{L}+(?:ish|ian|ese|isch)|german|french|dutch)\b/iu;

/** Which language somebody writes; nothing where that is not plain, or where they want another. */
export function languageOf(words: string): keyof typeof common | undefined {
  if (named.test(words)) return undefined;
  const [en, de] = [common.en, common.de].map((each) => words.match(each)?.length ?? 0) as [number, number];
  return en === de ? undefined : en > de ? 'en' : 'de';
}
