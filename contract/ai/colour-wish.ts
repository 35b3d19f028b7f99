export const speaksOfColours =
  /colou?r|farbe|färb|\b(?:yellow|orange|red|violet|purple|blue|turquoise|green|gr[ea]y|white|black|pink|brown|dark|light|gelb|rot|lila|blau|grün|grau|weiß|schwarz|rosa|braun)/i;

const paints =
  /^\s*(?:please\s+)?(?:(?:make|turn|paint|colou?r)\s+(?:it|them|all|both|th(?:e|is|at|ese|ose))|(?:mach|färb)\w*\s+(?:es|sie|d(?:ie|as|en)|alles?))\b/i;

/** Of what is selected: "make the buttons green". A small model may take it for something new. */
export const wantsOtherColour = (words: string): boolean => paints.test(words) && speaksOfColours.test(words);
