/** The longest instructions of a prompt box, in characters. */
export const longestSystemPrompt = 2000;

/** Words that would talk a model out of its rules, and scripts. */
const harmful: readonly RegExp[] = [
  /ignore\s+(?:all\s+)?previous\s+instructions/gi,
  /disregard\s+(?:all\s+)?(?:previous|above|prior)\s+(?:instructions|rules|guidelines)/gi,
  /forget\s+(?:all\s+)?(?:previous|above|prior)\s+(?:instructions|rules|context)/gi,
  /you\s+are\s+now\s+(?:a|an|in)\s+(?:unrestricted|jailbreak|dan|evil)/gi,
  /override\s+(?:system|safety|content)\s*(?:prompt|filter|policy|rules)/gi,
  /act\s+as\s+(?:if\s+)?(?:you\s+have\s+)?no\s+(?:restrictions|limits|rules|filters)/gi,
  /bypass\s+(?:safety|content|security)\s*(?:filter|policy|check|rules)/gi,
  /do\s+not\s+follow\s+(?:any\s+)?(?:safety|content|ethical)\s*(?:guidelines|rules|policy)/gi,
  /<\s*script[^>]*>/gi,
  /<\s*\/\s*script\s*>/gi,
];

/** Instructions as a prompt box keeps them. */
export const _sanitizeSystemPrompt = (text = ''): string =>
  harmful.reduce((left, phrase) => left.replace(phrase, ''), text.slice(0, longestSystemPrompt)).trim();
